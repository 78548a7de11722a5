/** Whether there is a keyboard beside the screen, as far as a browser tells: where there is a mouse, mostly. */
export const hasKeyboard = globalThis.matchMedia?.('(hover: hover)').matches ?? false;
