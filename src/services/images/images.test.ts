/*
 * Checks images at three depths: by header bytes alone, by a full decode, and as a photo file
 * handed to a callback. Good pictures are made with sharp; bad ones are cut from them or built
 * from `chunk` and `jpegHeader`. The photo tests write their sources under different names to one
 * temporary folder, which is removed after the last test.
 */
import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, describe, expect, it } from 'vitest';
import { inspectImageHeader, maxAvatarImageBytes, prepareGroupPhoto, validateImage } from '.';

const folder = mkdtempSync(join(tmpdir(), 'zulvo-images-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const picture = (width: number, height: number, alpha = 1) =>
  sharp({ create: { width, height, channels: 4, background: { r: 200, g: 0, b: 0, alpha } } });

const corrupt = 'This image is corrupt or unreadable.';
const moving = 'Choose a still image; animated images are not supported.';
const tooLarge = 'Image dimensions exceed 8,192 pixels per side or 25 megapixels.';

/** A PNG chunk; nothing here checks its checksum. */
function chunk(tag: string, length = 0): Buffer {
  // Length, tag and checksum take 4 bytes each and the data stay zero, so chunk('acTL', 8) has 20
  // bytes and chunk('IEND') has 12.
  const bytes = Buffer.alloc(12 + length);
  bytes.writeUInt32BE(length);
  bytes.write(tag, 4, 'latin1');
  return bytes;
}

/** A JPEG that is only a header: markers, then the frame, then the scan. */
function jpegHeader(width: number, height: number, before: number[] = []): Buffer {
  // The 11 counts the segment without its marker: 2 bytes of length, 1 of sample depth, 4 of
  // sizes, 1 for the number of components and 3 for the only one. Height comes before width.
  const frame = Buffer.from([0xff, 0xc0, 0, 11, 8, 0, 0, 0, 0, 1, 1, 0x11, 0]);
  frame.writeUInt16BE(height, 5);
  frame.writeUInt16BE(width, 7);
  return Buffer.concat([Buffer.from([0xff, 0xd8, ...before]), frame, Buffer.from([0xff, 0xda, 0, 2])]);
}

describe('the header of an image', () => {
  it.each(['png', 'webp', 'jpeg'] as const)('tells type and size: %s', async (format) => {
    const bytes = await picture(300, 200).toFormat(format).toBuffer();
    expect(inspectImageHeader(bytes)).toEqual({ width: 300, height: 200, type: `image/${format}` });
    // at another place of its buffer, as it arrives from the page
    const moved = new Uint8Array(Buffer.concat([Buffer.alloc(3), bytes])).subarray(3);
    // The view begins 3 bytes into its buffer; code that read the buffer without this offset would
    // find zeros where the signature should be.
    expect(await validateImage(moved)).toEqual({ width: 300, height: 200, type: `image/${format}` });
  });

  it('tells the size of a WebP without losses', async () => {
    const bytes = await picture(300, 200).webp({ lossless: true }).toBuffer();
    expect(inspectImageHeader(bytes)).toMatchObject({ width: 300, height: 200 });
  });

  it('accepts the largest pictures and no larger ones', () => {
    // 5,000 × 5,000 is exactly 25 megapixels and passes; one more row makes 25,005,000. A side of
    // 8,193 is refused although the picture has only 81,930 pixels.
    expect(inspectImageHeader(jpegHeader(5_000, 5_000))).toMatchObject({ width: 5_000 });
    expect(() => inspectImageHeader(jpegHeader(5_000, 5_001))).toThrow(tooLarge);
    expect(() => inspectImageHeader(jpegHeader(8_193, 10))).toThrow(tooLarge);
    expect(() => inspectImageHeader(jpegHeader(159, 2_000), 160)).toThrow(
      'Photo must be at least 160×160 pixels.',
    );
  });

  it('refuses what is no whole still picture', async () => {
    const png = await picture(9, 9).png().toBuffer();
    // The last 12 bytes of a PNG are its empty IEND chunk; cutting there lets a case leave it out
    // or put an acTL chunk before it.
    const end = png.length - 12;
    const webp = await picture(9, 9).webp().toBuffer();
    const frames = await sharp([png, await picture(9, 9, 0.5).png().toBuffer()], { join: { animated: true } })
      .webp()
      .toBuffer();
    // The cuts fall at different places: 20 bytes of PNG end between width and height, 8 bytes of
    // JPEG inside the height. In the last two cases a scan comes before any frame, and a segment
    // gives its length as 1, less than the 2 bytes of the length itself.
    const cases: Array<[Uint8Array, string]> = [
      [Buffer.alloc(0), 'Choose a non-empty image.'],
      [Buffer.alloc(maxAvatarImageBytes + 1), 'Image must be 5 MiB or smaller.'],
      [Buffer.from('GIF89a..........'), 'Choose a JPG, PNG, or WebP image.'],
      [Buffer.from([0xff]), 'Choose a JPG, PNG, or WebP image.'],
      [Buffer.concat([png, Buffer.alloc(1)]), corrupt],
      [png.subarray(0, end), corrupt],
      [png.subarray(0, 20), corrupt],
      [Buffer.concat([png.subarray(0, end), chunk('acTL', 8), chunk('IEND')]), moving],
      [webp.subarray(0, webp.length - 2), corrupt],
      [frames, moving],
      [jpegHeader(9, 9).subarray(0, 8), corrupt],
      [jpegHeader(9, 9, [0xff, 0xda, 0, 2]), corrupt],
      [jpegHeader(9, 9, [0xff, 0xe0, 0, 1]), corrupt],
    ];
    for (const [bytes, message] of cases) expect(() => inspectImageHeader(bytes)).toThrow(message);
  });

  it('is not all that counts', async () => {
    // The header is well formed, so inspectImageHeader lets it pass; no image data follow, which
    // only the decoder notices.
    await expect(validateImage(jpegHeader(300, 300))).rejects.toThrow(
      'This image is corrupt, animated, or unreadable.',
    );
  });
});

describe('a photo for Telegram', () => {
  const write = (name: string, bytes: Uint8Array) => {
    writeFileSync(join(folder, name), bytes);
    return join(folder, name);
  };

  it('is an upright JPEG on white that only its user can read, and is gone afterwards', async () => {
    // Alpha 0 makes all pixels transparent, so the white read below comes from the flattening.
    const source = write('a.png', await picture(300, 200, 0).png().toBuffer());
    const { path, mode, pixel } = await prepareGroupPhoto(source, async (path) => ({
      path,
      mode: statSync(path).mode & 0o777,
      pixel: [...(await sharp(path).raw().toBuffer()).subarray(0, 3)],
    }));
    expect(path).toMatch(/zulvo-group-photo-.{6}\/photo\.jpg$/);
    expect([mode, pixel]).toEqual([0o600, [255, 255, 255]]);
    expect(existsSync(dirname(path))).toBe(false);

    // Orientation 6 asks for a quarter turn at display, so 300×200 stored pixels become an upright
    // 200×300.
    const onItsSide = await picture(300, 200).jpeg().withMetadata({ orientation: 6 }).toBuffer();
    const size = await prepareGroupPhoto(write('b.jpg', onItsSide), (upright) => sharp(upright).metadata());
    expect(size).toMatchObject({ width: 200, height: 300, format: 'jpeg' });
  });

  it('is gone after a failure too', async () => {
    const source = write('c.png', await picture(200, 200).png().toBuffer());
    let photo = '';
    const use = prepareGroupPhoto(source, async (path) => {
      photo = path;
      throw new Error('PHOTO_INVALID');
    });
    await expect(use).rejects.toThrow('PHOTO_INVALID');
    expect(existsSync(dirname(photo))).toBe(false);
  });

  it('comes from a file of some size', async () => {
    // Fails with a message of its own, so a photo that got as far as `use` would not match the
    // expected refusals.
    const never = () => Promise.reject(new Error('used'));
    await expect(prepareGroupPhoto(folder, never)).rejects.toThrow('Choose an image file.');
    await expect(prepareGroupPhoto(write('d', Buffer.alloc(0)), never)).rejects.toThrow(
      'Choose a non-empty image.',
    );
    const small = write('e.png', await picture(159, 400).png().toBuffer());
    await expect(prepareGroupPhoto(small, never)).rejects.toThrow('Photo must be at least 160×160 pixels.');
  });
});
