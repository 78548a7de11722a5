import type { SettingsSpec } from '../chart_page/display_settings';

const colorRow = (key: string, label: string) => ({
  key: `xuankong_colorful_${key}`,
  label,
  default: true,
});

export const INFO_AT_TOP = 'xuankong_show_feixing_info_at_top';

export const XUANKONG_SETTINGS: SettingsSpec = [
  {
    title: 'UI布局',
    rows: [
      {
        key: INFO_AT_TOP,
        label: '飞星信息及排龙诀显示在上方',
        hint: '窗口较窄、内容排成一列时有效',
        default: { phone: true, wide: false },
      },
    ],
  },
  {
    title: '颜色设置',
    rows: [
      colorRow('yunxing', '运星颜色'),
      colorRow('shanxing', '山星颜色'),
      colorRow('xiangxing', '向星颜色'),
      colorRow('shanxiang', '山向颜色'),
      colorRow('feixingpan', '年月日时飞星盘颜色'),
    ],
  },
];
