/** In degrees, north and east positive. */
export interface Position {
  latitude: number;
  longitude: number;
}

export type PositionErrorReason = 'insecure' | 'denied' | 'blocked' | 'unavailable' | 'timeout';

export class PositionError extends Error {
  constructor(readonly reason: PositionErrorReason) {
    super(reason);
  }
}

const ERROR_REASONS: Record<number, PositionErrorReason> = {
  1: 'denied',
  2: 'unavailable',
  3: 'timeout',
};

/**
 * Returns the device's position. The browser asks for permission, so call it only after a tap that
 * requests a location.
 */
export async function currentPosition(timeoutMs: number): Promise<Position> {
  // Browsers would report it as denied.
  if (globalThis.isSecureContext === false) throw new PositionError('insecure');
  if (await isPermissionDenied()) throw new PositionError('blocked');
  return locate({ enableHighAccuracy: true, timeout: timeoutMs, maximumAge: 0 });
}

/** Returns the last known position, if the browser still has it. */
export const lastKnownPosition = (): Promise<Position | undefined> =>
  locate({ timeout: 0, maximumAge: Number.POSITIVE_INFINITY }).catch(() => undefined);

/** Whether the browser denies access without asking the user again. */
async function isPermissionDenied(): Promise<boolean> {
  const permission = await navigator.permissions
    ?.query({ name: 'geolocation' })
    .catch(() => undefined);
  return permission?.state === 'denied';
}

function locate(options: PositionOptions): Promise<Position> {
  return new Promise((resolve, reject) => {
    if (!navigator.geolocation) return reject(new PositionError('unavailable'));
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      ({ code }) => reject(new PositionError(ERROR_REASONS[code] ?? 'unavailable')),
      options,
    );
  });
}
