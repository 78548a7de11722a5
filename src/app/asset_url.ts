import { config } from './config';

/** Matches paths on the device of the user who sent the file. */
const DEVICE_PATH =
  /^\/(Users|var|private)\/|\/(Library\/(Caches|Application Support)|Documents)\//;

/**
 * Returns the URL of an image or other file that a server names, or undefined if there is nothing
 * to load. A name without a path is looked up in `folder`.
 */
export function assetUrl(text?: string | null, folder = ''): string | undefined {
  const { assetBase, objectStoreBase } = config;
  if (!text || text === 'null') return undefined; // some servers send null as a string
  if (objectStoreBase && text.startsWith(objectStoreBase)) {
    return `${assetBase}/${text.slice(objectStoreBase.length).replace(/^\//, '')}`;
  }
  if (/^https?:\/\//.test(text) || text.startsWith(`${assetBase}/`)) return text;
  if (DEVICE_PATH.test(text)) return undefined;
  return assetBase + (text.startsWith('/') ? text : `/${folder}${text}`);
}
