/**
 * Whether the device has a physical keyboard, as far as a browser can tell: mostly where there is a
 * mouse.
 */
export const hasKeyboard = globalThis.matchMedia?.('(hover: hover)').matches ?? false;
