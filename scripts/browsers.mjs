import { findProgram, installOnDebian } from './programs.mjs';

/** What a browser is called on the path, which packages of Debian bring it, and what else its tests need. */
const BROWSERS = {
  Chromium: [['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'], 'chromium fonts-noto-cjk'],
  Firefox: [['firefox-esr', 'firefox'], 'firefox-esr'],
  WebKit: [['WebKitWebDriver'], 'webkit2gtk-driver xvfb', 'Xvfb'],
};

/** The browser that tests use: CHROMIUM, FIREFOX or WEBKIT names it, else the first one on the path. */
export const findBrowser = (name) => process.env[name.toUpperCase()] ?? findProgram(BROWSERS[name][0]);

/** Installs a browser where we may. Gives back what to do where it is still missing. */
export function provideBrowser(name) {
  const [, packages, companion] = BROWSERS[name];
  const isThere = () => findBrowser(name) && (!companion || findProgram([companion]));
  if (!isThere()) installOnDebian(packages, `${name} for the browser tests`);
  if (isThere()) return undefined;
  return `NOT TESTED in ${name}: install it (Debian: apt-get install ${packages}), or name it in ${name.toUpperCase()}.`;
}
