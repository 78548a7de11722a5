import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { session } from '../stores/session_store';
import { ToastView } from '../ui/toast';
import { runFirstFrame } from './first_frame';
import { Overlays, PageStack } from './layers';
import { MainShell, type RootPages } from './main_shell';
import { navigator } from './navigator';
import type { LegalPages } from './privacy_dialog';
import titleBar from './title_bar.module.css';

interface RootViewProps {
  pages: RootPages;
  loginPage: ReactNode;
  searchPage?: ReactNode;
  legalPages: LegalPages;
}

/** Shows the shell to a signed-in user; signing in or out, here or in another tab, begins with nothing open. */
export function followSession() {
  reaction(
    () => session.userId,
    () => navigator.reset(session.isSignedIn ? 'home' : 'guest'),
    { fireImmediately: true },
  );
}

/** What the window shows: the shell for a signed-in user, else the login page; above it whatever is open. */
export const RootView = observer(function RootView({ pages, loginPage, searchPage, legalPages }: RootViewProps) {
  useEffect(() => void runFirstFrame(legalPages), [legalPages]);

  return (
    <>
      {navigator.section === 'guest' ? (
        <>
          <div inert={navigator.openPages.length > 0} style={{ display: 'contents' }}>
            {loginPage}
          </div>
          <PageStack pages={navigator.stacks.guest} shown />
        </>
      ) : (
        <MainShell pages={pages} searchPage={searchPage} />
      )}
      <Overlays />
      <ToastView />
      <div className={titleBar.bar} />
    </>
  );
});
