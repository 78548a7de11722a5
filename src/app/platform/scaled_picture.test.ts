import { expect, test, vi } from 'vitest';
import { scaledPicture } from './scaled_picture';

test('a picture goes as it is where the browser gives back other drawings than were made', async () => {
  const context = { fillRect() {}, getImageData: () => ({ data: new Uint8ClampedArray(256).fill(37) }) };
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => context;
    },
  );
  const photo = new Blob(['photo']);
  expect(await scaledPicture(photo)).toBe(photo);
});
