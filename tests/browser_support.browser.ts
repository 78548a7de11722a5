import { readdirSync, readFileSync } from 'node:fs';
import { parse } from 'postcss';
import { expect, test } from 'vitest';
import { MIN_BROWSER_VERSIONS } from '../scripts/vite/browser_support';

/** Styles that some of the oldest supported browsers lack, with the effect or fallback there. */
const FALLBACKS = {
  '@property': 'lengths are computed in each cell',
  'contain-intrinsic-size': 'long lists are laid out completely',
  'content-visibility': 'long lists are laid out completely',
  'counter-set': 'another rule sets the same numbers',
  'print-color-adjust: exact': 'another rule has the older name',
  'scrollbar-color': 'scroll bars have the default appearance',
  'scrollbar-width': 'scroll bars have the default appearance, and another rule hides hidden ones',
  'text-autospace': 'no gap between Chinese and other characters',
  'text-wrap': 'lines are not balanced',
  'text-wrap-style': 'lines are not balanced',
};

/** A feature in the browser compatibility data, with its subfeatures. */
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

test('uses only styles that the oldest browsers support or that have a fallback', () => {
  expect([...unsupportedStyles()].sort()).toEqual(Object.keys(FALLBACKS));
});

/** Returns the styles of the built application that one of the oldest supported browsers lacks. */
function unsupportedStyles(): Set<string> {
  const found = new Set<string>();
  const check = (name: string, feature?: Feature, prefixes?: string[]) =>
    isUnsupported(feature, prefixes) && found.add(name);
  const folder = 'dist/web/assets/';
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.css'))) {
    const sheet = parse(readFileSync(folder + file, 'utf8'));
    sheet.walkAtRules(({ name, params }) => {
      check(`@${name}`, css['at-rules'][name]);
      for (const { word } of wordsOf(params)) {
        check(`@${name} ${word}`, css['at-rules'][name]?.[word]);
      }
    });
    sheet.walkRules(({ selector }) => {
      for (const [pseudo, name] of selector.matchAll(/::?([a-z][a-z-]+)/g)) {
        check(pseudo, css.selectors[name]);
      }
    });
    sheet.walkDecls(({ prop, value, parent }) => {
      const property = css.properties[prop];
      const isPrefixed = (prefix: string) =>
        parent!.some((one) => 'prop' in one && one.prop === prefix + prop);
      const prefixes = ['-webkit-', '-moz-'].filter(isPrefixed);
      if (check(prop, property, prefixes)) return;
      for (const { word, isUnit, isFunction } of wordsOf(value)) {
        check(`${prop}: ${word}`, property?.[word], prefixes);
        if (isUnit) check(word, css.types.length[word]);
        if (isFunction) check(`${word}()`, functions[word]);
      }
    });
  }
  return found;
}

/** Returns the names of values, functions and units in a text. */
const wordsOf = (text: string) =>
  [
    ...text
      .replace(/"[^"]*"|url\([^)]*\)|--[\w-]+/g, '')
      .matchAll(/(\d?)([a-z]+(?:-[a-z]+)*)(\(?)/g),
  ].map(([, digit, word, bracket]) => ({ word, isUnit: digit !== '', isFunction: bracket !== '' }));

/** Whether any browser supports a feature by now, but not in its oldest supported version. */
function isUnsupported(feature?: Feature, prefixes: string[] = []): boolean {
  const support = feature?.__compat?.support as unknown as
    | Record<string, Support | Support[]>
    | undefined;
  if (!support) return false;
  return Object.entries(MIN_BROWSER_VERSIONS).some(([browser, oldest]) => {
    const entries = [support[browser === 'ios' ? 'safari_ios' : browser] ?? []].flat();
    const known = entries.filter(({ flags, alternative_name }) => !flags && !alternative_name);
    const since = known
      .filter(({ prefix }) => !prefix || prefixes.includes(prefix))
      .map(({ version_added }) =>
        version_added ? Number.parseFloat(version_added.replace('≤', '')) : Number.NaN,
      )
      .filter((version) => version > 0);
    return since.length > 0 && Math.min(...since) > oldest;
  });
}
