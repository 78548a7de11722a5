import { log } from '../log';

/** Copies a value that index.html needs for the first paint, before the preferences are loaded. */
export function copyToLocalStorage(key: string, value?: string) {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch (error) {
    log.warn(`❌ [Start] ${key} could not be mirrored to localStorage`, error);
  }
}
