import { isOffline, RETRY_DELAYS_MS } from './retry';

/** How often pictures were asked for again, and at which address. */
const attempts = new WeakMap<HTMLImageElement, { address: string; times: number }>();

/**
 * Asks again for pictures that a change of the network has ended, before their places show that they are missing. One with
 * `data-optional` may well be missing, and its place says so at once.
 */
export function retryFailedImages() {
  window.addEventListener('error', retryImage, true);
}

function retryImage(event: Event) {
  const { target: image } = event;
  if (!(image instanceof HTMLImageElement) || !/^http/.test(image.src) || image.dataset.optional) return;
  const address = image.src;
  const known = attempts.get(image);
  const times = known?.address === address ? known.times : 0;
  if (times === RETRY_DELAYS_MS.length || isOffline()) return;
  event.stopPropagation();
  attempts.set(image, { address, times: times + 1 });
  setTimeout(() => {
    if (image.src === address) image.src = address; // loads it anew
  }, RETRY_DELAYS_MS[times]);
}
