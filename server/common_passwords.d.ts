/**
 * Types the package's default export: an object whose `test` returns a boolean.
 */
declare module 'fxa-common-password-list' {
  const list: { test(password: string): boolean };
  export default list;
}
