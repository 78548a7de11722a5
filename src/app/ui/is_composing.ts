import type { KeyboardEvent } from 'react';

/** Whether a key only chooses among composed characters. Safari ends the composition before it tells of the key. */
export const isComposing = ({ nativeEvent, keyCode }: KeyboardEvent) => nativeEvent.isComposing || keyCode === 229;
