import type { ShellSection } from './pages';

export interface Tab {
  section: ShellSection;
  label: string;
  /** Path of the icon's outline, on a 28 by 28 grid. */
  outline: string;
  /** Path of its inner lines, which the colored blocks of the tab bar replace. */
  detail: string;
}

export const TABS: Tab[] = [
  {
    section: 'home',
    label: '首页',
    outline:
      'M4.500 12.500L14 4.500l9.500 8v12a2.500 2.500 0 0 1-2.500 2.500H7a2.500 2.500 0 0 1-2.500-2.500z',
    detail: 'M10.500 27v-8h7v8',
  },
  {
    section: 'community',
    label: '社区',
    outline:
      'M14 12.400a3.600 3.600 0 1 0 0-7.200 3.600 3.600 0 0 0 0 7.200zM5.500 27.600a3.600 3.600 0 1 0 0-7.200 3.600 3.600 0 0 0 0 7.200zM22 27.600a3.600 3.600 0 1 0 0-7.200 3.600 3.600 0 0 0 0 7.200zM12.200 12l-4.800 8.500M15.800 12l4.500 8.500M9.200 24h9.100',
    detail: '',
  },
  {
    section: 'tools',
    label: '工具',
    outline:
      'M23 12V6.500A2.500 2.500 0 0 0 20.500 4h-13A2.500 2.500 0 0 0 5 6.500v17A2.500 2.500 0 0 0 7.500 26H12',
    detail: 'M10 12h8M10 19h4M24.500 16l-8.500 10',
  },
  {
    section: 'me',
    label: '我的',
    outline: 'M14 27a11.500 11.500 0 1 0 0-23 11.500 11.500 0 0 0 0 23z',
    detail: 'M10.500 11.500v3M17.500 11.500v3M9.500 19a5.200 5.200 0 0 0 9 0',
  },
];

interface TabIconProps {
  tab: Tab;
  /**
   * "plain" has lines only, "open" lets the blocks show through, "filled" has a color of its own.
   */
  variant?: 'plain' | 'open' | 'filled';
}

export function TabIcon({ tab, variant = 'plain' }: TabIconProps) {
  return (
    <svg
      width={28}
      height={28}
      viewBox="0 0 28 28"
      overflow="visible"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.9}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {variant === 'filled' && (
        <path d={tab.outline} fill="var(--brand)" stroke="none" opacity={0.22} />
      )}
      <path d={variant === 'open' ? tab.outline : tab.outline + tab.detail} />
    </svg>
  );
}
