/** Returns a cryptographically secure random integer from 1 to `max`. */
export const randomFromOneTo = (max: number) => 1 + (crypto.getRandomValues(new Uint32Array(1))[0] % max);
