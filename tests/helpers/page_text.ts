import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { clickButton } from './harness';

const TOP_PAGE =
  '[role="dialog"], section[tabindex="-1"]:not([inert]), [data-shell] > div > [data-shown]';
const CONTROLS = ['button', 'checkbox', 'link', 'option', 'radio', 'row', 'switch', 'tab'];
const FIELDS = ['searchbox', 'slider', 'textbox'];

/**
 * An entry of an accessibility snapshot, such as `- button "保存" [disabled]` or `- text: 请选择`.
 */
const ENTRY = /^ *- (\w+)(?: "((?:[^"\\]|\\.)*)")?((?: \[[^\]]*\])*):?(?: (.*))?$/;

/**
 * Returns all that the top page or dialog says, as screen readers get it, in one line: headings as
 * `# title`, controls as `[name]`, selected ones as `[✓name]`, fields as `name= value`, images as
 * `<name>`.
 */
export async function readPageText(page: Page): Promise<string> {
  const snapshot = await page.locator(TOP_PAGE).last().ariaSnapshot();
  const texts: string[] = [];
  // The name of a control contains the texts within it.
  let describedIndent = Number.POSITIVE_INFINITY;
  for (const line of snapshot.split('\n')) {
    const indent = line.search(/\S/);
    // A placeholder or an address.
    if (indent > describedIndent || line[indent + 2] === '/') continue;
    const [, role, name = '', states, quoted = ''] = ENTRY.exec(
      line.replace(/^( *- )'(.*)'/, '$1$2'),
    )!;
    const value = quoted.replace(/^"(.*)"$/, '$1');
    const isControl = CONTROLS.includes(role);
    const isField = FIELDS.includes(role);
    describedIndent = isControl || (role === 'heading' && name) ? indent : Number.POSITIVE_INFINITY;
    if (name && texts.at(-1) === name) texts.pop(); // its visible label
    if (isControl) {
      texts.push(`[${/pressed|selected|checked/.test(states) ? '✓' : ''}${name || value}]`);
    } else if (isField) texts.push(`${name}=`, value);
    else if (role === 'img') texts.push(`<${name}>`);
    else if (role === 'heading') {
      texts.push((name || value) && `${'#'.repeat(Number(states.at(-2)))} ${name || value}`);
    } else {
      texts.push(...[name && `${name}:`, value].filter(Boolean));
    }
  }
  return texts.filter(Boolean).join(' ').replaceAll('\\"', '"');
}

/** Returns the texts of elements as they are drawn: row by row, from left to right. */
export const readAsDrawn = (elements: Locator) =>
  elements.evaluateAll((all) =>
    all
      .map((element) => ({ element, box: element.getBoundingClientRect() }))
      .map(({ element, box }) => ({
        text: element.textContent,
        x: box.left,
        y: box.top + box.height / 2,
      }))
      .sort((a, b) => (Math.abs(a.y - b.y) > 3 ? a.y - b.y : a.x - b.x))
      .map(({ text }) => text)
      .join(' '),
  );

/**
 * Waits until the top page or dialog contains a passage. Line breaks in `passage` count as spaces.
 */
export function expectPageText(page: Page, passage: string) {
  const expected = passage.trim().replace(/\s+/g, ' ');
  return expect
    .poll(async () => inLines(closestPart(await readPageText(page), expected)))
    .toBe(inLines(expected));
}

/** Clicks a button of the top page, and reads what it opens or changes. */
export async function open(page: Page, name: string | RegExp, text: string) {
  await clickButton(page, name);
  await expectPageText(page, text);
}

/**
 * Returns the passage if the text contains it, otherwise the part of the text that begins and ends
 * like it.
 */
function closestPart(text: string, passage: string) {
  if (text.includes(passage)) return passage;
  const beginning = passage.split(' ');
  const end = passage.split(' ');
  while (!text.includes(beginning.join(' '))) beginning.pop();
  const rest = text.slice(text.indexOf(beginning.join(' ')));
  while (!rest.includes(end.join(' '))) end.shift();
  return rest.slice(0, rest.lastIndexOf(end.join(' ')) + end.join(' ').length);
}

/** Gives each heading and control its own line, so that failed tests show only differing ones. */
const inLines = (text: string) => text.replace(/ (?=\[|#+ )/g, '\n');
