/**
 * Fetches the titles' font for the pages to come and the lists of further fonts; nothing waits for them. Texts are in
 * the device's own font where it has a Chinese one.
 */
export function loadFonts() {
  void document.fonts.load('1em Alimama', '命');
  void import('@fontsource-variable/noto-serif-sc');
  if (writesChinese()) return;
  void import('./text_fonts.css');
  void import('@fontsource-variable/noto-sans-sc');
}

/** A device without a Chinese font draws one and the same box for a flat character and a high one. */
function writesChinese() {
  const pen = document.createElement('canvas').getContext('2d')!;
  pen.font = '16px sans-serif';
  const [flat, high] = ['一', '国'].map((character) => pen.measureText(character).actualBoundingBoxAscent);
  return flat !== high;
}
