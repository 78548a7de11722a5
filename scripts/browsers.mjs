import { findProgram, installOnDebian } from './programs.mjs';

/** What each browser is called on the path, and which packages of Debian bring it. */
const BROWSERS = {
  Chromium: [['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'], 'chromium'],
  Firefox: [['firefox-esr', 'firefox'], 'firefox-esr'],
  WebKit: [['WebKitWebDriver'], 'webkit2gtk-driver xvfb xauth'],
};

/** The browser that tests use: CHROMIUM, FIREFOX or WEBKIT names it, else the first one on the path. */
export const findBrowser = (name) => process.env[name.toUpperCase()] ?? findProgram(BROWSERS[name][0]);

/** Installs a browser where we may, else says what to do; false where it is still missing. */
export function provideBrowser(name) {
  const [, packages] = BROWSERS[name];
  if (!findBrowser(name)) installOnDebian(packages, `${name} for the browser tests`);
  if (findBrowser(name)) return true;
  const way = `install it (Debian: apt-get install ${packages}), or name it in ${name.toUpperCase()}`;
  console.error(`NOT TESTED in ${name}, which is missing: ${way}.`);
  return false;
}
