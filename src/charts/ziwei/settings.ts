import type { JsonObject } from '../../app/json';
import { preferences } from '../../app/stores/preferences';
import type { DisplaySettings, SettingRow, SettingsSpec } from '../chart_page/display_settings';
import type { ZiweiEngineConfig } from './engine/config';
import { MutagenColorRow } from './mutagen_colors';

/** A switch whose hint describes its current state. */
const switchRow = (
  key: string,
  label: string,
  defaultValue: boolean,
  texts: { on: string; off: string },
): SettingRow => ({
  key,
  label,
  default: defaultValue,
  hint: (settings) => (settings.isOn(key) ? texts.on : texts.off),
});

/** Older versions stored the day of the month at which a leap month was split, 0 for none. */
const splitsLeapMonths = (preferences.getInt('ziwei_leap_boundary_day') ?? 1) >= 1;

export const ZIWEI_SETTINGS: SettingsSpec = [
  {
    title: '子时处理',
    isRule: true,
    rows: [
      {
        key: 'ziwei_late_zishi_mode',
        label: '早晚子时',
        hint: (settings) =>
          `23:00~24:00${settings.choice('ziwei_late_zishi_mode') === 'current' ? '当日' : '次日'}`,
        default: 'current',
        options: [
          { value: 'current', label: '早子时' },
          { value: 'next', label: '晚子时' },
        ],
      },
    ],
  },
  {
    title: '闰月规则',
    isRule: true,
    rows: [
      switchRow('ziwei_leap_boundary_enabled', '闰月分界', splitsLeapMonths, {
        on: '开启后，闰月以十五日为界，前半算本月，后半算下月',
        off: '关闭后，闰月不再拆分处理',
      }),
      {
        key: 'ziwei_leap_month_mode',
        label: '闰月视为',
        hint: (settings) =>
          `闰月按${settings.choice('ziwei_leap_month_mode') === 'current' ? '本' : '下'}月计算`,
        default: 'current',
        options: [
          { value: 'current', label: '本月' },
          { value: 'next', label: '下月' },
        ],
        shown: (settings) => !settings.isOn('ziwei_leap_boundary_enabled'),
      },
    ],
  },
  {
    title: '命盘显示',
    rows: [
      switchRow('ziwei_sanfang_highlight', '三方四正颜色突出', true, {
        on: '命盘中三方四正宫位以高亮颜色标注。',
        off: '关闭后，三方四正宫位恢复默认颜色。',
      }),
      switchRow('ziwei_color_weak_mode', '色弱模式', false, {
        on: '开启后，四化色将切换为更易区分的配色。',
        off: '关闭后，恢复默认四化配色。',
      }),
      {
        key: 'ziwei_custom_color_weak',
        label: '自定义四化色',
        default: '',
        Row: MutagenColorRow,
        shown: (settings) => settings.isOn('ziwei_color_weak_mode'),
      },
      switchRow('ziwei_palace_dotted', '虚线显示', true, {
        on: '命盘宫位之间显示虚线。',
        off: '关闭后，命盘宫位之间不再显示虚线。',
      }),
    ],
  },
  {
    title: '排盘规则',
    isRule: true,
    rows: [
      switchRow('ziwei_use_solar_terms', '使用节气四柱', false, {
        on: '开启后，排盘使用节气四柱（立春分界）。',
        off: '关闭后，排盘使用非节气四柱（正月初一分界）。',
      }),
    ],
  },
];

/** Whether leap months are split, so that it doesn't matter which month they count as. */
export const isInactiveRule = (key: string, rules: JsonObject) =>
  key === 'ziwei_leap_month_mode' &&
  (rules.ziwei_leap_boundary_enabled ?? splitsLeapMonths) === true;

/** Returns the engine's options from the settings of this device. */
export function ziweiConfigOf(settings: DisplaySettings): ZiweiEngineConfig {
  const yearDivide = settings.isOn('ziwei_use_solar_terms') ? 'exact' : 'normal';
  const leapMonthMode = settings.choice('ziwei_leap_month_mode') as 'current' | 'next';
  return {
    yearDivide,
    horoscopeDivide: yearDivide,
    ageDivide: 'normal',
    algorithm: 'normal',
    dayDivide: settings.choice('ziwei_late_zishi_mode') === 'current' ? 'current' : 'forward',
    leapMonthMode: settings.isOn('ziwei_leap_boundary_enabled') ? 'split' : leapMonthMode,
  };
}
