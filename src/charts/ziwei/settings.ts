import { preferences } from '../../app/stores/preferences';
import type { DisplaySettings, SettingsSpec } from '../common/display_settings';
import type { ZiweiEngineConfig } from './engine/config';
import { type Mutagen, mutagenNames } from './engine/names';

export const ZIWEI_SETTINGS: SettingsSpec = [
  {
    title: '子时处理',
    rows: [
      {
        key: 'ziwei_late_zishi_mode',
        label: '早晚子时',
        hint: '23:00~24:00 算当日（早子时）或次日（晚子时）',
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
    rows: [
      { key: 'ziwei_leap_boundary_enabled', label: '闰月分界', hint: '将闰月从每月15日为分界点', default: true },
      {
        key: 'ziwei_leap_month_mode',
        label: '闰月视为',
        default: 'current',
        options: [
          { value: 'current', label: '本月' },
          { value: 'next', label: '下月' },
        ],
      },
    ],
  },
  {
    title: '命盘显示',
    rows: [
      { key: 'ziwei_sanfang_highlight', label: '三方四正颜色突出', default: true },
      { key: 'ziwei_color_weak_mode', label: '色弱模式', default: false },
      { key: 'ziwei_palace_dotted', label: '虚线显示', default: true },
    ],
  },
  {
    title: '排盘规则',
    rows: [{ key: 'ziwei_use_solar_terms', label: '使用节气四柱', default: false }],
  },
];

/** The engine's options as they are set on this device. */
export function ziweiConfigOf(settings: DisplaySettings): ZiweiEngineConfig {
  const yearDivide = settings.isOn('ziwei_use_solar_terms') ? 'exact' : 'normal';
  const leapMonthMode = settings.choice('ziwei_leap_month_mode') as 'current' | 'next';
  return {
    yearDivide,
    horoscopeDivide: yearDivide,
    algorithm: 'normal',
    dayDivide: settings.choice('ziwei_late_zishi_mode') === 'current' ? 'current' : 'forward',
    leapMonthMode: settings.isOn('ziwei_leap_boundary_enabled') ? 'split' : leapMonthMode,
  };
}

/** Older versions kept the day of the month at which a leap month was parted. */
export function takeOverLeapBoundaryDay(store = preferences) {
  const day = store.getInt('ziwei_leap_boundary_day');
  if (day !== undefined && !store.has('ziwei_leap_boundary_enabled')) {
    return store.set('ziwei_leap_boundary_enabled', day >= 1);
  }
}

/** 禄 权 科 忌: the usual colour and the one that is easier to tell, which the user may change. */
export const MARK_COLOURS = {
  siHuaLu: { usual: '#4caf50', key: 'ziwei_custom_color_weak_lu', distinct: '#008b45' },
  siHuaQuan: { usual: '#9c27b0', key: 'ziwei_custom_color_weak_quan', distinct: '#483d8b' },
  siHuaKe: { usual: '#2196f3', key: 'ziwei_custom_color_weak_ke', distinct: '#1565c0' },
  siHuaJi: { usual: '#f44336', key: 'ziwei_custom_color_weak_ji', distinct: '#b22222' },
} as const satisfies Record<Mutagen, unknown>;

/** The colour that the user chose for a mark; stored as a number with the opacity in its highest byte. */
export function distinctColourOf(mark: Mutagen, store = preferences) {
  const { key, distinct } = MARK_COLOURS[mark];
  const stored = store.getInt(key);
  return stored === undefined ? distinct : `#${(stored & 0xffffff).toString(16).padStart(6, '0')}`;
}

/** The colours of 禄 权 科 忌 as styles of a board. */
export function markColours(settings: DisplaySettings) {
  const isDistinct = settings.isOn('ziwei_color_weak_mode');
  const colourOf = (mark: Mutagen) => (isDistinct ? distinctColourOf(mark) : MARK_COLOURS[mark].usual);
  return Object.fromEntries(mutagenNames.map((mark) => [`--${mark}`, colourOf(mark)]));
}
