import { readdirSync, readFileSync } from 'node:fs';
import { parse } from 'postcss';
import { expect, test } from 'vitest';
import { MIN_BROWSER_VERSIONS } from '../scripts/browser_support';

/** Styles that some of the oldest browsers don't know yet, and what stands there instead. */
const ADDITIONS = {
  '@property': 'lengths are reckoned in each cell',
  'contain-intrinsic-size': 'all of a long list is laid out',
  'content-visibility': 'all of a long list is laid out',
  'counter-set': 'another rule for the same numbers',
  'scrollbar-color': 'scroll bars look as elsewhere',
  'scrollbar-width': 'scroll bars look as elsewhere, and hidden ones are hidden by another rule',
  'text-autospace': 'no gap between Chinese and other letters',
  'text-wrap': 'lines are filled one after another',
  'text-wrap-style': 'lines are filled one after another',
};

/** What the package of compatibility data says of a feature, which holds others. */
interface Feature {
  [part: string]: Feature | undefined;
}
interface Support {
  version_added: string | false;
  flags?: unknown;
  prefix?: string;
  alternative_name?: string;
}

const { css } = JSON.parse(readFileSync('node_modules/@mdn/browser-compat-data/data.json', 'utf8'));
const functions = Object.assign({}, ...Object.values(css.types), css.types);

test('all styles are known to the oldest browsers, or only add to what stands without them', () => {
  expect([...newStyles()].sort()).toEqual(Object.keys(ADDITIONS));
});

/** The styles of the built application that came after one of the oldest browsers. */
function newStyles(): Set<string> {
  const found = new Set<string>();
  const note = (name: string, feature?: Feature, prefixes?: string[]) => isNew(feature, prefixes) && found.add(name);
  const folder = 'dist/web/assets/';
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.css'))) {
    const sheet = parse(readFileSync(folder + file, 'utf8'));
    sheet.walkAtRules(({ name, params }) => {
      note(`@${name}`, css['at-rules'][name]);
      for (const { word } of wordsOf(params)) note(`@${name} ${word}`, css['at-rules'][name]?.[word]);
    });
    sheet.walkRules(({ selector }) => {
      for (const [sign, name] of selector.matchAll(/::?([a-z][a-z-]+)/g)) note(sign, css.selectors[name]);
    });
    sheet.walkDecls(({ prop, value, parent }) => {
      const property = css.properties[prop];
      const isBeside = (prefix: string) => parent!.some((one) => 'prop' in one && one.prop === prefix + prop);
      const prefixes = ['-webkit-', '-moz-'].filter(isBeside);
      if (note(prop, property, prefixes)) return;
      for (const { word, isUnit, isFunction } of wordsOf(value)) {
        note(`${prop}: ${word}`, property?.[word], prefixes);
        if (isUnit) note(word, css.types.length[word]);
        if (isFunction) note(`${word}()`, functions[word]);
      }
    });
  }
  return found;
}

/** The names of values, functions and units in a text. */
const wordsOf = (text: string) =>
  [...text.replace(/"[^"]*"|url\([^)]*\)|--[\w-]+/g, '').matchAll(/(\d?)([a-z]+(?:-[a-z]+)*)(\(?)/g)].map(
    ([, digit, word, bracket]) => ({ word, isUnit: digit !== '', isFunction: bracket !== '' }),
  );

/** Whether a browser knows a feature by now, and didn't when it was as old as the oldest that counts. */
function isNew(feature?: Feature, prefixes: string[] = []): boolean {
  const support = feature?.__compat?.support as unknown as Record<string, Support | Support[]> | undefined;
  if (!support) return false;
  return Object.entries(MIN_BROWSER_VERSIONS).some(([browser, oldest]) => {
    const told = [support[browser === 'ios' ? 'safari_ios' : browser] ?? []].flat();
    const known = told.filter(({ flags, alternative_name }) => !flags && !alternative_name);
    const since = known
      .filter(({ prefix }) => !prefix || prefixes.includes(prefix))
      .map(({ version_added }) => (version_added ? Number.parseFloat(version_added.replace('≤', '')) : Number.NaN))
      .filter((version) => version > 0);
    return since.length > 0 && Math.min(...since) > oldest;
  });
}
