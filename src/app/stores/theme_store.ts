import { reaction } from 'mobx';
import { log } from '../log';
import { observe } from '../observe';
import { preferences } from './preferences';

export type ThemeMode = 'system' | 'light' | 'dark';

const MODES: ThemeMode[] = ['system', 'light', 'dark'];
const KEY = 'theme_mode';

/** Which of the two themes is shown. The mode follows the stored setting, also when another tab changes it. */
class ThemeStore {
  systemDark = false;

  constructor() {
    observe(this);
  }

  get themeMode(): ThemeMode {
    const stored = preferences.getText(KEY) as ThemeMode;
    return MODES.includes(stored) ? stored : 'system';
  }

  get dark(): boolean {
    return this.themeMode === 'system' ? this.systemDark : this.themeMode === 'dark';
  }

  get nextMode(): ThemeMode {
    return MODES[(MODES.indexOf(this.themeMode) + 1) % MODES.length];
  }

  setThemeMode(mode: ThemeMode) {
    void preferences.hold(KEY, mode);
  }

  /** Follows the system's setting and dresses the document. */
  start() {
    const system = matchMedia('(prefers-color-scheme: dark)');
    const follow = () => this.setSystemDark(system.matches);
    follow();
    system.addEventListener('change', follow);
    reaction(
      () => this.dark,
      (dark) => {
        document.documentElement.dataset.theme = dark ? 'dark' : 'light';
        document.querySelector('meta[name="theme-color"]')?.setAttribute('content', dark ? '#121212' : '#f3f4f8');
      },
      { fireImmediately: true },
    );
    reaction(() => this.themeMode, keepForStart, { fireImmediately: true });
  }

  private setSystemDark(dark: boolean) {
    this.systemDark = dark;
  }
}

/** index.html reads it before anything is drawn, so that nobody who chose dark sees a white window first. */
function keepForStart(mode: ThemeMode) {
  try {
    if (mode === 'system') localStorage.removeItem(KEY);
    else localStorage.setItem(KEY, mode);
  } catch (error) {
    log.warn('❌ [Theme] not kept for the next start', error);
  }
}

export const themeStore = new ThemeStore();
