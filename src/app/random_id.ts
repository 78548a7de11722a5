/** Not `randomUUID`: browsers have it only where the address is secure, and a server at home seldom has one. */
export const randomId = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');
