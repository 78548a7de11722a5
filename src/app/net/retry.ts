import { abortable } from './abort';

/** A phone that changes networks is online again after a moment, or after some seconds. */
export const RETRY_DELAYS_MS = [1000, 3000];

/** When the network was lost, in milliseconds since 1970; `Infinity` while online. */
let offlineSince = Infinity;

export function trackOnlineStatus() {
  if (!navigator.onLine) offlineSince = 0; // unknown, so assume long ago
  window.addEventListener('online', () => {
    offlineSince = Infinity;
  });
  window.addEventListener('offline', () => {
    offlineSince = Date.now();
  });
}

/** Whether the device has been offline for longer than a phone takes to change networks. */
export const isOffline = () => Date.now() - offlineSince > 5000;

/**
 * Runs a task, and retries it when the connection is lost: a phone that changes networks loses
 * pending requests. Only for tasks that may run twice. Doesn't retry once the signal has aborted,
 * or on a device that is offline.
 */
export async function withRetry<T>(
  task: () => Promise<T>,
  isRetryable: (error: unknown) => boolean = isConnectionLost,
  signal?: AbortSignal,
): Promise<T> {
  for (const delay of RETRY_DELAYS_MS) {
    try {
      return await task();
    } catch (error) {
      if (isOffline() || !isRetryable(error)) throw error;
    }
    await abortable(new Promise((resolve) => setTimeout(resolve, delay)), signal);
  }
  return task();
}

/** Browsers throw a `TypeError` when the connection is lost. */
export const isConnectionLost = (error: unknown) =>
  error instanceof TypeError || (error instanceof Error && error.cause instanceof TypeError);
