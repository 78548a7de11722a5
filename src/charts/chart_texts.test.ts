import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { trueSolarTime } from '../calendar_core/core/true_solar_time';
import { bazhaiMethod } from './bazhai/method';
import type { ChartMethod } from './chart_page/chart_method';
import { DisplaySettings } from './chart_page/display_settings';
import { daliurenMethod } from './daliuren/method';
import { liuyaoMethod } from './liuyao/method';
import { meihuaMethod } from './meihua/method';
import { qimenMethod } from './qimen/method';
import { type ChartParams, ChartRecord } from './records/chart_record';
import { daojiaMethod, jiangshiMethod } from './xiaoliuren/method';
import { xuankongMethod } from './xuankong/method';

vi.mock('../app/ui/use_layout', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  useLayout: () => 'phone',
  useWindowWidth: () => 390,
}));

function open(method: ChartMethod, qiGuaTime: LocalDateTime, paiPanParams: ChartParams = {}) {
  const settings = new DisplaySettings(method.settings ?? [], false);
  const record = new ChartRecord({ shuShuType: method.kind, qiGuaTime, paiPanParams });
  return { settings, record, state: method.createState(method.fromRecord(record), settings) };
}

/** Renders a saved chart without a browser, and returns its texts. */
function textOf(method: ChartMethod, time: LocalDateTime, params?: ChartParams) {
  const { state, settings } = open(method, time, params);
  const view = createElement(method.ChartView, { state, settings, layout: 'phone', drawing: 0 });
  return renderToStaticMarkup(view)
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ');
}

test.each<[string, ChartMethod, string, ChartParams?]>([
  ['梅花易数', meihuaMethod, '乙未', { qiGuaMethod: '时间' }],
  ['玄空飞星', xuankongMethod, '乙未'],
  ['八宅', bazhaiMethod, '乙未'],
  ['六爻', liuyaoMethod, '丙申'],
  ['大六壬', daliurenMethod, '丙申'],
  ['奇门遁甲', qimenMethod, '丙申'],
  ['道家小六壬', daojiaMethod, '丙申', { method: 'time', timeType: '月日时' }],
  ['江氏小六壬', jiangshiMethod, '丙申', { method: 'time', timeType: '日时' }],
])(
  '%s shows the day pillar by its own rule in the hour before midnight',
  (_, method, day, params) => {
    const pillars = `乙巳 癸未 ${day} 戊子`;
    expect(textOf(method, LocalDateTime.parse('2025-07-25 23:30'), params)).toContain(
      `2025 7 / 25 23:30 闰六月初一 ${pillars.replace(/(..) (..) (..) (..)/, '$1年 $2月 $3日 $4时')} ${pillars} 甲午旬 辰巳空`,
    );
  },
);

test('shows true solar time as such', () => {
  const time = trueSolarTime(LocalDateTime.parse('2025-07-26 01:30'), 87.6);
  expect(textOf(liuyaoMethod, time)).toContain('2025 7 / 25 真太阳时 23:13 闰六月初一');
});

