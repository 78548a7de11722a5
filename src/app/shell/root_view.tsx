import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { session } from '../stores/session_store';
import { PageBoundary } from '../ui/error_boundary';
import { ToastView } from '../ui/toast';
import { sectionName } from './document_title';
import { makeScrollersFocusable } from './focusable_scrollers';
import { trackKeyboardInset } from './keyboard_inset';
import { Overlays, PageStack } from './layers';
import layers from './layers.module.css';
import { MainShell, type RootPages } from './main_shell';
import { pages } from './pages';
import titleBar from './title_bar.module.css';

interface RootViewProps {
  rootPages: RootPages;
  loginPage: ReactNode;
  searchPage?: ReactNode;
}

/** Keeps open pages in sync with the signed-in user, who may also change in another tab. */
export function syncPagesWithSession() {
  reaction(
    () => session.userId,
    (userId) => (userId ? pages.signIn(userId) : pages.showLogin()),
    { fireImmediately: true },
  );
}

/** Renders the shell for a signed-in user, or else the login page, with all open layers above. */
export const RootView = observer(function RootView({
  rootPages,
  loginPage,
  searchPage,
}: RootViewProps) {
  useEffect(trackKeyboardInset, []);
  useEffect(makeScrollersFocusable, []);
  // Safari types where the caret is, wherever the focus is: text behind a dialog must be inert.
  const isCovered = pages.openOverlays.length > 0;
  return (
    <>
      {pages.userId && (
        <div key={pages.userId} inert={pages.isGuest || isCovered} style={{ display: 'contents' }}>
          <MainShell rootPages={rootPages} searchPage={searchPage} />
        </div>
      )}
      {pages.isGuest && (
        <div className={layers.login} inert={isCovered}>
          <div inert={pages.openPages.length > 0} style={{ display: 'contents' }}>
            <PageBoundary>{loginPage}</PageBoundary>
          </div>
          <PageStack stack={pages.stackOf('guest')} shown />
        </div>
      )}
      <Overlays />
      <ToastView />
      <SelectedSection />
      <div className={titleBar.bar} />
    </>
  );
});

/** Tells screen readers which section is selected, since the focus stays on its button. */
const SelectedSection = observer(function SelectedSection() {
  return (
    <p className={layers.spoken} aria-live="polite">
      {sectionName()}
    </p>
  );
});
