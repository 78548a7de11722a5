import { isOffline, RETRY_DELAYS_MS } from './retry';

/** Number of retries for each image, and the URL that they were for. */
const attempts = new WeakMap<HTMLImageElement, { address: string; times: number }>();

/**
 * Retries images that failed to load during a network change, before the placeholder for a missing image is shown.
 * Images with `data-optional` may well be missing and show their placeholder at once.
 */
export function installImageRetry() {
  window.addEventListener('error', retryImage, true);
}

function retryImage(event: Event) {
  const { target: image } = event;
  if (!(image instanceof HTMLImageElement) || !/^http/.test(image.src) || image.dataset.optional) return;
  const address = image.src;
  const previous = attempts.get(image);
  const times = previous?.address === address ? previous.times : 0;
  if (times === RETRY_DELAYS_MS.length || isOffline()) return;
  event.stopPropagation();
  attempts.set(image, { address, times: times + 1 });
  setTimeout(() => {
    if (image.src === address) image.src = address; // reloads it
  }, RETRY_DELAYS_MS[times]);
}