/** Lines about each method's own chart, from which the others are made alike. */
const PROMPTS: [ChartMethod, ChartParams, string][] = [
  [
    qimenMethod,
    {},
    `- 设置：时家奇门 + 传统 + 转盘 + 拆补法 + 寄坤宫法 + 阳顺阴逆
  - 阴阳遁：阴遁
  - 局数：7
  - 坤宫 白虎 天柱 伤门（值使、门迫）   天盘:戊  地盘:庚癸  天盘长生:衰、病  地盘长生:冠带、临官、库、死
  - 艮宫 值符 天冲 惊门（空亡、值符）   天盘:壬  地盘:乙  天盘长生:衰、病  地盘长生:衰、帝旺
  - 乾宫 太阴 天蓬 景门（马星、门迫）   天盘:丁  地盘:己  天盘长生:养、胎  地盘长生:养、胎
  - 值符：天冲
  - 值使：伤门
  - 马星：亥
  - 击刑：无
  - 入墓：辛
  - 门迫：伤门、开门、死门、景门`,
  ],
  [
    daliurenMethod,
    { selectedYear: 1990, selectedGender: '女' },
    `- 月将：午
- 年命：女，本命庚午，行年丁酉
- 课名：丁酉日 第十二局 干上申
  - 官 己亥 贵
  - 官 庚子 后
  - 子 辛丑 阴
- 贵神：合 雀 蛇 贵
- 天盘：申 酉 戌 亥
- 地盘：丁 申 酉 戌
  - 午 甲 龙 （地盘：巳，空亡）
  - 辰 〇 虎 （地盘：卯）`,
  ],
  [
    liuyaoMethod,
    { qiGuaMethod: '时间' },
    `  - 主卦：山风蛊（巽宫 · 归魂）
  - 变卦：山水蒙（离宫 · 四世）
  - 世应：世在第3爻，应在第6爻
  - 动爻：第3爻
  - 卦身/世身：卦身=寅，世身=四爻
  - 六神（上爻至初爻）：龙 玄 虎 蛇 勾 雀
  - 第3爻：官鬼辛酉 · 石榴木 · 危-园 [世]（伏:官辛酉·石榴木、妻庚辰·白蜡金）
  - 第1爻：兄弟戊寅 · 城头土 · 昴-月 [应]`,
  ],
  [
    meihuaMethod,
    { qiGuaMethod: '时间' },
    `- 动爻：第3爻
  - 本卦：山风蛊（巽宫） 上卦:艮 下卦:巽 五行:木 旺衰(下/上)：囚/旺 策:9735 轨:31695 爻：-- — — -- -- —
  - 互卦：雷泽归妹（兑宫） 上卦:震 下卦:兑 五行:金 旺衰(下/上)：相/囚 爻：— — -- — -- --
  - 变卦：山水蒙（离宫） 上卦:艮 下卦:坎 五行:火 旺衰(下/上)：死/旺 爻：-- — -- -- -- —`,
  ],
  [
    daojiaMethod,
    { method: 'time', timeType: '月日时' },
    `- 起卦方式：道家+时间+月日时
- 三宫六神：天=空亡(土/阴)；地=留连(土/阴)；人=大安(木/阳)
- 时辰：巳时
- 体用关系：体生用
- 天-人: 人克天
- 地-人: 人克地
- 天-地: 天地比
- 人盘：六神组合=[速喜、速喜、小吉]；八卦=坎
- 八卦具象：震
- 妻财: 小吉、小吉、留/空`,
  ],
  [
    jiangshiMethod,
    { method: 'time', timeType: '日时' },
    `- 第一课：速喜；第二课：留连；自身地支：巳
- 小吉宫：六神=小吉；五星=土星；地支=亥(水/阴)；六亲=官鬼；神煞=腾蛇
- 留连宫：六神=留连；五星=天空；地支=巳(火/阴)；六亲=自身（自身六亲=官鬼）；神煞=勾陈`,
  ],
  [
    xuankongMethod,
    { sanYuanJiuYun: 8, shanXiang: '子山午向', paipanType: '下卦', shuiKou: '水口在壬' },
    `- 三元九运：下元·八白艮土
- 山向：子山午向
- 水口：水口在壬
  - 离宫  运星:三(禄存)  山星:8  向星:8（午向）
  - 坎宫  运星:四(文昌)  山星:9  向星:7（子山）
  - 中宫：2 6 3 4`,
  ],
  [
    bazhaiMethod,
    { orientation: '坐东朝西', gender: '女', year: 1990 },
    `- 命卦：艮命（西四命）
- 宅卦：震宅（东四宅）
  - 东南：延年（吉）
  - 西：绝命（凶）`,
  ],
];

test.each(PROMPTS)(
  '$title describes its chart to the AI consultant',
  (method, params, expected) => {
    const { state, record } = open(method, LocalDateTime.parse('2025-07-27 10:30'), params);
    const lines = method.aiPrompt(state, record, 0).split('\n');
    expect(expected.split('\n').filter((line) => !lines.includes(line))).toEqual([]);
  },
);
