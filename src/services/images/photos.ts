import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  assertImageSize,
  type ImageHeaderInfo,
  inspectImageHeader,
  isWithinLimits,
  maxAvatarImageBytes,
  maxPixels,
} from '../../shared/images';

/** How long the decoder may work on one image. */
const DECODE_TIMEOUT_SECONDS = 5;
const MIN_PHOTO_SIDE = 160; // pixels; Telegram shows no smaller photo of a group or person
const PHOTO_QUALITY = 85; // percent, as JPEG

/** Opens an image with the decoder, which is loaded only when the first one comes. */
async function decode(image: Uint8Array, options: { pages?: number } = {}) {
  const { default: sharp } = await import('sharp');
  return sharp(image, { limitInputPixels: maxPixels, failOn: 'warning', ...options }).timeout({
    seconds: DECODE_TIMEOUT_SECONDS,
  });
}

/** Checks a still image by its header, and then by decoding all of it once. */
export async function validateImage(bytes: Uint8Array, leastSide = 1): Promise<ImageHeaderInfo> {
  const header = inspectImageHeader(bytes, leastSide);
  try {
    const image = await decode(bytes, { pages: -1 });
    const { width, height, pages = 1 } = await image.metadata();
    if (!width || !height || !isWithinLimits({ width, height }) || pages !== 1) throw new Error('unusable');
    await image.resize(512, 512, { fit: 'inside', withoutEnlargement: true }).png().toBuffer();
  } catch (cause) {
    throw new Error('This image is corrupt, animated, or unreadable.', { cause });
  }
  return header;
}

/**
 * Makes the photo of a group or person from an image that the user picked, and calls `use` with its path: upright, on
 * white, and without the notes that cameras leave in a file. The photo is gone when `use` has ended.
 */
export async function prepareGroupPhoto<Result>(
  path: string,
  use: (photoPath: string) => Promise<Result>,
): Promise<Result> {
  const bytes = await readImageFile(path);
  await validateImage(bytes, MIN_PHOTO_SIDE);
  const image = await decode(bytes);
  const photo = await image
    .autoOrient()
    .flatten({ background: '#ffffff' })
    .jpeg({ quality: PHOTO_QUALITY })
    .toBuffer();
  assertImageSize(photo.length);

  const folder = await mkdtemp(join(tmpdir(), 'zulvo-group-photo-'));
  try {
    const photoPath = join(folder, 'photo.jpg');
    await writeFile(photoPath, photo, { mode: 0o600 });
    return await use(photoPath);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Reads no more than one byte beyond the limit, which shows that a file has grown since its size was asked. */
async function readImageFile(path: string): Promise<Uint8Array> {
  const file = await open(path, 'r');
  try {
    const stats = await file.stat();
    if (!stats.isFile()) throw new Error('Choose an image file.');
    assertImageSize(stats.size);
    const bytes = Buffer.alloc(maxAvatarImageBytes + 1);
    let length = 0;
    while (length < bytes.length) {
      const { bytesRead } = await file.read(bytes, length, bytes.length - length, length);
      if (bytesRead === 0) break;
      length += bytesRead;
    }
    return bytes.subarray(0, length);
  } finally {
    await file.close();
  }
}

/** An image file of any size as PNG, upright; of an animated one, its first frame. */
export async function encodeAsPng(path: string): Promise<Uint8Array> {
  const { default: sharp } = await import('sharp');
  return sharp(path).autoOrient().png().toBuffer();
}
