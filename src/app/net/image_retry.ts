import { isOffline, RETRY_DELAYS_MS } from './retry';

/** Number of retries for each image, and the URL that they were for. */
const attempts = new WeakMap<HTMLImageElement, { url: string; count: number }>();

/**
 * Retries images that failed to load during a network change, before the placeholder for a missing
 * image is shown. Images with `data-optional` may well be missing and show their placeholder at
 * once.
 */
export function installImageRetry() {
  window.addEventListener('error', retryImage, true);
}

function retryImage(event: Event) {
  const { target: image } = event;
  if (!(image instanceof HTMLImageElement) || !/^http/.test(image.src) || image.dataset.optional) {
    return;
  }
  const url = image.src;
  const previous = attempts.get(image);
  const count = previous?.url === url ? previous.count : 0;
  if (count === RETRY_DELAYS_MS.length || isOffline()) return;
  event.stopPropagation();
  attempts.set(image, { url, count: count + 1 });
  image.style.visibility = 'hidden'; // otherwise the browser shows its icon for a broken image
  setTimeout(() => {
    image.style.visibility = '';
    if (image.src === url) image.src = url; // reloads it
  }, RETRY_DELAYS_MS[count]);
}
