import type { KeyboardEvent } from 'react';

/**
 * Whether a key press belongs to an IME composition. Safari ends the composition before it fires
 * the event.
 */
export const isComposing = ({ nativeEvent, keyCode }: KeyboardEvent) =>
  nativeEvent.isComposing || keyCode === 229;
