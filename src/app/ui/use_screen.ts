import { useEffect, useState } from 'react';
import type { Lifetime } from '../lifetime';

export interface ScreenState {
  /** Called once when the screen is shown. */
  start?(): unknown;
  /** Ends when the screen closes. */
  life?: Lifetime;
}

/**
 * Provides a screen's state: created once, started when shown, and released when the screen closes.
 */
export function useScreen<S extends ScreenState>(create: () => S): S {
  const [state] = useState(create);
  useEffect(() => {
    void state.start?.();
    return () => state.life?.end();
  }, [state]);
  return state;
}
