/** The beginning of a long text, where a line or a sentence only names it. */
export const shortened = (text: string, longest = 30) =>
  text.length > longest ? `${text.slice(0, longest)}...` : text;
