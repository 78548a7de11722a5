import type { SettingsSpec } from '../chart_page/display_settings';

/**
 * Content that 内容设置 hides on the board is also omitted from the screen reader texts
 * (`board.tsx`) and the AI prompt (`ai_prompt.ts`): all of them read `LiuyaoChartState`.
 */
export const LIUYAO_SETTINGS: SettingsSpec = [
  {
    title: '内容设置',
    rows: [{ key: 'show_shuangfushen', label: '双伏神', default: { phone: true, wide: false } }],
  },
  {
    title: 'UI布局',
    rows: [
      {
        key: 'liuyao_show_cegui_shensha_at_top',
        label: '卦身世身及神煞显示在上方',
        default: false,
        phoneOnly: true,
      },
    ],
  },
];
