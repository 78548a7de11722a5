import { expect, test } from 'vitest';
import { parseUntrustedJson } from './safe_json';

test.each([
  ['a\\u0000\\u0000b', 'ab'],
  ['\\\\u0000', '\\u0000'],
  ['\\\\\\u0000\\n', '\\\n'],
])('removes null characters from %s', (written, text) => {
  expect(parseUntrustedJson(`["${written}"]`)).toEqual([text]);
});

test('rejects an invalid escape that would become a null character', () => {
  expect(parseUntrustedJson('["\\u00\\u000000"]')).toBeUndefined();
});

test.each([
  ['objects with different keys', (i: number) => `{"key${i}":0}`],
  ['numeric strings', (i: number) => `"${i}"`],
])(
  'rejects thousands of %s, which take seconds to parse, even after an escaped quote',
  (_, entryOf) => {
    const jsonOf = (length: number) => `["\\"",${Array.from({ length }, (_, i) => entryOf(i))}]`;
    expect(parseUntrustedJson(jsonOf(2000))).toHaveLength(2001);
    expect(parseUntrustedJson(jsonOf(5000))).toBeUndefined();
  },
);
