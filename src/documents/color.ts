/** Brings the ways in which documents write a colour to "#" and six digits; other texts pass as they are. */
export function normalizeColour(text?: string): string | undefined {
  const trimmed = text?.trim();
  if (!trimmed) return undefined;
  if (/^#(.{2})?.{6}$/.test(trimmed)) return `#${trimmed.slice(-6).toUpperCase()}`;
  const number = /^0x[0-9a-f]+$/i.test(trimmed) || /^-?\d+$/.test(trimmed) ? Number(trimmed) : Number.NaN;
  if (!Number.isFinite(number)) return trimmed;
  return `#${(BigInt(number) & 0xffffffn).toString(16).padStart(6, '0').toUpperCase()}`;
}

/** A stored colour as style sheets take it; nothing for a text that is no colour. */
export function parseHexColor(text?: string): string | undefined {
  const [, alpha = '', rgb] = /^#([0-9a-f]{2})?([0-9a-f]{6})$/i.exec(normalizeWithAlpha(text)) ?? [];
  return rgb && `#${rgb}${alpha}`;
}

const normalizeWithAlpha = (text = '') => (text.trim().startsWith('#') ? text.trim() : (normalizeColour(text) ?? ''));

/** Black text takes the colour of its surroundings, so that it can be read in the dark theme. */
export function textColour(text?: string): string | undefined {
  const colour = parseHexColor(text);
  return colour?.startsWith('#000000') ? undefined : colour;
}

/** A background with text that can be read on it, in either theme. */
export function backgroundStyle(text?: string, otherwise?: string) {
  const background = parseHexColor(text) ?? otherwise;
  return background ? { background, color: readableTextColor(background) } : {};
}

/** The colour of a text that stands on a background: white on dark ones. */
function readableTextColor(background: string): string {
  const [red, green, blue] = [1, 3, 5].map((at) => toLinear(Number.parseInt(background.slice(at, at + 2), 16) / 255));
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return (luminance + 0.05) ** 2 > 0.15 ? '#1d1d1d' : '#ffffff';
}

const toLinear = (part: number) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4);
