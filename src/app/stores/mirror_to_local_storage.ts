import { log } from '../log';

/** Tells index.html what it needs to know before anything is drawn; the preferences come too late for it. */
export function mirrorToLocalStorage(key: string, value?: string) {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch (error) {
    log.warn(`❌ [Start] ${key} is not kept for the next start`, error);
  }
}
