/** Converts the color notations found in documents to "#" and six digits. Other strings are only trimmed. */
export function normalizeColour(text?: string): string | undefined {
  const trimmed = text?.trim();
  if (!trimmed) return undefined;
  if (/^#(.{2})?.{6}$/.test(trimmed)) return `#${trimmed.slice(-6).toUpperCase()}`;
  const number = /^0x[0-9a-f]+$/i.test(trimmed) || /^-?\d+$/.test(trimmed) ? Number(trimmed) : Number.NaN;
  if (!Number.isFinite(number)) return trimmed;
  return `#${(BigInt(number) & 0xffffffn).toString(16).padStart(6, '0').toUpperCase()}`;
}

/** Converts a stored color to a CSS color. Returns undefined if it is invalid. */
export function parseHexColor(text?: string): string | undefined {
  const [, alpha = '', rgb] = /^#([0-9a-f]{2})?([0-9a-f]{6})$/i.exec(normalizeWithAlpha(text)) ?? [];
  return rgb && `#${rgb}${alpha}`;
}

const normalizeWithAlpha = (text = '') => (text.trim().startsWith('#') ? text.trim() : (normalizeColour(text) ?? ''));

/** Returns undefined for black, so that the text inherits a readable color in the dark theme. */
export function textColour(text?: string): string | undefined {
  const color = parseHexColor(text);
  return color?.startsWith('#000000') ? undefined : color;
}

/** Returns a background with colors for text and links that are readable on it in either theme. */
export function backgroundStyle(text?: string, fallback?: string) {
  const background = parseHexColor(text) ?? fallback;
  if (!background) return {};
  const [color, link] = isLight(background) ? ['#1d1d1d', '#2b57e0'] : ['#ffffff', '#93a9ff'];
  return { background, color, '--link': link };
}

function isLight(background: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((at) => toLinear(Number.parseInt(background.slice(at, at + 2), 16) / 255));
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return (luminance + 0.05) ** 2 > 0.15;
}

const toLinear = (channel: number) => (channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);
