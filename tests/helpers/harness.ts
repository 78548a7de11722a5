import type { Locator, Page } from 'playwright-core';
import { expect, type TestContext, test } from 'vitest';
import { type Application, startApplication } from '../../scripts/test_kit/application';
import {
  BROWSER_LAUNCHERS,
  DESKTOP,
  PHONE,
  readPreferences,
  TestBrowser,
} from '../../scripts/test_kit/test_browser';

export {
  DESKTOP,
  PHONE,
  readPreferences,
  storePreferences,
} from '../../scripts/test_kit/test_browser';

const TABLET = { width: 1000, height: 700 };
export const inFirefox = process.env.BROWSER === 'Firefox';

const PHONE_AND_DESKTOP = [
  ['phone', PHONE],
  ['desktop', DESKTOP],
] as const;
/** Firefox doesn't need to test all of them. */
export const FORM_FACTORS = inFirefox
  ? PHONE_AND_DESKTOP
  : ([...PHONE_AND_DESKTOP, ['tablet', TABLET]] as const);

type Size = typeof PHONE;

/** For pages whose layout is different in a wide window. */
export const testOnPhoneAndDesktop = (
  name: string,
  steps: (size: Size, form: 'phone' | 'desktop') => Promise<void>,
) => test.each(PHONE_AND_DESKTOP)(`${name}, on a %s`, (form, size) => steps(size, form));

/** For tests that depend on Chromium's DevTools protocol. */
export const testInChromium = test.skipIf(inFirefox);

/** Shared by all test files of a process, and ends with it. */
const browser = BROWSER_LAUNCHERS[inFirefox ? 'Firefox' : 'Chromium']();
/** The application under test, started for each test file. */
export let application: Application;
let testBrowser: TestBrowser;

export async function setUpFile() {
  application = await startApplication();
  testBrowser = new TestBrowser(application, await browser, true);
}

export async function tearDownTest({ task }: TestContext) {
  if (task.result?.state === 'fail') {
    await Promise.all(testBrowser.pages.map((page) => reportFailedPage(page, task.id)));
  }
  await testBrowser.closeAll();
}

export const tearDownFile = () => application.stop();

/** Logs the state of a page after a failed test, since a flaky failure may not be reproducible. */
async function reportFailedPage(page: Page, test: string) {
  const screenshotPath = `screenshots/${test}-${testBrowser.pages.indexOf(page)}.png`;
  const findings = [
    page.locator('body').ariaSnapshot({ timeout: 20_000 }),
    page.consoleMessages().then((messages) => messages.map((message) => message.text())),
    page.pageErrors(),
    page
      .requests()
      .then((all) => all.filter((one) => !one.existingResponse()).map((one) => one.url())),
    page.screenshot({ path: screenshotPath, timeout: 20_000 }).then(() => screenshotPath),
  ];
  const parts = await Promise.allSettled<unknown>(findings);
  console.log(
    page.url(),
    ...parts.flatMap((part) => ['\n', part.status === 'fulfilled' ? part.value : part.reason]),
  );
}

export const openWindow: TestBrowser['open'] = (...args) => testBrowser.open(...args);
export const openSignedIn: TestBrowser['openSignedIn'] = (...args) =>
  testBrowser.openSignedIn(...args);

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
/**
 * Clicks the last button with a name: that of the top page. Retries, as an opening page may cover
 * the one found first.
 */
export async function clickButton(page: Page, name: string | RegExp) {
  const topButton = button(page, name).last();
  await topButton.click({ timeout: 15_000 }).catch(() => topButton.click());
}

/** Chooses files in the dialog that an action opens. */
export async function chooseFiles(
  page: Page,
  open: () => Promise<unknown>,
  files: Parameters<Page['setInputFiles']>[1],
) {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), open()]);
  await chooser.setFiles(files);
}

/**
 * Returns the box of an element once it is at rest. Clicks wait for that, too, but a busy browser
 * may draw a page twice in the same place while it slides in.
 */
export const boxAtRest = (element: Locator) => element.evaluate(waitForRest);

/** Runs in the page. */
async function waitForRest(element: Element) {
  const isMoving = ({ playState, effect }: Animation) =>
    playState === 'running' &&
    effect?.getComputedTiming().endTime !== Infinity &&
    !(effect as KeyframeEffect).target?.closest('[role="status"]');
  let previous = '';
  for (let stableFrames = 0; ; ) {
    const { x, y, width, height } = element.getBoundingClientRect();
    const current = [x, y, width, height].join();
    stableFrames =
      current === previous && !document.getAnimations().some(isMoving) ? stableFrames + 1 : 0;
    if (stableFrames === 3) return { x, y, width, height };
    previous = current;
    await new Promise(requestAnimationFrame);
  }
}

/** Waits until the field has the focus. */
export const waitForFocus = (field: Locator) =>
  expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);

/**
 * Goes back and waits until the page has slid out: until then, its buttons exist beside those of
 * the page below. If the page asks for confirmation, clicks `answer`, or leaves the dialog open
 * without one.
 */
export async function goBack(page: Page, answer?: string) {
  const clickBack = async (options?: { timeout: number }) => {
    const back = (await button(page, '返回').last().elementHandle())!;
    await back.click(options);
    return back.evaluateHandle((element) => element.closest('section, [role="dialog"]'));
  };
  // An opening page may cover the button found first.
  const closingPage = await clickBack({ timeout: 5000 }).catch(() => clickBack());
  if (answer) await button(page, answer).click();
  await page.waitForFunction(
    ([closing, hasAnswer]) => {
      const dialog = [...document.querySelectorAll('[role="dialog"]')].at(-1);
      return !closing?.isConnected || (!hasAnswer && dialog && dialog !== closing);
    },
    [closingPage, Boolean(answer)] as const,
  );
}

/** Waits until the storage has a copy of an unsaved text. */
export const waitUntilStored = (page: Page, text: string) =>
  expect.poll(async () => JSON.stringify(await readPreferences(page))).toContain(text);
