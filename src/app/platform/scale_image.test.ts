import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { scaleImage } from './scale_image';

test('returns the image unscaled and without its location if the browser falsifies canvas data', async () => {
  const context = {
    fillRect() {},
    getImageData: () => ({ data: new Uint8ClampedArray(256).fill(37) }),
  };
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => context;
    },
  );
  const drawing = new Blob(['GIF']);
  expect(await scaleImage(drawing)).toBe(drawing);

  const taken = { IFD0: { Make: 'CAMERA' }, IFD3: { GPSLatitude: '31/1 14/1 0/1' } };
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  const photo = await sharp({
    create: { width: 300, height: 200, channels: 3, background: '#a40', noise },
  })
    .withExif(taken)
    .withMetadata({ orientation: 6 })
    .jpeg({ progressive: true })
    .toBuffer();
  const scan = photo.indexOf('ffda', 0, 'hex');
  const segments = [
    '\xff\xfe\0\x06home',
    '\xff\xe0\0\x15JFXX\0thumbnail home',
    // Another orientation, which browsers ignore.
    '\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x03\0\0\0\0\0\0',
  ].map((segment) => Buffer.from(segment, 'latin1'));
  const file = [photo.subarray(0, scan), ...segments, photo.subarray(scan), Buffer.from('video')];
  const sent = Buffer.from(
    await (await scaleImage(new Blob([new Uint8Array(Buffer.concat(file))]))).arrayBuffer(),
  );
  expect(sent.subarray(-2).toString('hex')).toBe('ffd9'); // the end of the image
  expect(sent.includes('home')).toBe(false);
  const { orientation, exif } = await sharp(sent).metadata();
  // The orientation, but neither the location nor the camera.
  expect([orientation, exif?.length]).toEqual([6, 32]);
  expect((await sharp(photo).raw().toBuffer()).equals(await sharp(sent).raw().toBuffer())).toBe(
    true,
  );
});
