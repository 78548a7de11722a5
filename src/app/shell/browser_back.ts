import { reaction } from 'mobx';
import { ToastService } from '../ui/toast';
import { navigator } from './navigator';

const EXIT_WAIT_MS = 2000;

/**
 * Makes the browser's back button the system's back. The browser's history holds one entry for each step that back can
 * take here; after every change, ours or the browser's, the two are brought to the same length.
 */
export function followBrowserBack() {
  let length = 0;
  let expected = 0; // moves that we asked for ourselves
  let lastWarning = Number.NEGATIVE_INFINITY;

  const match = () => {
    const wanted = stepsBack();
    if (wanted < length && expected === 0) {
      expected++;
      history.go(wanted - length);
      length = wanted;
    }
    while (length < wanted) history.pushState({ step: ++length }, '');
  };

  const onBack = async () => {
    if (await navigator.back()) return;
    if (navigator.section !== 'home' && navigator.section !== 'guest') return navigator.selectSection('home');
    if (navigator.section === 'guest' || Date.now() - lastWarning <= EXIT_WAIT_MS) return history.back();
    lastWarning = Date.now();
    ToastService.info('再次返回退出App');
  };

  history.replaceState({ step: 0 }, '');
  match();
  reaction(stepsBack, () => setTimeout(match));
  window.addEventListener('popstate', async (event) => {
    const step = Number(event.state?.step ?? 0);
    if (expected > 0) {
      expected--;
    } else {
      const wentBack = step < length;
      length = step;
      if (wentBack) await onBack();
    }
    setTimeout(match);
  });
}

/** Each open layer, a section other than the first, and the warning before the application is left. */
function stepsBack(): number {
  const { openPages, openOverlays, section } = navigator;
  const away = section === 'home' || section === 'guest' ? 0 : 1;
  return openPages.length + openOverlays.length + away + (section === 'guest' ? 0 : 1);
}
