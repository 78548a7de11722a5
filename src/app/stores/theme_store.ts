/*
 * Derives one value, whether the page is dark, from the stored mode, the system's color scheme and
 * whether the page is being printed. `start` connects the store to the browser: events set the two
 * flags, and reactions carry the results to the document and to local storage. Until it is called,
 * nothing is applied.
 */
import { reaction } from 'mobx';
import { observe } from '../observe';
import { copyToLocalStorage } from './copy_to_local_storage';
import { preferences } from './preferences';

export type ThemeMode = 'system' | 'light' | 'dark';

/**
 * Also the order in which `nextMode` steps through them.
 */
const MODES: ThemeMode[] = ['system', 'light', 'dark'];
const KEY = 'theme_mode';

/** The current theme. Its mode follows the stored setting, even when another tab changes it. */
class ThemeStore {
  systemDark = false;
  isPrinting = false;

  constructor() {
    observe(this);
  }

  get themeMode(): ThemeMode {
    const stored = preferences.getString(KEY) as ThemeMode;
    // A missing or unknown stored value counts as "system".
    return MODES.includes(stored) ? stored : 'system';
  }

  /** Always false while the page is printed, since paper is white. */
  get dark(): boolean {
    if (this.isPrinting) return false;
    return this.themeMode === 'system' ? this.systemDark : this.themeMode === 'dark';
  }

  get nextMode(): ThemeMode {
    // The remainder closes the cycle: "dark" has index 2, and (2 + 1) % 3 leads back to "system".
    return MODES[(MODES.indexOf(this.themeMode) + 1) % MODES.length];
  }

  setThemeMode(mode: ThemeMode) {
    void preferences.trySet(KEY, mode);
  }

  /** Follows the system's color scheme and applies the theme to the document. */
  start() {
    const system = matchMedia('(prefers-color-scheme: dark)');
    const update = () => this.setSystemDark(system.matches);
    // Runs before the reactions are set up, so that the first theme they apply already fits the
    // system.
    update();
    system.addEventListener('change', update);
    window.addEventListener('beforeprint', () => this.setPrinting(true));
    window.addEventListener('afterprint', () => this.setPrinting(false));
    reaction(
      () => this.dark,
      (dark) => {
        document.documentElement.dataset.theme = dark ? 'dark' : 'light';
        document
          .querySelector('meta[name="theme-color"]')
          ?.setAttribute('content', dark ? '#121212' : '#f3f4f8');
      },
      { fireImmediately: true },
    );
    // "system" is copied as `undefined`, which leaves no entry in local storage.
    reaction(
      () => this.themeMode,
      (mode) => copyToLocalStorage(KEY, mode === 'system' ? undefined : mode),
      { fireImmediately: true },
    );
  }

  private setSystemDark(dark: boolean) {
    this.systemDark = dark;
  }

  private setPrinting(isPrinting: boolean) {
    this.isPrinting = isPrinting;
  }
}

export const themeStore = new ThemeStore();
