import { type Browser, chromium, firefox, type Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { findBrowser } from '../scripts/browsers.mjs';
import { type Application, startApplication } from './application';

export const PHONE = { width: 390, height: 844 };
const TABLET = { width: 1000, height: 700 };
export const DESKTOP = { width: 1440, height: 900 };
const inFirefox = process.env.BROWSER === 'Firefox';

const ALL_FORMS = [
  ['phone', PHONE],
  ['desktop', DESKTOP],
  ['tablet', TABLET],
] as const;
/** A second browser need not try them all. */
export const FORMS = inFirefox ? ALL_FORMS.slice(0, 2) : ALL_FORMS;

/** For tests whose steps only Chromium's own protocol can take. */
export const testInChromium = test.skipIf(inFirefox);

/** The server and the browser of a test file: they start before its first test and stop after its last. */
export let application: Application;
let browser: Browser;

beforeAll(async () => {
  [application, browser] = await Promise.all([startApplication(), openBrowser()]);
});
afterAll(async () => {
  await browser.close();
  await application.stop();
});

function openBrowser(): Promise<Browser> {
  if (inFirefox) {
    const firefoxUserPrefs = { 'dom.w3c_touch_events.enabled': 1 };
    return firefox.launch({ channel: 'moz-firefox', executablePath: findBrowser('Firefox'), firefoxUserPrefs });
  }
  const quiet = ['--disable-gpu', '--disable-quic', '--disable-background-networking', '--disable-component-update'];
  return chromium.launch({ executablePath: findBrowser('Chromium'), args: quiet });
}

/**
 * A new window: nothing stored, nobody signed in, the privacy terms not agreed to. A phone's window is
 * touched, and pages move in it; in others motion is unwanted, so that both are tried.
 */
export async function openWindow(size = DESKTOP, path = '/'): Promise<Page> {
  const context = await browser.newContext({
    viewport: size,
    hasTouch: size === PHONE,
    locale: 'zh-CN',
    reducedMotion: size === PHONE ? 'no-preference' : 'reduce',
  });
  context.setDefaultTimeout(90_000); // a busy machine is slow, not wrong
  await context.addInitScript(fadeMessagesSlowly);
  if (inFirefox) await context.addInitScript(typeAsPeopleDo);
  const page = await context.newPage();
  await page.goto(application.url + path);
  return page;
}

/** Short messages are gone before a busy machine has looked for them. */
function fadeMessagesSlowly() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('[role="status"] [data-leaving] { animation-duration: 5s }');
  document.adoptedStyleSheets.push(sheet);
}

/** The driver would set a field's value behind the back of React, which then takes it for unchanged. */
function typeAsPeopleDo() {
  const type = (text: string) => void document.execCommand('insertText', false, text);
  Object.defineProperty(window, '__pw_bidiInsertText', { get: () => type, set: () => {} });
}

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/**
 * Goes back and waits until the page has slid out: so long its names stand there beside those of the page below. A page
 * that asks first is left with the answer, or stays with its question open.
 */
export async function goBack(page: Page, answer?: string) {
  const back = button(page, '返回').last();
  const leaving = await back.evaluateHandle((element) => element.closest('section, [role="dialog"]'));
  await back.click();
  if (answer) await button(page, answer).click();
  await page.waitForFunction(
    ([left, answered]) => {
      const question = [...document.querySelectorAll('[role="dialog"]')].at(-1);
      return !left?.isConnected || (!answered && question && question !== left);
    },
    [leaving, Boolean(answer)] as const,
  );
}

let users = 0;

/**
 * A window in which a new user is signed in already, on a device that keeps more if need be; signing in by hand has
 * tests of its own. All of it is stored beside a picture, so that the application starts only once.
 */
export async function openSignedIn(
  size = DESKTOP,
  phone = String(13900000000 + ++users),
  kept: Preferences = {},
): Promise<Page> {
  const page = await openWindow(size, '/icons/app-192.png');
  const login = (code?: string) =>
    page.evaluate(
      async (body) => {
        const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
        return (await (await fetch('/api/user/login', request)).json()).data;
      },
      { login_type: 'sms-code', phone, code },
    );
  await login();
  const { access_token, refresh_token, user_profile } = await login(application.smsCode(phone));
  await storePreferences(page, {
    privacy_agreement_agreed: true,
    user_id: String(user_profile.user_id ?? user_profile.id),
    phone,
    user_profile: JSON.stringify(user_profile),
    access_token,
    refresh_token,
    ...kept,
  });
  await page.goto(application.url);
  return page;
}

type Preferences = Record<string, string | boolean | number | string[]>;

/** Writes what the application keeps on the device, as if it had been stored earlier. It is read at the next load. */
export function storePreferences(page: Page, values: Preferences) {
  return page.evaluate(
    (entries) =>
      new Promise<void>((resolve, reject) => {
        const request = indexedDB.open('lumivar', 1);
        request.onerror = () => reject(request.error);
        request.onupgradeneeded = () => request.result.createObjectStore('preferences');
        request.onsuccess = () => {
          const transaction = request.result.transaction('preferences', 'readwrite');
          for (const [key, value] of entries) transaction.objectStore('preferences').put(value, key);
          transaction.oncomplete = () => {
            request.result.close();
            resolve();
          };
        };
      }),
    Object.entries(values),
  );
}
