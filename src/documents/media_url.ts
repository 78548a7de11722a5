import { useEffect, useState } from 'react';
import { assetUrl } from '../app/asset_url';
import { config } from '../app/config';
import { localMedia } from '../app/stores/local_media';

/**
 * Where the page can load a picture or recording from; null when it can't, undefined while that isn't known. Asks anew
 * for each try, and not at all without an address.
 */
export function useMediaUrl(address?: string, attempts = 0): string | null | undefined {
  const [found, setFound] = useState<{ address: string; url: string | null }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another try is another question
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
  // Older documents hold the picture itself.
  return /^[A-Za-z0-9+/=\s]+$/.test(address) ? `data:image/*;base64,${address}` : undefined;
}

/** A link that may be followed. */
export const safeLink = (link?: string | null) => (link && /^(https?|mailto):/i.test(link) ? link : undefined);
