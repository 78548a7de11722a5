import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { CDPSession, Page } from 'playwright-core';

/** Input by touch, IMEs and sensors, for which the driver has no API that works in all browsers. */

interface Point {
  x: number;
  y: number;
}

type TouchType = 'touchStart' | 'touchMove' | 'touchEnd';

/** Places fingers on the page, moves them, or lifts all of them. */
export const touch = (page: Page, type: TouchType, ...points: Point[]) =>
  sendTouch(page, type, points);

/** Chromium measures the speed of a finger by `timestamp`, in seconds. */
async function sendTouch(page: Page, type: TouchType, touchPoints: Point[], timestamp?: number) {
  if (isChromium(page)) {
    await (await sessionOf(page)).send('Input.dispatchTouchEvent', {
      type,
      touchPoints,
      timestamp,
    });
  } else {
    await runInFirefoxParent(page, touchInFirefox, type === 'touchEnd' ? [] : touchPoints);
  }
}

/** Moves a finger from one point to another in a tenth of a second, even on a busy machine. */
export async function swipe(page: Page, from: Point, to: Point) {
  const start = Date.now() / 1000;
  await sendTouch(page, 'touchStart', [from], start);
  for (let part = 0; part <= 1; part += 1 / 16) {
    const point = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
    await sendTouch(page, 'touchMove', [point], start + part / 10);
  }
  await sendTouch(page, 'touchEnd', [], start + 0.1);
}

/** Double-taps without waiting for the page, so that taps are quick enough on a busy machine. */
export async function doubleTapAt(page: Page, point: Point) {
  const tap = () => [touch(page, 'touchStart', point), touch(page, 'touchEnd')];
  await Promise.all([...tap(), ...tap()]);
}

/** Sets the text that an IME shows during composition. */
export async function setComposition(page: Page, text: string) {
  const selectionStart = text.length;
  const selectionEnd = text.length;
  if (isChromium(page)) {
    await (await sessionOf(page)).send('Input.imeSetComposition', {
      text,
      selectionStart,
      selectionEnd,
    });
  } else {
    await runAndAwaitEvent(page, 'compositionupdate', composeInFirefox, text);
  }
}

/** Replaces the composition with the chosen characters. */
export async function commitComposition(page: Page, text: string) {
  if (isChromium(page)) await (await sessionOf(page)).send('Input.insertText', { text });
  else await runAndAwaitEvent(page, 'compositionend', commitInFirefox, text);
}

/** Types with an IME: composes letter by letter, then commits the characters. */
export async function typeWithIme(page: Page, input: string, characters: string) {
  for (let end = 1; end <= input.length; end++) await setComposition(page, input.slice(0, end));
  await commitComposition(page, characters);
}

/** Returns the file that an action downloads. */
export async function captureDownload(page: Page, action: () => Promise<unknown>) {
  if (isChromium(page)) {
    const [download] = await Promise.all([page.waitForEvent('download'), action()]);
    return {
      name: download.suggestedFilename(),
      mimeType: '',
      buffer: await readFile(await download.path()),
    };
  }
  await action();
  const path = await runInFirefoxParent(page, waitForDownload, undefined);
  return { name: basename(path), mimeType: '', buffer: await readFile(path) };
}

/** Sets the heading that the device reports, in degrees clockwise from north. */
export async function setDeviceHeading(page: Page, heading: number) {
  if (!isChromium(page)) return page.evaluate(dispatchHeading, heading);
  await page.context().grantPermissions(['accelerometer', 'gyroscope', 'magnetometer']);
  const session = await sessionOf(page);
  const type = 'absolute-orientation';
  // A rotation around the vertical axis, as a quaternion.
  const halfAngle = (-heading * Math.PI) / 360;
  const quaternion = { x: 0, y: 0, z: Math.sin(halfAngle), w: Math.cos(halfAngle) };
  await session.send('Emulation.setSensorOverrideEnabled', { enabled: true, type });
  await session.send('Emulation.setSensorOverrideReadings', { type, reading: { quaternion } });
}

