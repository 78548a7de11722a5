import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { PageBoundary } from '../ui/error_boundary';
import { isWide, useLayout } from '../ui/use_layout';
import { SECTION_OPENED } from '../ui/use_retry_online';
import { PageStack } from './layers';
import styles from './main_shell.module.css';
import { NavigationRail } from './navigation_rail';
import { openPage } from './open';
import { pages, type ShellSection } from './pages';
import { AnimatedTabBar } from './tab_bar';
import { TABS } from './tab_icons';

export type RootPages = Record<ShellSection, ReactNode>;

const TAB_SECTIONS = TABS.map(({ section }) => section);
const SECTIONS: ShellSection[] = [...TAB_SECTIONS, 'settings'];

interface MainShellProps {
  rootPages: RootPages;
  /** Opened by Control+K. */
  searchPage?: ReactNode;
}

/**
 * The signed-in application: four sections with a stack of pages each. In a narrow window a tab bar switches them and
 * pages cover everything; in a wide one a rail stands beside the pages. Turning the window changes only the frame.
 */
export const MainShell = observer(function MainShell({ rootPages, searchPage }: MainShellProps) {
  const wide = isWide(useLayout());
  const section = pages.shellSection;

  // The settings have no tab of their own in a narrow window: there they stand above "我的". An open dialog is finished
  // first, as they would cover it.
  const isFree = !pages.isGuest && pages.openOverlays.length === 0;
  const settingsMoveUp = !wide && section === 'settings' && isFree;

  useEffect(() => {
    if (!settingsMoveUp) return;
    pages.selectSection('me');
    void openPage(rootPages.settings, { title: '设置' });
  }, [settingsMoveUp, rootPages]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: told for each section anew
  useEffect(() => void window.dispatchEvent(new Event(SECTION_OPENED)), [section]);

  useEffect(() => {
    const openSearch = (event: KeyboardEvent) => {
      if (!searchPage || pages.isGuest || event.key.toLowerCase() !== 'k' || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      const isCovered = pages.openOverlays.length > 0; // an open dialog is finished first
      if (!isCovered && pages.top?.view !== searchPage) void openPage(searchPage, { title: '搜索' });
    };
    window.addEventListener('keydown', openSearch);
    return () => window.removeEventListener('keydown', openSearch);
  }, [searchPage]);

  return (
    <div className={styles.shell} data-shell={wide ? 'wide' : 'narrow'}>
      {wide && <NavigationRail />}
      <div className={styles.sections}>
        {(wide ? SECTIONS : TAB_SECTIONS).map((name, i) => (
          <RootPage
            key={name}
            shown={name === section}
            covered={pages.openPages.length > 0}
            shift={i - SECTIONS.indexOf(section)}
          >
            {rootPages[name]}
          </RootPage>
        ))}
        {SECTIONS.map((name) => (
          <PageStack key={name} stack={pages.stackOf(name)} shown={name === section} />
        ))}
      </div>
      {!wide && <AnimatedTabBar />}
    </div>
  );
});

interface RootPageProps {
  shown: boolean;
  covered: boolean;
  /** How many sections it lies to the right of the shown one. */
  shift: number;
  children: ReactNode;
}

/** Built when first shown, then kept with its state while other sections are shown. */
function RootPage({ shown, covered, shift, children }: RootPageProps) {
  const [built, setBuilt] = useState(shown);
  if (shown && !built) setBuilt(true);
  return (
    <div
      className={styles.root}
      inert={!shown || covered}
      data-shown={shown || undefined}
      style={{ '--shift': Math.sign(shift) }}
    >
      <PageBoundary>{built && children}</PageBoundary>
    </div>
  );
}
