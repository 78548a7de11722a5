const CACHE_SIZE = 4096;

/** Keeps the latest results of a costly pure function of a whole number, 4096 at most. */
export function memoize<Result>(compute: (key: number) => Result) {
  const keys: number[] = [];
  const results: Result[] = [];
  return (key: number) => {
    const slot = key & (CACHE_SIZE - 1);
    if (keys[slot] !== key) {
      results[slot] = compute(key);
      keys[slot] = key;
    }
    return results[slot];
  };
}
