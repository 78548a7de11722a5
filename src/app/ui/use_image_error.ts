import { useState } from 'react';
import { useRetryOnline } from './use_retry_online';

/**
 * Returns whether an image couldn't be loaded, and its `onError` handler. Retries when the device
 * is online again.
 */
export function useImageError(url?: string): [isBroken: boolean, onError: () => void] {
  const [broken, setBroken] = useState<string>();
  useRetryOnline(() => setBroken(undefined));
  return [url !== undefined && url === broken, () => setBroken(url)];
}