/** Runs in the page. Like a device, reports the heading repeatedly. */
function dispatchHeading(heading: number) {
  const type =
    'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
  setInterval(
    () => dispatchEvent(new DeviceOrientationEvent(type, { alpha: 360 - heading, absolute: true })),
    100,
  );
}

const isChromium = (page: Page) => page.context().browser()?.browserType().name() === 'chromium';

const sessions = new WeakMap<Page, Promise<CDPSession>>();

function sessionOf(page: Page) {
  if (!sessions.has(page)) sessions.set(page, page.context().newCDPSession(page));
  return sessions.get(page)!;
}

/** Runs a function in Firefox's browser window, which receives the input of the device. */
async function runInFirefoxParent<Argument, Result>(
  page: Page,
  action: (browser: FirefoxTab, argument: Argument) => Result | Promise<Result>,
  argument: Argument,
): Promise<Result> {
  // biome-ignore lint/suspicious/noExplicitAny: the driver doesn't expose its connection
  const connection = (page as any)._connection.toImpl(page).delegate._session;
  const { contexts } = await connection.send('browsingContext.getTree', { 'moz:scope': 'chrome' });
  const manager = 'chrome://remote/content/shared/NavigableManager.sys.mjs';
  const tab = `ChromeUtils.importESModule('${manager}').NavigableManager.getBrowserById('${connection.sessionId}')`;
  const response = await connection.send('script.evaluate', {
    expression: `(${action})(${tab}, ${JSON.stringify(argument)})`,
    target: { context: contexts[0].context },
    awaitPromise: true,
  });
  if (response.type !== 'success') throw new Error(response.exceptionDetails.text);
  return response.result.value;
}

// biome-ignore lint/suspicious/noExplicitAny: there are no types for Firefox's internal APIs
type FirefoxTab = any;

async function touchInFirefox(tab: FirefoxTab, points: Point[]) {
  const view = tab.ownerDocument.defaultView;
  const { left, top } = tab.getBoundingClientRect();
  const down = 2;
  const lifted = 4;
  const before: Point[] = view.fingers ?? [];
  view.fingers = points;
  const all = points.length ? points : before;
  for (const [finger, { x, y }] of all.entries()) {
    const place = [view.mozInnerScreenX + left + x, view.mozInnerScreenY + top + y];
    const [screenX, screenY] = place.map((one) => Math.round(one * view.devicePixelRatio));
    await new Promise((done) =>
      view.windowUtils.sendNativeTouchPoint(
        finger,
        points.length ? down : lifted,
        screenX,
        screenY,
        1,
        90,
        done,
      ),
    );
  }
}

function composeInFirefox(tab: FirefoxTab, text: string) {
  const view = tab.ownerDocument.defaultView;
  const { Cc, Ci } = view;
  view.method ??= Cc['@mozilla.org/text-input-processor;1'].createInstance(
    Ci.nsITextInputProcessor,
  );
  view.method.beginInputTransactionForTests(view);
  view.method.setPendingCompositionString(text);
  view.method.appendClauseToPendingComposition(text.length, view.method.ATTR_RAW_CLAUSE);
  view.method.setCaretInPendingComposition(text.length);
  view.method.flushPendingComposition();
}

/**
 * Composes in Firefox, and waits until the event has reached the page: otherwise the next key would
 * arrive first.
 */
async function runAndAwaitEvent(
  page: Page,
  event: 'compositionupdate' | 'compositionend',
  action: (tab: FirefoxTab, text: string) => void,
  text: string,
) {
  await page.evaluate(markEvent, event);
  await runInFirefoxParent(page, action, text);
  await page.waitForFunction(() => document.documentElement.dataset.composed);
}

/** Runs in the page. */
function markEvent(event: string) {
  const { dataset } = document.documentElement;
  delete dataset.composed;
  addEventListener(event, () => (dataset.composed = 'yes'), { once: true });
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
