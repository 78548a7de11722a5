import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { CDPSession, Page } from 'playwright-core';

/** What people do with fingers, input methods and the device itself: the driver knows no way to it that all browsers share. */

interface Point {
  x: number;
  y: number;
}

/** Puts fingers on the page, moves them, or lifts them all. */
export async function touch(page: Page, type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) {
  if (isChromium(page)) await (await protocolOf(page)).send('Input.dispatchTouchEvent', { type, touchPoints });
  else await runInFirefoxParent(page, touchInFirefox, type === 'touchEnd' ? [] : touchPoints);
}

/** Two taps as quick as those of a finger, however busy the machine is: none waits for the page. */
export async function doubleTapAt(page: Page, point: Point) {
  const tap = () => [touch(page, 'touchStart', point), touch(page, 'touchEnd')];
  await Promise.all([...tap(), ...tap()]);
}

/** Shows letters in the text as an input method does until characters are chosen. */
export async function setComposition(page: Page, text: string) {
  const [selectionStart, selectionEnd] = [text.length, text.length];
  if (isChromium(page))
    await (await protocolOf(page)).send('Input.imeSetComposition', { text, selectionStart, selectionEnd });
  else await runInFirefoxParent(page, composeInFirefox, text);
}

/** Puts the chosen characters in the place of the letters. */
export async function commitComposition(page: Page, text: string) {
  if (isChromium(page)) await (await protocolOf(page)).send('Input.insertText', { text });
  else {
    await page.evaluate(watchCompositionEnd);
    await runInFirefoxParent(page, commitInFirefox, text);
    await page.waitForFunction(() => document.documentElement.dataset.composed); // the next key would come first
  }
}

/** Types as an input method does: the letters stand in the text until the characters are chosen. */
export async function typeWithIme(page: Page, letters: string, characters: string) {
  for (let end = 1; end <= letters.length; end++) await setComposition(page, letters.slice(0, end));
  await commitComposition(page, characters);
}

/** The file that a step saves on the device. */
export async function captureDownload(page: Page, step: () => Promise<unknown>) {
  if (isChromium(page)) {
    const [download] = await Promise.all([page.waitForEvent('download'), step()]);
    return { name: download.suggestedFilename(), mimeType: '', buffer: await readFile(await download.path()) };
  }
  await step();
  const path = await runInFirefoxParent(page, waitForDownload, undefined);
  return { name: basename(path), mimeType: '', buffer: await readFile(path) };
}

/** Lets the device tell that it points so many degrees clockwise from north. */
export async function setDeviceHeading(page: Page, heading: number) {
  if (!isChromium(page)) return page.evaluate(dispatchHeading, heading);
  await page.context().grantPermissions(['accelerometer', 'gyroscope', 'magnetometer']);
  const protocol = await protocolOf(page);
  const type = 'absolute-orientation';
  const half = (-heading * Math.PI) / 360; // a turn about the upright axis, as a quaternion
  const quaternion = { x: 0, y: 0, z: Math.sin(half), w: Math.cos(half) };
  await protocol.send('Emulation.setSensorOverrideEnabled', { enabled: true, type });
  await protocol.send('Emulation.setSensorOverrideReadings', { type, reading: { quaternion } });
}

/** Runs in the page; a device tells it again and again. */
function dispatchHeading(heading: number) {
  const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
  setInterval(() => dispatchEvent(new DeviceOrientationEvent(type, { alpha: 360 - heading, absolute: true })), 100);
}

const isChromium = (page: Page) => page.context().browser()?.browserType().name() === 'chromium';

const protocols = new WeakMap<Page, Promise<CDPSession>>();

function protocolOf(page: Page) {
  if (!protocols.has(page)) protocols.set(page, page.context().newCDPSession(page));
  return protocols.get(page)!;
}

/** Runs a step in the window around the page, where Firefox takes input from the device. */
async function runInFirefoxParent<Given, Result>(
  page: Page,
  step: (browser: FirefoxTab, given: Given) => Result | Promise<Result>,
  given: Given,
): Promise<Result> {
  // biome-ignore lint/suspicious/noExplicitAny: the driver keeps its own connection to itself
  const connection = (page as any)._connection.toImpl(page).delegate._session;
  const { contexts } = await connection.send('browsingContext.getTree', { 'moz:scope': 'chrome' });
  const manager = 'chrome://remote/content/shared/NavigableManager.sys.mjs';
  const tab = `ChromeUtils.importESModule('${manager}').NavigableManager.getBrowserById('${connection.sessionId}')`;
  const answer = await connection.send('script.evaluate', {
    expression: `(${step})(${tab}, ${JSON.stringify(given)})`,
    target: { context: contexts[0].context },
    awaitPromise: true,
  });
  if (answer.type !== 'success') throw new Error(answer.exceptionDetails.text);
  return answer.result.value;
}

// biome-ignore lint/suspicious/noExplicitAny: Firefox's own interfaces have no types here
type FirefoxTab = any;

async function touchInFirefox(tab: FirefoxTab, points: Point[]) {
  const view = tab.ownerDocument.defaultView;
  const { left, top } = tab.getBoundingClientRect();
  const [down, lifted] = [2, 4];
  const before: Point[] = view.fingers ?? [];
  view.fingers = points;
  const all = points.length ? points : before;
  for (const [finger, { x, y }] of all.entries()) {
    const place = [view.mozInnerScreenX + left + x, view.mozInnerScreenY + top + y];
    const [screenX, screenY] = place.map((one) => Math.round(one * view.devicePixelRatio));
    await new Promise((done) =>
      view.windowUtils.sendNativeTouchPoint(finger, points.length ? down : lifted, screenX, screenY, 1, 90, done),
    );
  }
}

function composeInFirefox(tab: FirefoxTab, text: string) {
  const view = tab.ownerDocument.defaultView;
  const { Cc, Ci } = view;
  view.method ??= Cc['@mozilla.org/text-input-processor;1'].createInstance(Ci.nsITextInputProcessor);
  view.method.beginInputTransactionForTests(view);
  view.method.setPendingCompositionString(text);
  view.method.appendClauseToPendingComposition(text.length, view.method.ATTR_RAW_CLAUSE);
  view.method.setCaretInPendingComposition(text.length);
  view.method.flushPendingComposition();
}

/** Runs in the page. */
function watchCompositionEnd() {
  const { dataset } = document.documentElement;
  delete dataset.composed;
  addEventListener('compositionend', () => (dataset.composed = 'yes'), { once: true });
}

const commitInFirefox = (tab: FirefoxTab, text: string) =>
  tab.ownerDocument.defaultView.method.commitCompositionWith(text);

async function waitForDownload(tab: FirefoxTab): Promise<string> {
  const view = tab.ownerDocument.defaultView;
  const { Downloads } = view.ChromeUtils.importESModule('resource://gre/modules/Downloads.sys.mjs');
  const list = await Downloads.getList(Downloads.ALL);
  for (;;) {
    const saved = (await list.getAll()).at(-1);
    if (saved?.succeeded) {
      await list.remove(saved);
      return saved.target.path;
    }
    await new Promise((resolve) => view.setTimeout(resolve, 50));
  }
}
