/**
 * Returns the first characters of a text. `slice` may cut an emoji in half, and strict JSON parsers
 * reject the result.
 */
export const firstCharacters = (text: string, maxLength: number) =>
  [...text.slice(0, 2 * maxLength)].slice(0, maxLength).join('');

/** Shortens a text of more than `maxLength` characters, to that length or to `end`. */
export const truncate = (text: string, maxLength = 30, end = maxLength) =>
  firstCharacters(text, maxLength) === text ? text : `${firstCharacters(text, end)}...`;
