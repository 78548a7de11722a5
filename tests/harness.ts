import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import type { Application } from '../scripts/trial/application';
import { DESKTOP, PHONE, Windows } from '../scripts/trial/windows';

export { DESKTOP, PHONE, storePreferences } from '../scripts/trial/windows';

const TABLET = { width: 1000, height: 700 };
export const inFirefox = process.env.BROWSER === 'Firefox';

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
let windows: Windows;

beforeAll(async () => {
  windows = await Windows.start(inFirefox ? 'Firefox' : 'Chromium');
  application = windows.application;
});
afterAll(() => windows.stop());

export const openWindow: Windows['open'] = (...how) => windows.open(...how);
export const openSignedIn: Windows['openSignedIn'] = (...how) => windows.openSignedIn(...how);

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
