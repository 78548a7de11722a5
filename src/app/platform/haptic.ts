const VIBRATION_MS = { light: 8, medium: 16 };

/** Vibrates briefly, where the device can. */
export function haptic(strength: keyof typeof VIBRATION_MS) {
  if (globalThis.navigator?.userActivation?.hasBeenActive) {
    globalThis.navigator.vibrate?.(VIBRATION_MS[strength]);
  }
}
