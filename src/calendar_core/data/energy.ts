import type { FiveElement } from '../core/cycle';

export interface EnergyBand {
  element: FiveElement;
  lower: number;
  upper: number;
  description: string;
}

/** The meaning of an energy score, from hot to cold. */
export const energyBandTable = {
  year: [
    { element: '火', lower: 6, upper: 10, description: '全年偏热>干旱' },
    { element: '木', lower: 2, upper: 6, description: '全年温暖>风调雨顺' },
    { element: '土', lower: -2, upper: 2, description: '全年正常>四季分明' },
    { element: '金', lower: -6, upper: -2, description: '全年偏冷>雨水充沛' },
    { element: '水', lower: -10, upper: -6, description: '全年寒冷>严寒多雪' },
  ],
  month: [
    { element: '火', lower: 15, upper: 25, description: '炎热>干旱' },
    { element: '木', lower: 5, upper: 15, description: '温暖>适宜' },
    { element: '土', lower: -5, upper: 5, description: '正常>平稳' },
    { element: '金', lower: -15, upper: -5, description: '凉爽>多雨' },
    { element: '水', lower: -25, upper: -15, description: '寒冷>冰雪' },
  ],
  day: [
    { element: '火', lower: 28, upper: 35, description: '酷热>山火' },
    { element: '木', lower: 14, upper: 28, description: '温热>雨晴' },
    { element: '土', lower: 0, upper: 14, description: '正常>阴晴' },
    { element: '金', lower: -14, upper: 0, description: '凉寒>雨雪风' },
    { element: '水', lower: -35, upper: -14, description: '寒冷>暴风雨' },
  ],
  hour: [
    { element: '火', lower: 27, upper: 45, description: '酷热>山火' },
    { element: '木', lower: 9, upper: 27, description: '雨晴(温热久震)' },
    { element: '土', lower: -9, upper: 9, description: '正常>小雨-阴晴' },
    { element: '金', lower: -27, upper: -9, description: '凉寒>中大雨雪风' },
    { element: '水', lower: -45, upper: -27, description: '超级暴风雨>冰封' },
  ],
} satisfies Record<string, readonly EnergyBand[]>;

/** How much hotter or colder than the whole country each province is. */
export const provinceOffsets: readonly (readonly [provinces: string, offset: number])[] = [
  ['山西,内蒙古,黑龙江,新疆', -4],
  ['河北,北京,天津', -1],
  ['吉林,辽宁', 0],
  ['山东,江苏', 3],
  ['浙江,上海,安徽', 1],
  ['江西,福建,台湾', 4],
  ['广东,湖南,海南,广西,澳门,香港', 5],
  ['贵州', 3],
  ['云南,重庆', -1],
  ['青海,甘肃,西藏', -3],
  ['陕西,四川', -2],
  ['宁夏', -5],
  ['河南,湖北', 2],
];
