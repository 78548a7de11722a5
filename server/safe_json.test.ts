import { expect, test } from 'vitest';
import { parseUntrustedJson } from './safe_json';

test.each([
  ['a\\u0000\\u0000b', 'ab'],
  ['\\\\u0000', '\\u0000'],
  ['\\\\\\u0000\\n', '\\\n'],
])('removes null characters from %s', (written, text) => {
  expect(parseUntrustedJson(`["${written}"]`)).toEqual([text]);
});
