import { useEffect, useState } from 'react';
import { assetUrl } from '../app/asset_url';
import { config } from '../app/config';
import { localMedia } from '../app/stores/local_media';

/**
 * Resolves the stored URL of an image or recording to one that the browser can load: null if the
 * file is unavailable, undefined while that is unknown. Each attempt resolves it again. Does
 * nothing without a stored URL.
 */
export function useMediaUrl(storedUrl?: string, attempts = 0): string | null | undefined {
  const [found, setFound] = useState<{ storedUrl: string; url: string | null }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt repeats the lookup
  useEffect(() => {
    if (storedUrl === undefined) return;
    let shown = true;
    const show = (url?: string) => {
      if (shown) setFound({ storedUrl, url: url ?? null });
    };
    resolveMediaUrl(storedUrl).then(show, () => show());
    return () => {
      shown = false;
    };
  }, [storedUrl, attempts]);
  return found && found.storedUrl === storedUrl ? found.url : undefined;
}

/**
 * Resolves a URL as it is stored in a document to one that the browser can load, or undefined if
 * there is none.
 */
export async function resolveMediaUrl(storedUrl: string): Promise<string | undefined> {
  return localMedia.isLocal(storedUrl)
    ? localMedia.objectUrlOf(storedUrl)
    : publicMediaUrl(storedUrl);
}

/**
 * Returns the URL by which every reader can load a file, or undefined, as for a path on the device
 * of its author.
 */
export function publicMediaUrl(storedUrl: string): string | undefined {
  if (/^https?:\/\//.test(storedUrl) || storedUrl.startsWith(`${config.assetBase}/`)) {
    return assetUrl(storedUrl);
  }
  // Older documents contain the image data itself.
  return /^[A-Za-z0-9+/=\s]+$/.test(storedUrl) ? `data:image/*;base64,${storedUrl}` : undefined;
}

/** Returns the link if it is safe to open. */
export const safeLink = (link?: string | null) =>
  link && /^(https?|mailto):/i.test(link) ? link : undefined;
