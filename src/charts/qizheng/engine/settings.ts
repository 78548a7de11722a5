import { qizhengDisplayItems, qizhengFigureItems, qizhengShenshaItems, type ToggleItem } from './setting_items';

/** Switches by the id of their item. */
export type Toggles = Readonly<Record<string, boolean>>;

const togglesOf = (items: readonly ToggleItem[]): Toggles =>
  Object.fromEntries(items.map(({ id, defaultOn }) => [id, defaultOn]));

/** Plain and immutable; a change makes a copy. Numbers that stand for a choice run from 0. */
export const DEFAULT_QIZHENG_SETTINGS = {
  /** 盘制: see `CHART_SYSTEM` */
  chartSystem: 5,
  /** 坐标系: 赤道星距, 黄道星距 */
  coordinateSystem: 1,
  /** 主题: 七政四余, 天星择日, 壬遁七政, 星官政余 */
  theme: 0,
  /** 布局方向: 午未左右, 子午上下 */
  layoutDirection: 0,
  chartMode: 0,
  /** 天盘转动: 天盘时辰转动, 天盘时分转动 */
  heavenPlateRotation: 0,
  /** 区分早晚子时 */
  splitZiHour: false,
  /** 换算夏令时 */
  convertSummerTime: true,
  /** 节气: 定气法, 平气法 */
  solarTermMethod: 0,
  /** 南北交: 平南北交, 拟合南北交 */
  lunarNodeMethod: 1,
  /** 远近月点: 平远近月点, 拟合远近月点 */
  lunarApsisMethod: 0,
  /** 紫气模式: 紫气赤道匀速, 黄道投影赤道 */
  ziqiMethod: 1,
  /** 化曜起法: 果老化曜, 天官化曜 */
  huayaoMethod: 1,
  huayaoTenGods: false,
  /** 命宫出限: 九年童限, 十年童限, 九<秋分>十 */
  childLimitMode: 0,
  /** 岁数模式: 农历虚岁, 公历周岁 */
  ageMode: 0,
  /** 小限换限: 小限生日交脱, 小限立春交脱 */
  minorLimitChange: 0,
  /** 昼夜判定: 日出没时间, 日出没时辰, 卯昼酉夜 */
  dayNightRule: 0,
  /** 立命方式: 太阳起生时顺数至日出, 太阳起生时顺数至卯, 地平上升宫, 上升与日同络 */
  lifePalaceMethod: 1,
  /** 安身方式: 太阴为身, 太阴起生时逆数至酉, 太阴起生时逆数至月出, 太阴起生时逆数至日落 */
  bodyPalaceMethod: 0,
  /** 罗计方向: 计南罗北 */
  luojiReversed: false,
  /** 择日立命: 日出立命, 日落立命 */
  dateSelectionLifeMethod: 0,
  /** 固定命宫: 戌 酉 申 未 午 巳 辰 卯 寅 丑 子 亥, 不固定 */
  fixedLifePalace: 12,
  /** 置闰法, 拆补法 */
  leapMethod: 0,
  /** 星官: 无, 星官, 地球盘1, 地球盘2 */
  asterismMode: 0,
  /** 图形选择: 天文图, 地平网格 */
  skyChartStyle: 0,
  skyChartToggles: togglesOf(qizhengFigureItems),
  /** 量天尺: 今宿, 古宿（黄）, 开禧宿黄, 授时宿赤, 授时宿黄, (none), 自定义 */
  customMansionSource: 0,
  /** 分宫: 今制等宫, 古制等宫, 黄道不等宫, 等宫+岁差校正 */
  customPalaceSource: 0,
  /** 宿星定位: 天文计算, 岁差校正, 春分日躔戌零, 果老口诀校正, 自定义 */
  customPositioning: 0,
  /** Degrees added to 日 月 水 金 火 木 土 计 罗 孛 炁, and to all of them. */
  starOffsets: new Array<number>(12).fill(0) as readonly number[],
  /** Widths of 戌 to 亥, the equinox of 2000 and the start of 壁, both counted from the start of 戌. */
  customPalaceWidths: [...new Array<number>(12).fill(30), 0, 9.18] as readonly number[],
  /** From 壁 to 室. */
  customMansionWidths: [
    ...[11.42, 13.39, 12.97, 12.48, 9.05, 15.14, 1.08, 10.62, 30.43, 4.57, 16.98, 8.41, 18, 17.03],
    ...[13.12, 10.66, 10.58, 17.85, 4.86, 8.35, 15.11, 8.92, 23.87, 7.67, 11.67, 9.96, 20.13, 15.68],
  ] as readonly number[],
  /** 顶星容许度, degrees. */
  topStarOrb: 1.5,
  precessionCorrection: false,
  /** 壬遁模式: 壬遁, 六壬, 奇门, 无 */
  renDunMode: 0,
  /** 动盘选择: 相天动盘, (unnamed), 地平动盘 */
  compassMovingPlate: 2,
  /** 原太阳出没口诀, 太阳地平坐标校正, 太阳匀速无校正 */
  compassSunCorrection: 0,
  /** 二十四山: 天盘, 地盘, 人盘 */
  compassMountainPlate: 1,
  /** 度数显示: 正北, 磁北 */
  compassNorthReference: 0,
  /** 五行: 正体五行, 化合五行 */
  compassFiveElements: 0,
  /** 座山度数 */
  facingMountainDegree: 0,
  /** 磁北度数 */
  magneticDeclination: 0,
  autoDeclination: false,
  displayItems: togglesOf(qizhengDisplayItems),
  natalShensha: togglesOf(qizhengShenshaItems),
  yearShensha: togglesOf(qizhengShenshaItems),
  heavenPlateShensha: togglesOf(qizhengShenshaItems),
};

