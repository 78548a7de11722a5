/** Converts color notations in documents to "#" and six digits. Other strings are only trimmed. */
export function normalizeColour(text?: string): string | undefined {
  const trimmed = text?.trim();
  if (!trimmed) return undefined;
  if (/^#(.{2})?.{6}$/.test(trimmed)) return `#${trimmed.slice(-6).toUpperCase()}`;
  const isInteger = /^0x[0-9a-f]+$/i.test(trimmed) || /^-?\d+$/.test(trimmed);
  const number = Number(trimmed);
  if (!isInteger || !Number.isFinite(number)) return trimmed;
  const rgb = BigInt(number) & 0xffffffn; // without the alpha in front
  return `#${rgb.toString(16).padStart(6, '0').toUpperCase()}`;
}

/** Converts a stored color to a CSS color. Returns undefined if it is invalid. */
export function parseHexColor(text?: string): string | undefined {
  const trimmed = text?.trim() ?? '';
  // Which would drop the alpha.
  const color = trimmed.startsWith('#') ? trimmed : normalizeColour(trimmed);
  const [, alpha = '', rgb] = /^#([0-9a-f]{2})?([0-9a-f]{6})$/i.exec(color ?? '') ?? [];
  return rgb && `#${rgb}${alpha}`;
}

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
  const red = linearChannel(background.slice(1, 3));
  const green = linearChannel(background.slice(3, 5));
  const blue = linearChannel(background.slice(5, 7));
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return (luminance + 0.05) ** 2 > 0.15;
}

/** Converts two hexadecimal digits to the light that they stand for, from 0 to 1. */
function linearChannel(digits: string): number {
  const channel = Number.parseInt(digits, 16) / 255;
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
}
