import { findProgram, installOnDebian } from './programs.mjs';

/**
 * For each browser: its executables in order of preference, the Debian packages of the first one,
 * and another program that its tests need. The headless shell of Chromium takes half the CPU time.
 */
const BROWSERS = {
  Chromium: [
    [
      'chromium-headless-shell',
      'chromium',
      'chromium-browser',
      'google-chrome',
      'google-chrome-stable',
    ],
    'chromium-headless-shell fonts-noto-cjk',
  ],
  Firefox: [['firefox-esr', 'firefox'], 'firefox-esr'],
  WebKit: [['WebKitWebDriver'], 'webkit2gtk-driver xvfb', 'Xvfb'],
};

/**
 * Returns the executable of a browser: the value of CHROMIUM, FIREFOX or WEBKIT, else the first one
 * on the PATH.
 */
export const findBrowser = (name) =>
  process.env[name.toUpperCase()] ?? findProgram(BROWSERS[name][0]);

/**
 * Installs the preferred executable of a browser where possible. Returns instructions if the
 * browser is still missing.
 */
export function ensureBrowser(name) {
  const [[best], packages, companion] = BROWSERS[name];
  const isUsable = (program) => program && (!companion || findProgram([companion]));
  if (!isUsable(process.env[name.toUpperCase()] ?? findProgram([best]))) {
    installOnDebian(packages, `${name} for the browser tests`);
  }
  if (isUsable(findBrowser(name))) return undefined;
  return `NOT TESTED in ${name}: install it (Debian: apt-get install ${packages}), or name it in ${name.toUpperCase()}.`;
}
