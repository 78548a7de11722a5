/** Does the same as `URL.parse`, which browsers have only since 2024. */
export function parseUrl(url: string): URL | undefined {
  try {
    return new URL(url);
  } catch {
    return undefined;
  }
}
