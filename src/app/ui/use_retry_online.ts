import { useEffect, useEffectEvent } from 'react';

/** Sent to the window when the user opens a section. */
export const SECTION_OPENED = 'sectionopened';

/** Tries again by itself when the network comes back. */
export const useRetryOnline = (retry: () => void) => useRetryOn(ONLINE, retry);

/** Tries again when the network or the user comes back: some networks return without a word. */
export const useRetryOnReturn = (retry: () => void) => useRetryOn(RETURN, retry);

const ONLINE = ['online'];
const RETURN = [...ONLINE, 'visibilitychange', SECTION_OPENED];

function useRetryOn(events: readonly string[], retry: () => void) {
  const tryAgain = useEffectEvent(retry);
  useEffect(() => {
    const follow = () => document.hidden || tryAgain();
    for (const type of events) window.addEventListener(type, follow);
    return () => {
      for (const type of events) window.removeEventListener(type, follow);
    };
  }, [events]);
}
