import type { Locator, Page } from 'playwright-core';
import { expect, type TestContext, test } from 'vitest';
import { type Application, startApplication } from '../scripts/test_kit/application';
import { BROWSERS, DESKTOP, PHONE, readPreferences, TestBrowser } from '../scripts/test_kit/test_browser';

export { DESKTOP, PHONE, readPreferences, storePreferences } from '../scripts/test_kit/test_browser';

const TABLET = { width: 1000, height: 700 };
export const inFirefox = process.env.BROWSER === 'Firefox';

const PHONE_AND_DESKTOP = [
  ['phone', PHONE],
  ['desktop', DESKTOP],
] as const;
/** A second browser need not try them all. */
export const FORM_FACTORS = inFirefox ? PHONE_AND_DESKTOP : ([...PHONE_AND_DESKTOP, ['tablet', TABLET]] as const);

type Size = typeof PHONE;

/** For pages that are laid out otherwise in a wide window. */
export const testOnPhoneAndDesktop = (name: string, steps: (size: Size, form: 'phone' | 'desktop') => Promise<void>) =>
  test.each(PHONE_AND_DESKTOP)(`${name}, on a %s`, (form, size) => steps(size, form));

/** For tests whose steps only Chromium's own protocol can take. */
export const testInChromium = test.skipIf(inFirefox);

/** One browser serves all test files that a process runs, and ends with it. */
const browser = BROWSERS[inFirefox ? 'Firefox' : 'Chromium']();
/** The server of a test file. */
export let application: Application;
let testBrowser: TestBrowser;

export async function startFile() {
  application = await startApplication();
  testBrowser = new TestBrowser(application, await browser, true);
}

export async function endTest({ task }: TestContext) {
  if (task.result?.state === 'fail')
    await Promise.all(testBrowser.pages.map((page) => reportFailedPage(page, task.id)));
  await testBrowser.closeAll();
}

export const endFile = () => application.stop();

/** What a failed test has left in a window: one that fails now and then gives no second chance to look. */
async function reportFailedPage(page: Page, test: string) {
  const picture = `screenshots/${test}-${testBrowser.pages.indexOf(page)}.png`;
  const left = [
    page.locator('body').ariaSnapshot({ timeout: 20_000 }),
    page.consoleMessages().then((messages) => messages.map((message) => message.text())),
    page.pageErrors(),
    page.requests().then((all) => all.filter((one) => !one.existingResponse()).map((one) => one.url())),
    page.screenshot({ path: picture, timeout: 20_000 }).then(() => picture),
  ];
  const parts = await Promise.allSettled<unknown>(left);
  console.log(page.url(), ...parts.flatMap((part) => ['\n', part.status === 'fulfilled' ? part.value : part.reason]));
}

export const openWindow: TestBrowser['open'] = (...how) => testBrowser.open(...how);
export const openSignedIn: TestBrowser['openSignedIn'] = (...how) => testBrowser.openSignedIn(...how);

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/** Taps the last button of a name: that of the page in front, which may still be coming and then cover the first one found. */
export async function click(page: Page, name: string | RegExp) {
  const inFront = button(page, name).last();
  await inFront.click({ timeout: 15_000 }).catch(() => inFront.click());
}

/** What is typed goes to the field from then on. */
export const waitForFocus = (field: Locator) =>
  expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);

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

/** Waits until the device has a copy of what is written and not yet saved. */
export const waitUntilStored = (page: Page, text: string) =>
  expect.poll(async () => JSON.stringify(await readPreferences(page))).toContain(text);
