import { findProgram, installOnDebian } from './programs.mjs';

/**
 * What a browser is called on the path, the best one first, which packages of Debian bring that one, and what else its
 * tests need. A shell without a window of its own takes half the processor time.
 */
const BROWSERS = {
  Chromium: [
    ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'],
    'chromium-headless-shell fonts-noto-cjk',
  ],
  Firefox: [['firefox-esr', 'firefox'], 'firefox-esr'],
  WebKit: [['WebKitWebDriver'], 'webkit2gtk-driver xvfb', 'Xvfb'],
};

/** The browser that tests use: CHROMIUM, FIREFOX or WEBKIT names it, else the first one on the path. */
export const findBrowser = (name) => process.env[name.toUpperCase()] ?? findProgram(BROWSERS[name][0]);

/** Installs the best browser of a name where we may. Gives back what to do where there is none. */
export function ensureBrowser(name) {
  const [[best], packages, companion] = BROWSERS[name];
  const isThere = (program) => program && (!companion || findProgram([companion]));
  if (!isThere(process.env[name.toUpperCase()] ?? findProgram([best])))
    installOnDebian(packages, `${name} for the browser tests`);
  if (isThere(findBrowser(name))) return undefined;
  return `NOT TESTED in ${name}: install it (Debian: apt-get install ${packages}), or name it in ${name.toUpperCase()}.`;
}
