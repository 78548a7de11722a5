import { log } from '../log';

/** Detected by index.html. */
const LACKS_CHINESE_FONT = document.documentElement.dataset.fonts === 'own';
/** Limits how long the start waits for fonts. */
const FONT_TIMEOUT_MS = 1000;

/**
 * Loads our own Chinese fonts if the device has none. Waits for the characters of the first
 * screens: without them there is nothing to read, and the layout would shift when they arrive.
 */
export async function loadCriticalFonts() {
  if (!LACKS_CHINESE_FONT) return;
  const fonts = ['1em "Lumivar Sans Start"', 'bold 1em "Lumivar Sans Start"'].map((font) =>
    document.fonts.load(font),
  );
  await Promise.race([
    Promise.allSettled(fonts),
    new Promise((resolve) => setTimeout(resolve, FONT_TIMEOUT_MS)),
  ]);
}

/**
 * Loads the title font for later pages, then the lists of further characters for user-written text.
 * Nothing waits for them; what a device misses while offline is loaded at the next start.
 */
export async function loadRemainingFonts() {
  const texts = LACKS_CHINESE_FONT && import('@fontsource-variable/noto-sans-sc');
  const titles = document.fonts
    .load('1em Alimama', '命')
    .then(() => import('@fontsource-variable/noto-serif-sc'));
  await Promise.all([texts, titles]).catch((error) => log.warn('字体没有加载', error));
}
