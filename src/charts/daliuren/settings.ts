import type { SettingsSpec } from '../chart_page/display_settings';

export const SAN_GONG_SETTING = 'daliuren_show_sangong';
export const YEARS_FIRST_SETTING = 'daliuren_show_nianming_xingnian_shensha_at_top';

export const DALIUREN_SETTINGS: SettingsSpec = [
  { title: '内容设置', rows: [{ key: SAN_GONG_SETTING, label: '三宫布局', default: false }] },
  {
    title: 'UI布局',
    rows: [
      {
        key: YEARS_FIRST_SETTING,
        label: '年命行年及神煞显示在上方',
        default: false,
        phoneOnly: true,
      },
    ],
  },
];
