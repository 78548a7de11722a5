import sharp from 'sharp';
import { expect, test } from 'vitest';
import { createAvatar, createCoverImage } from './images';

const imageOf = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red' } });

test.each([
  ['a wide image', 960, 480, [480, 240]],
  ['a long screenshot', 600, 3000, [480, 1000]],
  ['a small image', 90, 30, [90, 30]],
])('creates a cover of %s without enlarging it', async (_, width, height, size) => {
  const cover = await createCoverImage(() => imageOf(width, height).png().toBuffer(), 'anna');
  const metadata = await sharp(cover).metadata();
  expect([metadata.format, metadata.width, metadata.height]).toEqual(['webp', ...size]);
});

test('turns photos upright, and removes where they were taken', async () => {
  const photo = await imageOf(600, 300)
    .withExif({ IFD3: { GPSLatitude: '31/1 14/1 0/1' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  const cover = await sharp(await createCoverImage(async () => photo, 'anna')).metadata();
  expect([cover.width, cover.height, cover.exif]).toEqual([300, 600, undefined]);
  const avatar = await sharp(await createAvatar(photo, 'anna')).metadata();
  expect([avatar.width, avatar.height, avatar.exif]).toEqual([300, 300, undefined]);
});
