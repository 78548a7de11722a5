import { useState } from 'react';
import { useRetryOnline } from './use_retry_online';

/** Whether a picture couldn't be loaded, and how its element tells so. When the network comes back, it may try again. */
export function useImageError(url?: string): [isBroken: boolean, tell: () => void] {
  const [broken, setBroken] = useState<string>();
  useRetryOnline(() => setBroken(undefined));
  return [url !== undefined && url === broken, () => setBroken(url)];
}
