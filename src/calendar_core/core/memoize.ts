const CACHE_SIZE = 4096;

/** Caches the latest results of an expensive pure function of an integer, 4096 at most. */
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
