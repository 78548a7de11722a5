const MS = { light: 8, medium: 16 };

/** A short tick under the finger, where the device can. */
export function haptic(strength: keyof typeof MS) {
  if (globalThis.navigator?.userActivation?.hasBeenActive) globalThis.navigator.vibrate?.(MS[strength]);
}
