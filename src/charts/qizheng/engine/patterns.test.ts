import { expect, test } from 'vitest';
import { BRANCHES, EarthlyBranch, Ganzhi } from '../../../calendar_core/core/cycle';
import { FourPillars } from '../../../calendar_core/core/pillars';
import { computeDignities } from './dignities';
import type { DayOrNight } from './life_body';
import { palaceShensha } from './palace_shensha';
import type { PatternRequest } from './pattern_facts';
import { evaluatePatterns } from './patterns';
import type { ChartBody } from './placement';
import { qizhengShenshaItems } from './setting_items';
import { BODIES, branchIndex, MANSIONS, mansionLord } from './tables';

interface Sketch {
  /** Palace branches of 日 月 水 金 火 木 土 计 罗 孛 炁, and their mansions. */
  palaces: string;
  mansions?: string;
  /** The palace of life, its mansion, and the palace of the body. */
  life?: string;
  lifeMansion?: string;
  body?: string;
  month?: string;
  day?: number;
  light?: DayOrNight;
  moonDegrees?: readonly [inPalace: number, inMansion: number];
  shensha?: Readonly<Record<string, string>>;
}

function patternsOf(sketch: Sketch) {
  const {
    palaces,
    mansions = '虚毕亢亢亢亢亢亢亢亢亢',
    life = '子',
    month = '寅',
    day = 10,
    light = '昼',
  } = sketch;
  const { lifeMansion = '角', body = '子', moonDegrees = [15, 5], shensha = {} } = sketch;
  const request = {
    pillars: { monthPillar: { branch: EarthlyBranch.named(month) } },
    lunar: { day },
    life: {
      palace: life,
      mansion: lifeMansion,
      lord: mansionLord(lifeMansion),
      palaceDegree: 15,
      mansionDegree: 5,
    },
    body: { palace: body, dayOrNight: light },
    system: { mansionWidths: MANSIONS.map(() => 360 / 28) },
    bodies: BODIES.map((_, index) => ({
      palace: palaces[index],
      mansion: mansions[index],
      palaceDegree: index === 1 ? moonDegrees[0] : 15,
      mansionDegree: index === 1 ? moonDegrees[1] : 5,
    })),
    margin: 1.5,
    shensha: BRANCHES.map((branch) => (shensha[branch] ?? '').split(' ')),
  };
  return evaluatePatterns(request as unknown as PatternRequest);
}

test.each<[string, Sketch, string[], string[]]>([
  [
    'sun in the east, moon in the west',
    { palaces: '寅申子丑丑丑丑丑丑丑丑' },
    ['日东月西', '阴阳得地'],
    [],
  ],
  [
    'moon in the east, sun in the west',
    { palaces: '申寅子丑丑丑丑丑丑丑丑' },
    [],
    ['日西月东', '日月失所'],
  ],
  [
    'a moon alone in winter',
    { palaces: '申寅子丑丑丑丑丑丑丑丑', month: '子' },
    ['孤月独明'],
    ['寒月单行'],
  ],
  [
    '罗 with the moon in a moonless night',
    { palaces: '申寅子丑丑丑丑丑寅丑丑', day: 5, light: '夜' },
    ['罗月交辉'],
    [],
  ],
  ['Mars in 午', { palaces: '申寅子丑午丑丑丑丑丑丑' }, ['火旺南离'], ['火遇金罗']],
  [
    'six of the seven in mansions of their own',
    { palaces: '申寅子丑午丑丑丑丑丑丑', mansions: '房心箕亢尾角亢亢亢亢亢' },
    ['七政殿垣', '日月升殿'],
    [],
  ],
  ['all seven in the south', { palaces: '巳午未巳午未巳丑丑丑丑', life: '午' }, ['众曜拱南'], []],
  [
    'sun and moon around a bad palace with a good and a bad star',
    { palaces: '子辰丑丑丑丑丑丑丑丑丑', life: '辰', shensha: { 申: '驿马 劫杀 太岁' } },
    ['日月拱驿马'],
    ['日月拱迁宫', '日月拱劫杀'],
  ],
  [
    'moon and sun around that palace',
    { palaces: '辰子丑丑丑丑丑丑丑丑丑', life: '辰', shensha: { 申: '驿马' } },
    ['日月拱驿马'],
    ['日月拱迁宫'],
  ],
  [
    'sun and moon beside the palace of life',
    { palaces: '亥丑寅寅寅寅寅寅寅寅寅' },
    ['日月夹命宫'],
    [],
  ],
  [
    'a blade in life and body',
    { palaces: '亥丑寅寅寅寅寅寅寅寅寅', shensha: { 子: '羊刃 的杀' } },
    [],
    ['身命坐刃', '的刃守命'],
  ],
  [
    'a moon on the border of her palace',
    { palaces: '亥丑寅寅寅寅寅寅寅寅寅', moonDegrees: [29, 5] },
    [],
    ['身坐两歧'],
  ],
])('recognizes %s', (_, sketch, favorable, unfavorable) => {
  const result = patternsOf(sketch);
  expect(result.favorable).toEqual(expect.arrayContaining(favorable));
  expect(result.unfavorable).toEqual(expect.arrayContaining(unfavorable));
});

