import { log } from '../log';

const LACKS_CHINESE = !writesChinese();
/** In milliseconds: longer nobody waits for a font. */
const PATIENCE = 1000;

/**
 * Texts come in fonts of our own where the device has none for Chinese. The signs of the first screens are waited for:
 * without them there is nothing to read, and the texts would move when they come.
 */
export async function dressTexts() {
  if (!LACKS_CHINESE) return;
  document.documentElement.dataset.fonts = 'own';
  const fonts = ['1em "Lumivar Sans Start"', 'bold 1em "Lumivar Sans Start"'].map((font) => document.fonts.load(font));
  await Promise.race([Promise.allSettled(fonts), new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
}

/**
 * Fetches the titles' font for the pages to come, then the lists of further characters for what users write. Nothing
 * waits for them; what a device without a network lacks comes with the next start.
 */
export async function loadFonts() {
  const texts = LACKS_CHINESE && import('@fontsource-variable/noto-sans-sc');
  const titles = document.fonts.load('1em Alimama', '命').then(() => import('@fontsource-variable/noto-serif-sc'));
  await Promise.all([texts, titles]).catch((error) => log.warn('字体没有加载', error));
}

/** A device without a Chinese font draws one and the same box for a flat character and a high one. */
function writesChinese() {
  const pen = document.createElement('canvas').getContext('2d')!;
  pen.font = '16px sans-serif';
  const [flat, high] = ['一', '国'].map((character) => pen.measureText(character).actualBoundingBoxAscent);
  return flat !== high;
}
