/** Returns a cryptographically secure random integer from 1 to `max`. */
export const randomFromOneTo = (max: number) =>
  1 + (crypto.getRandomValues(new Uint32Array(1))[0] % max);

/**
 * Returns a random ID. Browsers have `randomUUID` only in secure contexts, which a home server
 * seldom offers.
 */
export const randomId = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');