/**
 * Year, month, lunar day, day or night, 命宫 with its mansion and 身宫, then palaces and mansions
 * of 日 月 水 金 火 木 土 计 罗 孛 炁; followed by the good and the bad patterns, by the
 * traditional list.
 */
const CHARTS = [
  [
    '甲戌 酉 15 夜 未轸申 丑丑丑丑丑未丑丑丑丑未 昴角轸娄翼角胃亢女张房',
    '镇星居垣 日到日躔 金水从阳 水日会合 白虎从驾 金助月华 火金侍月 水涵蟾魄 火月同宵 金水相涵 土金坚实 火土高强 土荧相会 土号太常 太乙抱蟾 金计同垣 土罗相会 水附阳光 夫星殿垣 财田登殿 官福登殿 夫嗣登殿 命入夫妻 财守夫妻 田守夫妻 官守夫妻 福守夫妻 夫守夫妻 嗣守夫妻 福官会聚 福官守妻',
    '火金交战 水居土室 水火相刑 泉枯牛壑 火遇金罗 土水相激 火罗犯日 计犯太阳 罗犯太阳 孛犯太阳 土计掩月 金罗同克 水计相刑 火孛共战 土孛混杂 计孛交战 孛罗交战 水木对生 木火对生 木金对克 土木对克 身居相貌 刃临儿位',
  ],
  [
    '癸酉 亥 3 夜 辰箕酉 未午巳辰卯寅亥卯巳酉卯 尾房箕柳女箕柳昴壁参参',
    '太白居垣 岁星居垣 辰星居垣 荧惑居垣 孤月独明 水临双女 风雷鼓舞 身临帝旺 身临岁驾 命入命宫 财守财帛 官守福德 福守官禄 夫守财帛',
    '日居月位 月到日宫 月躔日宿 日月失垣 阴阳俱晦 孤阳无辅 寒月单行 土在木宫 水土对克 官失躔垣 官福失垣 身临剑锋 身居疾厄 田入奴仆 嗣入奴仆',
  ],
  [
    '癸酉 亥 25 昼 亥牛巳 亥未寅亥午未辰辰午未午 昴危壁娄虚奎氐胃室轸翼',
    '月入月垣 日到日躔 月升月殿 日月升殿 火旺南离 罗计中分 八杀朝天 日月拱玉贵 嗣星殿垣 官福登殿 夫嗣登殿 命临卦气 身临长生 命入男女 身居夫妻 田守官禄 官守男女 夫守官禄 嗣守男女',
    '日北月南 日月失所 金在木宫 火遇金罗 日月拱迁宫 日月拱大耗 日月拱地耗 命临飞廉 身临的杀 身临天雄 财入奴仆 福入疾厄 福宫坐刃 天狗临儿 狗寡儿宫',
  ],
  [
    '甲子 寅 3 昼 巳危卯 寅申午午未午辰未子申寅 奎亢箕柳室氐参觜牛柳室',
    '日东月西 阴阳得地 金水相涵 出乾入巽 命临长生 身居闲极 福守官禄 嗣守财帛',
    '金木同宫 金居日分 炁日同宫 身坐刃乡 命临死符 命临的杀 命临劫杀 命入相貌 财入相貌 田入相貌 官入相貌 夫入相貌 雄破禄宫 的劫守命',
  ],
  [
    '丁卯 申 3 昼 午危申 卯未申寅戌子申未丑午子 昴牛壁翼室角毕亢觜危毕',
    '日出扶桑 月入月垣 辰星居垣 荧惑居垣 日到日躔 水土相会 日月拱天贵 财星殿垣 田星殿垣 福星殿垣 财田登殿 财田入垣 命临禄勋 命临帝旺 命入田宅 身居福德 财守福德 官守男女 福守福德 夫守福德 嗣守夫妻',
    '孤阳无辅 金骑人马 木打宝瓶 土居水地 土水相激 日月拱疾宫 日月拱天雄 土金对生 金水对生 身临死符 身临劫杀 田入迁移',
  ],
  [
    '乙丑 子 25 夜 未箕未 巳酉丑申辰丑巳未未酉未 氐张轸亢室角女鬼昴柳昴',
    '月升月殿 月在沧海 玉女嫦娥 日月拱夫宫 日月拱岁驾 官福登殿 夫嗣登殿 命入福德 官守田宅 嗣守田宅',
    '木入土室 水居土室 火到金乡 土埋双女 日月拱剑锋 日月拱的杀 命临大耗 身临大耗 财入兄弟 田入相貌 福入相貌 夫入兄弟',
  ],
  [
    '辛未 申 6 夜 戌胃午 子申卯丑申申子子申辰丑 氐尾昴牛斗斗壁昴觜星井',
    '镇星居垣 木月清贵 火月同宵 土好宝瓶 日月拱夫宫 日月拱唐符 官福入垣 命临斗杓 身居男女 财守官禄 官守福德 福守福德 夫守官禄 嗣守福德 福官会聚 福官居福',
    '水乘火位 火居水地 火遇金罗 计犯太阳 日月拱寡宿 命坐刃乡 身临病符 命入兄弟 田入兄弟',
  ],
  [
    '丁卯 巳 25 昼 卯张午 午丑丑卯戌子申巳巳辰子 井张参房室角牛参奎虚室',
    '日居日位 荧惑居垣 月升月殿 日月并明 日南月北 阴阳得地 水涵蟾魄 身临禄勋 身临帝旺 命临岁驾 身居官禄 财守田宅 官守官禄 夫守命宫 嗣守田宅',
    '孤阳无辅 金乘火位 木打宝瓶 水居土室 土居水地 命临剑锋 身临天耗 命临地耗 命入奴仆 田入疾厄 福入兄弟',
  ],
  [
    '乙丑 巳 15 夜 戌氐酉 午戌酉午酉午午巳巳酉戌 亢毕轸鬼室毕斗亢奎胃亢',
    '日居日位 月升月殿 祥云捧月 日月拱岁殿 财田登殿 身临帝旺 命入财帛 身居财帛 财守男女 田守命宫 官守男女 福守男女 夫守男女 嗣守男女 福官会聚 福官守儿',
    '金木同宫 金居日分 木土相克 水火相刑 火烧牛角 火孛共战 日月拱迁宫 日月拱劫杀 日月拱孤辰 官福失躔 身临飞廉 身临天雄 刃临妻位',
  ],
  [
    '己巳 午 5 昼 午奎丑 申卯戌辰卯辰亥申亥辰申 虚翼奎亢房房轸鬼翼壁轸',
    '太白居垣 荧惑居垣 日到日躔 木孛符印 官星殿垣 命临卦气 命临禄勋 命入福德 田守田宅',
    '日西月东 日月失所 金木同宫 木入金乡 水泛白羊 土在木宫 计犯太阳 炁日同宫 水木对生 金水对生 夫嗣失垣 身临天雄 身居奴仆 财入迁移 官入兄弟 福入迁移 夫入疾厄 嗣入兄弟',
  ],
  [
    '辛未 卯 15 夜 寅氐亥 寅巳午酉寅午酉巳午酉午 胃翼轸壁室井氐柳井斗角',
    '太白居垣 罗计中分 财田登殿 夫嗣登殿 身居田宅 嗣守命宫 斗杓指禄',
    '土孛混杂 命临天耗 身临地耗 命入迁移 财入奴仆 田入迁移 官入迁移 福入奴仆 夫入迁移 刃临儿位 孤劫临妻',
  ],
  [
    '壬申 子 3 夜 辰参寅 卯亥亥卯子亥子亥亥亥卯 室井柳斗斗奎女心鬼井娄',
    '日出扶桑 岁星居垣 镇星居垣 木计逢鱼 火土高强 土好宝瓶 罗月交辉 金莺宿柳 双鱼戏水 日月拱官宫 日月拱国印 田星殿垣 嗣星殿垣 身临斗杓 命入财帛 身居闲极 财守男女 田守男女 福守财帛 夫守男女 嗣守男女',
    '阴阳俱晦 金乘火位 炁日同宫 水计相刑 计孛交战 孛罗交战 日月拱病符 日月拱寡宿 命临飞廉 身临大耗 命临天雄 官入奴仆 刃临儿位 地雌战室',
  ],
  [
    '乙丑 未 5 昼 子氐辰 子子子子子子子寅寅寅子 亢心箕轸毕参柳牛井危昴',
    '镇星居垣 月升月殿 日月并明 金水从阳 水日会合 勾陈镇殿 金水相涵 水清宝瓶 土宜见水 土好宝瓶 日月联辉 水附阳光 群星朝北 命临卦气 命入命宫 财守命宫 田守命宫 官守命宫 福守命宫 夫守命宫 嗣守命宫 福官会聚 福官守命',
    '火金交战 金木同宫 木打宝瓶 木土相克 水居土室 水火相刑 土水相激 木蔽阳光 炁日同宫 计孛交战 孛罗交战 身坐刃乡 命临病符 身居迁移',
  ],
  [
    '庚午 寅 3 昼 辰井辰 未酉丑酉亥辰申戌酉卯申 斗毕井亢张井参昴室张鬼',
    '太白居垣 月升月殿 月在沧海 命临斗杓 身临斗杓 命临国印 身临国印 福守官禄',
    '日居月位 孤阳无辅 木入金乡 水居土室 土居水地 金罗同克 日月夹迁宫 命入疾厄 财入奴仆 田入迁移 官入疾厄 夫入奴仆 嗣入迁移',
  ],
  [
    '己巳 寅 25 夜 卯柳申 寅巳辰子戌寅巳戌戌辰卯 氐危星亢毕轸氐女虚昴觜',
    '岁星居垣 荧惑居垣 月升月殿 青龙扶辇 身临卦气 命临帝旺 财守财帛 田守福德 官守财帛 夫守田宅 嗣守财帛',
    '火遇金罗 土埋双女 火水对克 命入奴仆 身居疾厄 福入相貌',
  ],
  [
    '戊辰 巳 6 昼 未室辰 寅戌寅戌戌寅寅寅戌戌戌 氐女轸牛氐箕胃星柳轸箕',
    '岁星居垣 荧惑居垣 日东月西 阴阳得地 水日会合 日月拱财宫 命临斗杓 身临岁驾 命入官禄 身居田宅 田守官禄 官守官禄 福守官禄 嗣守官禄 福官会聚 福官居官',
    '金乘火位 火金交战 木土相克 火遇金罗 土在木宫 土水相激 计犯太阳 金罗同克 水计相刑 火孛共战 孛罗交战 日陷奴宫 日月拱羊刃 日月拱飞廉 日月拱天耗 身临剑锋 财入奴仆 夫入奴仆',
  ],
  [
    '乙丑 丑 15 夜 申斗子 寅戌寅丑丑丑戌丑戌寅戌 虚张轸觜翼井氐室牛室井',
    '日到日躔 月升月殿 日东月西 阴阳得地 日月升殿 水日会合 土罗相会 财田登殿 官福登殿 命临官贵 命入夫妻 财守福德 田守夫妻 福官会聚',
    '火金交战 金木同宫 木计火金 木入土室 孛忧水人 孛犯太阳 日月拱兄宫 日月拱六害 日月拱死符 身临病符 身居迁移 官入疾厄 福入疾厄 夫入疾厄 嗣入疾厄 刃临儿位 孤劫临妻',
  ],
  [
    '壬申 未 6 昼 亥鬼巳 戌子子未辰戌巳午午未戌 张心胃牛房斗胃虚星参牛',
    '月升月殿 日月并明 水涵蟾魄 水清宝瓶 罗计中分 日月夹命宫 官福登殿 命临禄勋 身临长生 命入财帛 身居夫妻 官守财帛 福守夫妻',
    '日躔月度 水居土室 火到金乡 土埋双女 木蔽阳光 炁日同宫 木火对生 田失躔垣 夫失躔垣 身临劫杀 财入疾厄 田入相貌 夫入相貌 嗣入相貌',
  ],
  [
    '辛未 亥 5 昼 巳鬼寅 酉巳亥寅申巳亥酉寅未申 参心轸奎翼柳女张娄箕箕',
    '月升月殿 水土朝北 日月拱男宫 日月拱斗杓 官福登殿 命临国印 命入夫妻 身居田宅 财守田宅 田守命宫 官守夫妻 福守命宫 夫守命宫 嗣守夫妻',
    '金骑人马 火居水地 土在木宫 土水相激 计犯太阳 金罗同克 日月拱大耗 日月拱的杀 日月拱三刑 水木对生 金火对克 土木对克',
  ],
  [
    '丁卯 酉 6 昼 卯鬼戌 子寅子亥申亥寅申子亥申 张危斗娄鬼轸尾尾女奎室',
    '岁星居垣 月升月殿 水日会合 水清宝瓶 木孛符印 出乾入巽 命临岁驾 财守男女 田守财帛 官守田宅 福守田宅 夫守男女 嗣守男女 福官会聚 福官临田',
    '日躔月度 金在木宫 金木同宫 水居土室 火居水地 土在木宫 罗犯太阳 日月夹兄宫 火土对生 命临剑锋 命入疾厄 身居奴仆',
  ],
  [
    '乙亥 申 6 夜 午觜戌 午未丑寅午亥申亥丑午寅 亢心女鬼室危角亢虚亢井',
    '日居日位 月入月垣 岁星居垣 月升月殿 日月居垣 孤月独明 木计逢鱼 火旺南离 君臣庆会 身临斗杓 命临帝旺 命入命宫 田守命宫 官守男女 夫守福德',
    '金骑人马 水居土室 火遇金罗 土居水地 孛犯太阳 火孛共战 土金对生 财失躔垣 福失躔垣 身临病符 身居迁移 财入奴仆 福入奴仆 嗣入疾厄',
  ],
  [
    '乙丑 子 15 夜 子参亥 午酉申卯亥辰申酉丑午丑 星张参昴室角翼女氐奎张',
    '日居日位 辰星居垣 日到日躔 月升月殿 日月升殿 日帝居阳 月在沧海 水土相会 火照天门 夫星殿垣 嗣星殿垣 官福登殿 夫嗣登殿 夫嗣入垣 身临国印 命入男女 身居财帛 田守官禄 官守财帛 夫守夫妻 嗣守男女',
    '金乘火位 木入金乡 土居水地 土水相激 孛犯太阳 财田失垣 命临病符 财入迁移 福入迁移',
  ],
  [
    '甲戌 巳 26 夜 未壁辰 子辰戌戌子未子未戌子子 箕危轸鬼尾张女室危壁翼',
    '镇星居垣 月升月殿 孤月独明 朱雀衔符 金水相涵 水润金明 土好宝瓶 日月拱驿马 夫星殿垣 官福登殿 夫嗣登殿 命临斗杓 命入田宅 身居田宅 田守官禄 福守官禄',
    '阴阳俱晦 金乘火位 水泛白羊 炁日同宫 孛犯太阳 金罗同克 火孛共战 土孛混杂 日月拱相宫 身临大耗 财入疾厄 官入疾厄 夫入疾厄 嗣入疾厄 刃临儿位',
  ],
  [
    '甲子 卯 26 昼 寅角丑 戌申未戌酉申未申申酉申 张虚柳娄参翼柳牛斗女觜',
    '命临禄勋 命入夫妻 身居财帛 田守夫妻 福守男女 斗杓指禄',
    '日躔月度 月躔日宿 日月失殿 金乘火位 火烧牛角 土水相激 火孛共战 日月夹奴宫 夫嗣失躔 命临天耗 财入疾厄 官入疾厄 夫入疾厄 嗣入奴仆 天狗临儿 狗寡儿宫',
  ],
  [
    '乙亥 子 5 昼 辰角辰 戌寅丑丑丑丑寅戌戌戌戌 虚毕昴胃翼星斗井参壁心',
    '日到日躔 月升月殿 日月升殿 日月拱福宫 日月拱紫微 官福登殿 命入田宅 财守田宅 福守夫妻 夫守田宅',
    '日西月东 日月失所 火金交战 金木同宫 木入土室 水居土室 水火相刑 土在木宫 计犯太阳 罗犯太阳 炁日同宫 孛犯太阳 计孛交战 孛罗交战 田失躔垣 嗣失躔垣 命坐刃乡 身坐刃乡 身命坐刃 命临死符 身临死符 田入兄弟 官入兄弟 嗣入兄弟 雄破禄宫',
  ],
  [
    '甲戌 子 26 夜 巳毕丑 戌午戌未戌午午戌午未戌 觜心壁牛翼娄轸参奎昴昴',
    '荧惑居垣 月升月殿 水日会合 玄武持旗 罗月交辉 土罗相会 罗计中分 日月拱田宫 日月拱禄勋 日月拱斗杓 官福登殿 身居男女 财守福德',
    '月到日宫 阴阳俱晦 木土相克 水泛白羊 水火相刑 计犯太阳 炁日同宫 水计相刑 命临地耗 身临的杀 命入疾厄 田入相貌 官入疾厄 福入相貌 夫入相貌 嗣入相貌 孤劫临妻',
  ],
  [
    '丙寅 辰 26 昼 辰参酉 卯未丑卯午亥申亥戌子寅 星张壁牛觜角虚角张张昴',
    '日出扶桑 月入月垣 岁星居垣 日到日躔 月升月殿 日月升殿 孤月独明 木计逢鱼 火旺南离 七政殿垣 日月拱玉贵 官星殿垣 官福登殿 命入财帛 财守福德 官守官禄 福守财帛 夫守福德',
    '金乘火位 水居土室 火遇金罗 土居水地 日月拱奴宫 日月拱劫杀 命临天耗 身临的杀 身居疾厄 田入迁移 嗣入迁移 福宫坐刃 天狗临儿 空雄妻位',
  ],
  [
    '甲子 亥 5 昼 子箕戌 卯丑申辰亥亥子亥亥子寅 星斗角娄尾斗氐昴房觜井',
    '日出扶桑 太白居垣 岁星居垣 辰星居垣 镇星居垣 日到日躔 孤月独明 太阴朝斗 木计逢鱼 土好宝瓶 日月夹福宫 财星殿垣 田星殿垣 福星殿垣 财田登殿 财田入垣 官福登殿 命临岁驾 身临国印 命入命宫 身居闲极 财守财帛 官守财帛 福守财帛 夫守官禄 嗣守男女 福官会聚 福官临财',
    '孤阳无辅 寒月单行 火遇金罗 土孛混杂 命临剑锋 田入迁移',
  ],
  [
    '壬申 亥 5 昼 亥奎亥 申申寅寅未亥未亥丑丑子 房危井鬼尾井尾房昴昴尾',
    '岁星居垣 日到日躔 月升月殿 日月升殿 木计逢鱼 火土高强 火土昼逢 戴天履地 官星殿垣 命临禄勋 身临禄勋 命入命宫 财守男女 田守官禄 官守命宫 福守男女 夫守官禄 嗣守田宅',
    '金骑人马 孛罗交战',
  ],
  [
    '甲戌 辰 25 昼 午亢未 午辰未辰卯未亥辰未午未 昴张参张牛奎昴翼参心参',
    '日居日位 太白居垣 荧惑居垣 日到日躔 月升月殿 日月升殿 金计同垣 日月夹财宫 斗旺坐命 命临卦气 命临斗杓 命临帝旺 命入命宫 田守田宅',
    '土在木宫 孛犯太阳 命临天雄 身居相貌 财入相貌 官入兄弟 福入相貌 夫入疾厄 嗣入相貌 地雌战室',
  ],
];

