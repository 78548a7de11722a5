import { useEffect, useEffectEvent } from 'react';

/** Tries again by itself when the network comes back. */
export function useRetryOnline(retry: () => void) {
  const tryAgain = useEffectEvent(retry);
  useEffect(() => {
    const follow = () => tryAgain();
    window.addEventListener('online', follow);
    return () => window.removeEventListener('online', follow);
  }, []);
}
