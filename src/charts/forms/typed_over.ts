/** Whether a text was typed over another one, as for somebody else, and not into it. */
export const isTypedOver = (before: string, text: string) =>
  before !== '' && text[0] !== before[0] && text.at(-1) !== before.at(-1);
