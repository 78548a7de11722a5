import { useEffect, useState } from 'react';
import { assetUrl } from '../app/asset_url';
import { config } from '../app/config';
import { localMedia } from '../app/stores/local_media';

/**
 * Returns the URL of an image or recording: null if it is unavailable, undefined while it is unknown. Each attempt looks it up
 * again. Does nothing without an address.
 */
export function useMediaUrl(address?: string, attempts = 0): string | null | undefined {
  const [found, setFound] = useState<{ address: string; url: string | null }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt repeats the lookup
  useEffect(() => {
    if (address === undefined) return;
    let shown = true;
    const show = (url?: string) => shown && setFound({ address, url: url ?? null });
    mediaUrl(address).then(show, () => show());
    return () => {
      shown = false;
    };
  }, [address, attempts]);
  return found && found.address === address ? found.url : undefined;
}

export async function mediaUrl(address: string): Promise<string | undefined> {
  if (localMedia.isLocal(address)) return localMedia.objectUrlOf(address);
  if (/^https?:\/\//.test(address) || address.startsWith(`${config.assetBase}/`)) return assetUrl(address);
  // Older documents contain the image data itself.
  return /^[A-Za-z0-9+/=\s]+$/.test(address) ? `data:image/*;base64,${address}` : undefined;
}

/** Returns the link if it is safe to open. */
export const safeLink = (link?: string | null) => (link && /^(https?|mailto):/i.test(link) ? link : undefined);
