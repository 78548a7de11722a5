import { useEffect, useEffectEvent } from 'react';

/** Dispatched on the window when the user opens a section. */
export const SECTION_OPENED = 'sectionopened';

export const useRetryOnline = (retry: () => void) => useRetryOn(ONLINE_EVENTS, retry);

/** Retries when the network or the user is back, since some networks return without an event. */
export const useRetryOnReturn = (retry: () => void) => useRetryOn(RETURN_EVENTS, retry);

const ONLINE_EVENTS = ['online'];
const RETURN_EVENTS = [...ONLINE_EVENTS, 'visibilitychange', SECTION_OPENED];

function useRetryOn(events: readonly string[], retry: () => void) {
  const onRetry = useEffectEvent(retry);
  useEffect(() => {
    const onEvent = () => {
      if (!document.hidden) onRetry();
    };
    for (const type of events) window.addEventListener(type, onEvent);
    return () => {
      for (const type of events) window.removeEventListener(type, onEvent);
    };
  }, [events]);
}