test.each(CHARTS)('finds all patterns of the chart %s', (chart, favorable, unfavorable) => {
  const [year, month, day, light, [life, lifeMansion, body], palaces, mansions] = chart.split(' ');
  const monthPillar = Ganzhi.of(branchIndex(month));
  const luminaries = [...palaces].map((palace) => ({ palace }) as ChartBody);
  const shensha = palaceShensha(
    new FourPillars(Ganzhi.named(year), monthPillar, Ganzhi.of(0), Ganzhi.of(0)),
    luminaries,
    Object.fromEntries(qizhengShenshaItems.map(({ id }) => [id, true])),
    light as DayOrNight,
  );
  const result = patternsOf({
    palaces,
    mansions,
    life,
    lifeMansion,
    body,
    month,
    day: Number(day),
    light: light as DayOrNight,
    shensha: Object.fromEntries(shensha.map((names, i) => [BRANCHES[i], names.join(' ')])),
  });
  expect([result.favorable, result.unfavorable]).toEqual(
    [favorable, unfavorable].map((names) => names.split(' ')),
  );
});

/**
 * Patterns that are rare in the charts above, with the palaces or (after #) the mansions that make
 * them up: the first character of each body belongs to one chart, the second to another. 建 is the
 * branch of the month.
 */
const RARE_PATTERNS = `
  日东月西 日寅卯辰 月申酉戌
  日南月北 日巳午未 月子丑亥
  日西月东 日申酉戌 月寅卯辰
  日北月南 日子丑亥 月巳午未
  白虎从驾 日子 金子 建申酉
  青龙扶辇 日子 木子 建寅卯
  玄武持旗 日子 水子 建亥子
  朱雀衔符 日子 火子 建巳午
  勾陈镇殿 日子 土子 建辰戌丑未
  火土会牛 火#牛 土#牛
  四余独步 计子 罗寅 孛卯 炁辰
  君臣庆会 日午 月未 命午未
  戴天履地 命亥 月申巳
  出乾入坤 命亥 命#危 月亥 金酉 火戌 日申
  金莺宿柳 命#亢 金#柳 水#柳
  山泽通气 命寅酉 金酉 木寅
  山泽沉埋 金寅 木酉
  苍龙入井 命#亢角 金#井 木#井
  虎啸猿吟 命巳亥 木#尾 火#觜
  木炁连枝 火卯 土卯 木寅 孛寅 炁寅
  天地开明 命亥申 木亥 水申 罗午子
  玉猿守昆 命#箕 日子 水子 水#参
  炁孛朝斗 命#斗 孛#斗 炁#斗
  火孛擎天 火#室翼 水#轸 孛#壁
  八杀朝天 命戌 火戌
  八杀朝天 命亥 金亥
  众曜拱南 命巳午未 日午未巳 月未巳午 水巳午未 金午未巳 火未巳午 木巳午未 土午未巳
  群星朝北 命亥子丑 日子丑亥 月丑亥子 水亥子丑 金子丑亥 火丑亥子 木亥子丑 土子丑亥
  日月升殿 日#昴虚房星 月#心危毕张
  日月失殿 日#心危毕张 月#房虚昴星
  七政殿垣 日#昴虚房星 月#心危毕张 水#箕壁参轸 金#亢牛娄鬼 火#尾室觜翼 木#角斗奎井
  木入金乡 木辰酉
  火居水地 火巳申
  水孛逢楚 水巳 孛巳
  水火相射 火子 水午
  风雷相搏 命辰 水卯 火巳
`;

