/** Does the same as `URL.parse`, which browsers have only since 2024. */
export function parseUrl(address: string): URL | undefined {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
}
