import type { ShellSection } from './main_shell';

export interface Tab {
  section: ShellSection;
  label: string;
  /** The picture's lines, on a 28 by 28 grid. */
  lines: string;
  /** What fills with colour where no blocks move behind the picture. */
  fill: string;
}

export const TABS: Tab[] = [
  {
    section: 'home',
    label: '首页',
    lines: 'M5 12.500L14 5l9 7.500V23H5zM11 23v-6.500h6V23',
    fill: 'M5 12.500L14 5l9 7.500V23H5z',
  },
  {
    section: 'community',
    label: '社区',
    lines:
      'M14 5.500c5.500 0 9.500 3.400 9.500 7.900s-4 7.900-9.500 7.900c-1.200 0-2.300-.2-3.300-.5L6 23l.8-4C5.300 17.600 4.500 15.600 4.500 13.400 4.500 8.900 8.500 5.500 14 5.500zM10 13.500h.01M14 13.500h.01M18 13.500h.01',
    fill: 'M14 5.500c5.500 0 9.500 3.400 9.500 7.900s-4 7.900-9.500 7.900c-1.200 0-2.300-.2-3.300-.5L6 23l.8-4C5.300 17.600 4.500 15.600 4.500 13.400 4.500 8.900 8.500 5.500 14 5.500z',
  },
  {
    section: 'tools',
    label: '工具',
    lines:
      'M14 23.500a9.500 9.500 0 1 0 0-19 9.500 9.500 0 0 0 0 19zM14 4.500v4M14 19.500v4M4.500 14h4M19.500 14h4M17.500 10.500l-2 5-5 2 2-5z',
    fill: 'M14 23.500a9.500 9.500 0 1 0 0-19 9.500 9.500 0 0 0 0 19z',
  },
  {
    section: 'me',
    label: '我的',
    lines:
      'M14 13.500a4.700 4.700 0 1 0 0-9.400 4.700 4.700 0 0 0 0 9.400zM5 23.500c.6-4.600 4-6.800 9-6.800s8.400 2.200 9 6.800z',
    fill: 'M14 13.500a4.700 4.700 0 1 0 0-9.400 4.700 4.700 0 0 0 0 9.400zM5 23.500c.6-4.600 4-6.800 9-6.800s8.400 2.200 9 6.800z',
  },
];

export function TabIcon({ tab, filled }: { tab: Tab; filled?: boolean }) {
  return (
    <svg width={28} height={28} viewBox="0 0 28 28" aria-hidden="true">
      {filled && <path d={tab.fill} fill="var(--brand)" opacity={0.22} />}
      <path
        d={tab.lines}
        fill="none"
        stroke="currentColor"
        strokeWidth={1.9}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