test.each(RARE_PATTERNS.trim().split(/\n */))('recognizes %s, and nothing less', (row) => {
  const [name, ...places] = row.split(' ');
  const isFound = (column: number, moved?: string) => {
    const at = (point: string, initial: string) => {
      const place = places.find(
        (one) => one.startsWith(point) && one.includes('#') === point.includes('#'),
      );
      const options = place?.slice(point.length) ?? '';
      if (place && place === moved) {
        return [...(point.includes('#') ? '胃' : '丑寅')].find((one) => !options.includes(one));
      }
      return options[column] ?? options[0] ?? initial;
    };
    const sketch = {
      palaces: BODIES.map((body) => at(body, '丑')).join(''),
      mansions: BODIES.map((body) => at(`${body}#`, '女')).join(''),
      life: at('命', '子'),
      lifeMansion: at('命#', '氐'),
      month: at('建', '寅'),
    };
    const { favorable, unfavorable } = patternsOf(sketch);
    return [...favorable, ...unfavorable].includes(name);
  };
  const charts = Math.max(...places.map((place) => place.replace('#', '').length - 1));
  for (let column = 0; column < charts; column++) {
    expect([column, isFound(column)]).toEqual([column, true]);
  }
  for (const moved of places) expect([moved, isFound(0, moved)]).toEqual([moved, false]);
});

