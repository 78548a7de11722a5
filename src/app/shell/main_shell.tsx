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
 * The signed-in application: four sections with a stack of pages each. A narrow window has a tab
 * bar, and pages cover everything; a wide one has a rail beside the pages. Rotating the device only
 * changes the frame.
 */
export const MainShell = observer(function MainShell({ rootPages, searchPage }: MainShellProps) {
  const wide = isWide(useLayout());
  const section = pages.shellSection;

  // A narrow window has no tab for the settings, so they open as a page above "我的". The user has
  // to close what is open above them first, since the page would cover it.
  const canOpenPage = !pages.isGuest && !pages.top;
  const opensSettingsAsPage = !wide && section === 'settings' && canOpenPage;

  useEffect(() => {
    if (!opensSettingsAsPage) return;
    pages.selectSection('me');
    void openPage(rootPages.settings, { title: '设置' });
  }, [opensSettingsAsPage, rootPages]);

  // Also when the user signs in again, since requests failed while the session had expired.
  // biome-ignore lint/correctness/useExhaustiveDependencies: dispatched for each section
  useEffect(() => {
    if (!pages.isGuest) window.dispatchEvent(new Event(SECTION_OPENED));
  }, [pages.section]);

  useEffect(() => {
    const openSearch = (event: KeyboardEvent) => {
      // Autofill sends no key.
      const isShortcut = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k';
      if (!isShortcut || !searchPage || pages.isGuest) return;
      event.preventDefault();
      const isCovered = pages.openOverlays.length > 0; // the user has to close an open dialog first
      if (!isCovered && pages.top?.view !== searchPage) {
        void openPage(searchPage, { title: '搜索' });
      }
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
  /** Offset from the shown section, positive if it is to the right. */
  shift: number;
  children: ReactNode;
}

/** Renders a root page when it is first shown, and preserves it while other sections are shown. */
function RootPage({ shown, covered, shift, children }: RootPageProps) {
  const [visited, setVisited] = useState(shown);
  if (shown && !visited) setVisited(true);
  return (
    <div
      className={styles.root}
      inert={!shown || covered}
      data-shown={shown || undefined}
      style={{ '--shift': Math.sign(shift) }}
    >
      <PageBoundary>{visited && children}</PageBoundary>
    </div>
  );
}
