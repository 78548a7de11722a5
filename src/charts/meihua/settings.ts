import type { SettingsSpec } from '../chart_page/display_settings';

export const MEIHUA_SETTINGS: SettingsSpec = [
  {
    title: '内容设置',
    rows: [{ key: 'meihua_show_wangshuai', label: '显示旺衰', default: false }],
  },
  {
    title: '颜色设置',
    rows: [
      { key: 'meihua_colorful_bagua', label: '八卦颜色', default: { phone: true, wide: false } },
      { key: 'meihua_colorful_wangshuai', label: '旺衰颜色', default: false },
    ],
  },
  {
    title: 'UI布局',
    rows: [
      {
        key: 'meihua_show_cegui_shensha_at_top',
        label: '策轨及神煞显示在上方',
        default: false,
        phoneOnly: true,
      },
    ],
  },
];
