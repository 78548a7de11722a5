const LACKS_CHINESE = !writesChinese();

/** Texts come in fonts of our own where the device has none for Chinese, from the first screen on. */
export function dressTexts() {
  if (LACKS_CHINESE) document.documentElement.dataset.fonts = 'own';
}

/**
 * Fetches the titles' font for the pages to come, then the lists of further characters for what users write. Nothing
 * waits for them.
 */
export async function loadFonts() {
  if (LACKS_CHINESE) void import('@fontsource-variable/noto-sans-sc');
  await document.fonts.load('1em Alimama', '命');
  void import('@fontsource-variable/noto-serif-sc');
}

/** A device without a Chinese font draws one and the same box for a flat character and a high one. */
function writesChinese() {
  const pen = document.createElement('canvas').getContext('2d')!;
  pen.font = '16px sans-serif';
  const [flat, high] = ['一', '国'].map((character) => pen.measureText(character).actualBoundingBoxAscent);
  return flat !== high;
}
