import type { FiveElement } from '../core/cycle';

export interface NineStarInfo {
  number: number;
  numeral: string;
  colour: string;
  element: FiveElement;
  trigram: string;
  beidouName: string;
  xuankongName: string;
  xuankongVerdict: string;
  qimenName: string;
  qimenVerdict: string;
  taiyiName: string;
  taiyiVerdict: string;
  /** The meaning of the palace in a house while the star is in it. */
  housePosition: string;
  description: string;
}

export const nineStarTable: readonly NineStarInfo[] = [
  {
    number: 1,
    numeral: '一',
    colour: '白',
    element: '水',
    trigram: '坎',
    beidouName: '天枢',
    xuankongName: '贪狼',
    xuankongVerdict: '吉',
    qimenName: '天蓬',
    qimenVerdict: '大凶',
    taiyiName: '太乙',
    taiyiVerdict: '吉神',
    housePosition: '桃花位',
    description:
      '五行属水，对应坎卦，象征聪明、灵秀和文学艺术，是吉星，主智慧、财富和人缘；在道教中为贪狼星君，掌管消灾解厄。',
  },
  {
    number: 2,
    numeral: '二',
    colour: '黒', // spelled as on the pages, not 黑
    element: '土',
    trigram: '坤',
    beidouName: '天璇',
    xuankongName: '巨门',
    xuankongVerdict: '凶',
    qimenName: '天芮',
    qimenVerdict: '大凶',
    taiyiName: '摄提',
    taiyiVerdict: '凶神',
    housePosition: '病符位',
    description:
      '五行属土，对应坤卦，象征病符、疾病和是非，是凶星，失令时主疾病和灾祸；在道教中为巨门星君，掌管健康与疾病。',
  },
  {
    number: 3,
    numeral: '三',
    colour: '碧',
    element: '木',
    trigram: '震',
    beidouName: '天玑',
    xuankongName: '禄存',
    xuankongVerdict: '凶',
    qimenName: '天冲',
    qimenVerdict: '小吉',
    taiyiName: '轩辕',
    taiyiVerdict: '安神',
    housePosition: '是非位',
    description:
      '五行属木，对应震卦，象征是非、口舌和争斗，是凶星，失令时主是非和官非；在道教中为禄存星君，掌管是非与竞争。',
  },
  {
    number: 4,
    numeral: '四',
    colour: '绿',
    element: '木',
    trigram: '巽',
    beidouName: '天权',
    xuankongName: '文曲',
    xuankongVerdict: '吉',
    qimenName: '天辅',
    qimenVerdict: '大吉',
    taiyiName: '招摇',
    taiyiVerdict: '安神',
    housePosition: '文昌位',
    description:
      '五行属木，对应巽卦，象征文学、艺术和智慧，是吉星，主文采、学业和功名；在道教中为文曲星君，掌管文学与智慧。',
  },
  {
    number: 5,
    numeral: '五',
    colour: '黄',
    element: '土',
    trigram: '中',
    beidouName: '玉衡',
    xuankongName: '廉贞',
    xuankongVerdict: '凶',
    qimenName: '天禽',
    qimenVerdict: '大吉',
    taiyiName: '天符',
    taiyiVerdict: '凶神',
    housePosition: '五黄煞',
    description:
      '五行属土，对应中宫，象征灾祸、疾病和意外，是凶星，失令时主灾祸和破财；在道教中为廉贞星君，掌管灾厄与化解。',
  },
  {
    number: 6,
    numeral: '六',
    colour: '白',
    element: '金',
    trigram: '乾',
    beidouName: '开阳',
    xuankongName: '武曲',
    xuankongVerdict: '吉',
    qimenName: '天心',
    qimenVerdict: '大吉',
    taiyiName: '青龙',
    taiyiVerdict: '吉神',
    housePosition: '偏财位',
    description:
      '五行属金，对应乾卦，象征权威、财富和事业，是吉星，主事业、财富和权力；在道教中为武曲星君，掌管事业与财富。',
  },
  {
    number: 7,
    numeral: '七',
    colour: '赤',
    element: '金',
    trigram: '兑',
    beidouName: '摇光',
    xuankongName: '破军',
    xuankongVerdict: '凶',
    qimenName: '天柱',
    qimenVerdict: '小凶',
    taiyiName: '咸池',
    taiyiVerdict: '凶神',
    housePosition: '破财位',
    description:
      '五行属金，对应兑卦，象征破败、争斗和劫盗，是凶星，失令时主破财和灾祸；在道教中为破军星君，掌管劫难与争斗。',
  },
  {
    number: 8,
    numeral: '八',
    colour: '白',
    element: '土',
    trigram: '艮',
    beidouName: '洞明',
    xuankongName: '左辅',
    xuankongVerdict: '吉',
    qimenName: '天任',
    qimenVerdict: '小吉',
    taiyiName: '太阴',
    taiyiVerdict: '吉神',
    housePosition: '正财位',
    description:
      '五行属土，对应艮卦，象征财富、稳定和助力，是吉星，主财富和贵人运；在道教中为左辅星君，掌管财富与助力。',
  },
  {
    number: 9,
    numeral: '九',
    colour: '紫',
    element: '火',
    trigram: '离',
    beidouName: '隐元',
    xuankongName: '右弼',
    xuankongVerdict: '吉',
    qimenName: '天英',
    qimenVerdict: '小凶',
    taiyiName: '天乙',
    taiyiVerdict: '吉神',
    housePosition: '喜神位',
    description:
      '五行属火，对应离卦，象征喜庆、桃花和人缘，是吉星，主喜庆和人缘；在道教中为右弼星君，掌管喜庆与姻缘。',
  },
];
