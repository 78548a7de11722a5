/** So many characters from the beginning. `slice` may cut an emoji in half, for which strict readers of JSON refuse the whole. */
export const firstCharacters = (text: string, maxLength: number) =>
  [...text.slice(0, 2 * maxLength)].slice(0, maxLength).join('');

/** The beginning of a text that has more than so many characters, by itself or cut at another length. */
export const truncate = (text: string, maxLength = 30, end = maxLength) =>
  firstCharacters(text, maxLength) === text ? text : `${firstCharacters(text, end)}...`;