export type QizhengSettings = Readonly<typeof DEFAULT_QIZHENG_SETTINGS>;

/** 盘制 */
export const CHART_SYSTEM = {
  guolao: 0,
  xingxue: 1,
  tropicalStars: 2,
  tropicalOldMansions: 3,
  oldMansionsPrecessing: 4,
  zhengStars: 5,
  zhengPresentMansions: 6,
  custom: 7,
  xuanzao: 8,
} as const;

/** By the values of 盘制. */
export const CHART_SYSTEM_NAMES = [
  ...['果老星宗', '星学大成', '回归今宿', '回归古宿', '古宿岁差'],
  ...['郑案恒星', '郑案今宿', '自定义盘', '玄枵虚中'],
];

/** 郑案恒星 and 黄道: by what mansions and palaces are counted. */
export const systemName = ({ chartSystem, coordinateSystem }: QizhengSettings) =>
  [CHART_SYSTEM_NAMES[chartSystem], coordinateSystem === 1 ? '黄道' : '赤道'] as const;

/** 宿星定位 */
export const POSITIONING = { byStars: 0, precessing: 1, fromEquinox: 2, byVerse: 3, own: 4 } as const;

/** The values of 量天尺, 分宫 and 宿星定位 with which the user types the degrees. */
export const OWN_PARTS = { customMansionSource: 6, customPalaceSource: 4, customPositioning: POSITIONING.own } as const;

export const THEME = { sevenGovernors: 0, dateSelection: 1, renDun: 2, starOfficials: 3 } as const;

/** The largest value of the settings that stand for a choice. */
const LAST_CHOICES: Partial<Record<string, number>> = {
  chartSystem: 8,
  coordinateSystem: 1,
  theme: 3,
  layoutDirection: 1,
  heavenPlateRotation: 1,
  solarTermMethod: 1,
  lunarNodeMethod: 1,
  lunarApsisMethod: 1,
  ziqiMethod: 1,
  huayaoMethod: 1,
  childLimitMode: 2,
  ageMode: 1,
  minorLimitChange: 1,
  dayNightRule: 2,
  lifePalaceMethod: 3,
  bodyPalaceMethod: 3,
  dateSelectionLifeMethod: 1,
  fixedLifePalace: 12,
  leapMethod: 1,
  asterismMode: 3,
  skyChartStyle: 1,
  customMansionSource: 6,
  customPalaceSource: 4,
  customPositioning: 4,
  renDunMode: 3,
  compassMovingPlate: 2,
  compassSunCorrection: 2,
  compassMountainPlate: 2,
  compassNorthReference: 1,
};

export const LARGEST_ANGLE = 360;

/** The settings with the default in place of each that is missing or that no chart knows, as storage may hold them. */
export const soundSettings = (stored: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(
    Object.entries(DEFAULT_QIZHENG_SETTINGS).map(([name, initial]) => {
      const value = stored[name];
      return [name, isSound(value, initial, LAST_CHOICES[name]) ? value : initial];
    }),
  ) as QizhengSettings;

function isSound(value: unknown, initial: unknown, lastChoice?: number): boolean {
  if (Array.isArray(initial)) {
    const matches = Array.isArray(value) && value.length === initial.length;
    return matches && value.every((item) => isSound(item, 0));
  }
  if (typeof value !== typeof initial || value === null) return false;
  if (typeof value !== 'number') return true;
  if (lastChoice === undefined) return Math.abs(value) <= LARGEST_ANGLE;
  return Number.isInteger(value) && value >= 0 && value <= lastChoice;
}

export const displayFlag = (settings: QizhengSettings, id: string) => settings.displayItems[id] ?? false;

const shenshaDefaults = togglesOf(qizhengShenshaItems);

/** A shensha that the stored choice doesn't know yet takes its default. */
export const shenshaEnabled = (choice: Toggles, key: string) => choice[key] ?? shenshaDefaults[key] ?? false;
