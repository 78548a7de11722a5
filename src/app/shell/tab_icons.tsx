import type { ShellSection } from './navigator';

export interface Tab {
  section: ShellSection;
  label: string;
  /** The picture's outline, on a 28 by 28 grid. */
  outline: string;
  /** Its inner lines. They give way to the coloured blocks of the tab bar. */
  detail: string;
}

export const TABS: Tab[] = [
  { section: 'home', label: '首页', outline: 'M4.500 12L14 4l9.500 8v14h-19z', detail: 'M11 26v-7h6v7' },
  {
    section: 'community',
    label: '社区',
    outline:
      'M14 5.500c5.500 0 9.500 3.400 9.500 7.900s-4 7.900-9.500 7.900c-1.200 0-2.300-.2-3.300-.5L6 23l.8-4c-1.500-1.400-2.300-3.400-2.300-5.600 0-4.500 4-7.900 9.500-7.900z',
    detail: 'M10 13.500h.01M14 13.500h.01M18 13.500h.01',
  },
  {
    section: 'tools',
    label: '工具',
    outline: 'M14 23.500a9.500 9.500 0 1 0 0-19 9.500 9.500 0 0 0 0 19z',
    detail: 'M14 4.500v4M14 19.500v4M4.500 14h4M19.500 14h4M17.500 10.500l-2 5-5 2 2-5z',
  },
  {
    section: 'me',
    label: '我的',
    outline:
      'M14 13.500a4.700 4.700 0 1 0 0-9.400 4.700 4.700 0 0 0 0 9.400zM5 23.500c.6-4.600 4-6.800 9-6.800s8.400 2.200 9 6.800z',
    detail: '',
  },
];

interface TabIconProps {
  tab: Tab;
  /** "plain" lines, "open" for blocks that show through, "filled" with colour of its own. */
  look?: 'plain' | 'open' | 'filled';
}

export function TabIcon({ tab, look = 'plain' }: TabIconProps) {
  return (
    <svg
      width={28}
      height={28}
      viewBox="0 0 28 28"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.9}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {look === 'filled' && <path d={tab.outline} fill="var(--brand)" stroke="none" opacity={0.22} />}
      <path d={look === 'open' ? tab.outline : tab.outline + tab.detail} />
    </svg>
  );
}
