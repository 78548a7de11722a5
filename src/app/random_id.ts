/** Returns a random ID. Browsers have `randomUUID` only in secure contexts, which a home server seldom offers. */
export const randomId = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');
