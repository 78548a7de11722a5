import { useEffect } from 'react';

/** Tries again by itself when the network comes back. */
export function useRetryOnline(retry: () => void) {
  useEffect(() => {
    window.addEventListener('online', retry);
    return () => window.removeEventListener('online', retry);
  }, [retry]);
}
