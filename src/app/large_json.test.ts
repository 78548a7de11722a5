import { expect, test } from 'vitest';
import { readLargeJson, readLargeJsonString } from './large_json';

test('leaves the long strings of an export in the file, wherever its chunks end', async () => {
  // The first chunk ends between a backslash and its quotation mark.
  const before = '{"name":"a \\"quoted\\" {name}","files":{"one":"';
  const one = `${'a'.repeat(4_000_000 - before.length - 1)}"命`;
  const files = { one, two: '\\'.repeat(6000), short: '"', number: 1 };
  const exported = { name: 'a "quoted" {name}', files, records: [{ note: 'b'.repeat(20_000) }] };
  const file = new Blob([JSON.stringify(exported)]);
  const read = (await readLargeJson(file)) as typeof exported;
  expect(read).toEqual({
    ...exported,
    files: { ...files, one: expect.any(Array), two: expect.any(Array) },
  });
  const strings = await Promise.all(
    Object.values(read.files).map((value) => readLargeJsonString(file, value)),
  );
  expect(strings.map((text, i) => text === String(Object.values(files)[i]))).toEqual([
    true,
    true,
    true,
    true,
  ]);
});
