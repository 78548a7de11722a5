import { useEffect, useState } from 'react';
import type { Lifetime } from './lifetime';

export interface ScreenState {
  /** Runs once when the screen is shown. */
  start?(): unknown;
  /** Ends when the screen goes. */
  life?: Lifetime;
}

/** Gives a screen its state: created once, started when shown, released when the screen goes. */
export function useScreen<S extends ScreenState>(create: () => S): S {
  const [state] = useState(create);
  useEffect(() => {
    void state.start?.();
    return () => state.life?.end();
  }, [state]);
  return state;
}
