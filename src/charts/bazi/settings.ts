import type { SettingsSpec } from '../chart_page/display_settings';

export const BAZI_SETTINGS: SettingsSpec = [
  {
    title: 'UI布局',
    rows: [
      {
        key: 'bazi_sizhu_position',
        label: '四柱位置',
        hint: '年月日时在左侧或右侧',
        default: 'right',
        options: [
          { value: 'left', label: '居左' },
          { value: 'right', label: '居右' },
        ],
      },
      { key: 'bazi_reverse_taimingshen', label: '胎命身逆向排列', default: false },
      { key: 'bazi_reverse_liuyun', label: '流运、年、月、日逆向排列', default: false },
    ],
  },
  {
    title: '计算逻辑',
    isRule: true,
    rows: [
      {
        key: 'bazi_zishi_mode',
        label: '子时模式',
        hint: '23:00~24:00 出生：选“早子时”算当日，选“晚子时”算次日',
        default: 'late',
        options: [
          { value: 'early', label: '早子时' },
          { value: 'late', label: '晚子时' },
        ],
      },
    ],
  },
];
