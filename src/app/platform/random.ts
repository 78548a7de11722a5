/** A number from 1 to the largest one, from the device's secure source of chance. */
export const randomUpTo = (max: number) => 1 + (crypto.getRandomValues(new Uint32Array(1))[0] % max);
