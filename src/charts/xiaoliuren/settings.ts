import type { SettingRow, SettingsSpec } from '../chart_page/display_settings';

const DAOJIA = 'xiaoliuren_daojia_';
const JIANGSHI = 'xiaoliuren_jiangshi_';

/** In wide windows charts show only the palaces by default. */
const daojiaRow = (name: string, label: string): SettingRow => ({
  key: DAOJIA + name,
  label,
  default: { phone: true, wide: false },
});

export const DAOJIA_SETTINGS: SettingsSpec = [
  {
    title: '内容设置',
    rows: [
      daojiaRow('show_shensha', '显示神煞'),
      daojiaRow('show_ganzhi', '显示干支'),
      daojiaRow('show_bagua', '显示八卦'),
      daojiaRow('show_shiergong', '显示十二宫'),
      daojiaRow('show_liudao', '显示六道'),
    ],
  },
  {
    title: '颜色设置',
    rows: [
      daojiaRow('colorful_liushen', '六神颜色'),
      daojiaRow('colorful_shensha', '神煞颜色'),
      daojiaRow('colorful_ganzhi', '干支颜色'),
      daojiaRow('colorful_bagua', '八卦颜色'),
      daojiaRow('colorful_shiergong', '十二宫颜色'),
      daojiaRow('colorful_liudao', '六道颜色'),
    ],
  },
];

const jiangshiRow = (name: string, label: string): SettingRow => ({
  key: JIANGSHI + name,
  label,
  default: true,
});

export const JIANGSHI_SETTINGS: SettingsSpec = [
  {
    title: '颜色设置',
    rows: [
      jiangshiRow('colorful_liushen', '六神颜色'),
      jiangshiRow('colorful_shensha', '神煞颜色'),
      jiangshiRow('colorful_liuxing', '六星颜色'),
      jiangshiRow('colorful_liuqin', '六亲颜色'),
      jiangshiRow('colorful_dizhi', '地支颜色'),
    ],
  },
];
