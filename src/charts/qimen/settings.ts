import type { SettingsSpec } from '../chart_page/display_settings';

const row = (key: string, label: string) => ({ key: `qimen_${key}`, label, default: false });

export const QIMEN_SETTINGS: SettingsSpec = [
  {
    title: '内容设置',
    rows: [row('show_dipan_bashen', '显示地盘八神'), row('show_shier_changsheng', '显示十二长生')],
  },
  {
    title: '颜色设置',
    rows: [
      row('colorful_jiuxing', '九星颜色'),
      row('colorful_bashen', '八神颜色'),
      row('colorful_bamen', '八门颜色'),
      row('colorful_dipan_tiangan', '地盘天干颜色'),
      row('colorful_tianpan_tiangan', '天盘天干颜色'),
      row('colorful_angan', '暗干颜色'),
      row('colorful_dipan_bashen', '地盘八神颜色'),
      row('colorful_shier_changsheng', '十二长生颜色'),
    ],
  },
];