test('omits patterns if one of their conditions fails', () => {
  const moonlit = patternsOf({ palaces: '申寅子丑丑丑丑丑寅丑丑', day: 6, light: '夜' });
  expect(moonlit.favorable).not.toContain('罗月交辉');
  expect(moonlit.favorable).not.toContain('孤月独明');
  const inside = patternsOf({ palaces: '亥丑寅寅寅寅寅寅寅寅寅', moonDegrees: [28.5, 5] });
  expect(inside.unfavorable).not.toContain('身坐两歧');
  const blade = patternsOf({ palaces: '亥丑寅寅寅寅寅寅寅寅寅', shensha: { 子: '羊刃' } });
  expect(blade.unfavorable).not.toContain('的刃守命');
  expect(patternsOf({ palaces: '巳午未巳午未巳丑丑丑丑', life: '申' }).favorable).not.toContain(
    '众曜拱南',
  );
});

// The traditional list, read for eleven palaces at a time: 日 月 水 金 火 木 土 计 罗 孛 炁.
test.each([
  ['午未申酉戌亥子卯午子亥', '殿垣庙乐 垣乐 垣旺乐 垣庙乐 垣 垣庙乐 垣庙乐 旺乐 庙 乐 旺'],
  ['戌戌戌辰丑子巳子戌亥戌', '殿旺 庙 怒 垣庙乐 旺喜 怒 怒 喜 喜 喜 喜'],
  ['寅酉午寅酉未卯巳寅未申', '殿喜 旺 庙 怒 怒 旺喜 旺 庙 庙 庙 庙'],
])('determines the dignities of bodies in %s', (palaces, dignities) => {
  const bodies = BODIES.map(
    (name, i) => ({ name, palace: palaces[i], mansion: '星' }) as ChartBody,
  );
  const marks = computeDignities(bodies).marks.slice(0, 11);
  expect(marks.map((names) => names.join('')).join(' ')).toBe(dignities);
});

test('names the companions of each body, whose mansions have the same lord', () => {
  const bodies = BODIES.map(
    (name, i) => ({ name, palace: '子', mansion: '昴室娄奎室井斗牛柳氐昴'[i] }) as ChartBody,
  );
  const fellows = computeDignities(bodies).groupFellows.map((names) => names.join(''));
  expect(fellows.join(' ')).toBe('炁 火 计 木土 月 金土 金木 水 孛 罗 日');
});
