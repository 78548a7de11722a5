/** Formats a view count in a few characters: 1.5k, 1.2w, 12w+. */
export function formatCount(count: number): string {
  if (count < 1000) return String(count);
  if (count < 10_000) return `${tenth(count / 1000)}k`;
  return count < 100_000 ? `${tenth(count / 10_000)}w` : `${Math.floor(count / 10_000)}w+`;
}

const tenth = (value: number) => value.toFixed(1);
