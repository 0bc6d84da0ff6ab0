/*
 * Finds an image's type and size from its bytes, without decoding any pixels. `inspectImageHeader`
 * checks the file's size, picks the format whose signature matches, and lets that format's
 * function walk the chunks or segments. The resulting sides then have to pass the shared limits
 * and the caller's minimum. The walks read through a `DataView`, and `measure` turns a read beyond
 * its end into the error for corrupt images.
 */
import { assertImageSize, type ImageSize, isWithinLimits } from './limits';

type ImageType = 'image/png' | 'image/webp' | 'image/jpeg';

export interface ImageHeaderInfo extends ImageSize {
  type: ImageType;
}

const corrupt = () => new Error('This image is corrupt or unreadable.');
const animated = () => new Error('Choose a still image; animated images are not supported.');

interface ImageFormat {
  type: ImageType;
  matches(bytes: Uint8Array): boolean;
  /** Walks the whole file, so that a truncated or animated image is found before anything decodes it. */
  measure(view: DataView): ImageSize;
}

const formats: readonly ImageFormat[] = [
  {
    type: 'image/png',
    // Each byte becomes the character of the same code, so the literal can hold bytes that are not
    // text. A file shorter than the signature yields a shorter text and cannot match.
    matches: (bytes) => textAt(bytes, 0, 8) === '\x89PNG\r\n\x1a\n',
    measure: measurePng,
  },
  {
    type: 'image/webp',
    matches: (bytes) => textAt(bytes, 0, 4) === 'RIFF' && textAt(bytes, 8, 4) === 'WEBP',
    measure: measureWebp,
  },
  { type: 'image/jpeg', matches: (bytes) => textAt(bytes, 0, 2) === '\xff\xd8', measure: measureJpeg },
];

/**
 * Reads an image's type and size from its header, and rejects files that no decoder should open. Sides are in
 * pixels.
 */
export function inspectImageHeader(bytes: Uint8Array, leastSide = 1): ImageHeaderInfo {
  assertImageSize(bytes.length);
  const format = formats.find(({ matches }) => matches(bytes));
  if (!format) throw new Error('Choose a JPG, PNG, or WebP image.');
  const { width, height } = measure(format, bytes);
  // Zero is also what the WebP and JPEG walks return when they met no chunk or frame with a size.
  if (width === 0 || height === 0) throw corrupt();
  assertWithinLimits({ width, height });
  // With the default of 1 this refuses nothing, since zero sides are gone by now.
  if (width < leastSide || height < leastSide) {
    throw new Error(`Photo must be at least ${leastSide}×${leastSide} pixels.`);
  }
  return { width, height, type: format.type };
}

function measure(format: ImageFormat, bytes: Uint8Array): ImageSize {
  try {
    // The bytes may be a window into a larger buffer; without the offset and length, reads would
    // start at that buffer's beginning and the end checks would use its length.
    return format.measure(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  } catch (error) {
    throw error instanceof RangeError ? corrupt() : error; // the header points beyond the file's end
  }
}

function assertWithinLimits(size: ImageSize): void {
  if (!isWithinLimits(size)) {
    throw new Error('Image dimensions exceed 8,192 pixels per side or 25 megapixels.');
  }
}

/** Bytes as text, one character each. */
function textAt(bytes: Uint8Array, offset: number, length: number): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + length));
}

/** The four characters that name a chunk. */
function tagAt(view: DataView, offset: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(offset + index)));
}

const PNG_FIRST_CHUNK = 8; // after the signature
const PNG_CHUNK_FRAME = 12; // length, tag and checksum

function measurePng(view: DataView): ImageSize {
  // The first chunk has its length at 8, its tag at 12 and its data at 16, where the width and
  // height are read.
  if (tagAt(view, PNG_FIRST_CHUNK + 4) !== 'IHDR' || view.getUint32(PNG_FIRST_CHUNK) !== 13) throw corrupt();
  const size = { width: view.getUint32(16), height: view.getUint32(20) };
  for (let offset = PNG_FIRST_CHUNK; offset + PNG_CHUNK_FRAME <= view.byteLength; ) {
    // An `IHDR` with 13 bytes of data ends at 8 + 12 + 13 = 33, where the next chunk begins. The
    // sum does not wrap at 32 bits, so a huge length is caught by the check below.
    const end = offset + PNG_CHUNK_FRAME + view.getUint32(offset);
    const tag = tagAt(view, offset + 4);
    if (end > view.byteLength || (tag === 'IHDR' && offset !== PNG_FIRST_CHUNK)) throw corrupt();
    if (tag === 'acTL') throw animated();
    // `IEND` has to close the file exactly; bytes after it, or a file that runs out before it,
    // lead to the error at the end.
    if (tag === 'IEND' && end === view.byteLength) return size;
    if (tag === 'IEND') break;
    offset = end;
  }
  throw corrupt();
}

const WEBP_FIRST_CHUNK = 12;
const animationFlag = 0b10;

/**
 * The chunks that hold a size; each function reads it from the data, or returns null when that is too short.
 */
const webpSizes = new Map<string, (view: DataView, data: number, length: number) => ImageSize | null>([
  [
    'VP8X',
    (view, data, length) =>
      length < 10 ? null : { width: 1 + getUint24(view, data + 4), height: 1 + getUint24(view, data + 7) },
  ],
  [
    'VP8 ',
    (view, data, length) => {
      if (length < 10) return null;
      // `getUint24` reads the lowest byte first, so in the file these bytes stand as 9d 01 2a.
      if (getUint24(view, data + 3) !== 0x2a019d) throw corrupt();
      return {
        width: view.getUint16(data + 6, true) & 0x3fff,
        height: view.getUint16(data + 8, true) & 0x3fff,
      };
    },
  ],
  [
    'VP8L',
    (view, data, length) => {
      if (length < 5) return null;
      if (view.getUint8(data) !== 0x2f) throw corrupt();
      const bits = view.getUint32(data + 1, true);
      // Two fields of 14 bits, each holding a side less one: 802,915 is 49 × 16,384 + 99, which
      // gives 100×50.
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) };
    },
  ],
]);

function measureWebp(view: DataView): ImageSize {
  // The stated length leaves out the first eight bytes, so a file of 1,000 bytes must state 992.
  if (view.getUint32(4, true) + 8 !== view.byteLength) throw corrupt();
  let size: ImageSize = { width: 0, height: 0 };
  for (let offset = WEBP_FIRST_CHUNK; offset + 8 <= view.byteLength; ) {
    const tag = tagAt(view, offset);
    const length = view.getUint32(offset + 4, true);
    const data = offset + 8;
    if (data + length > view.byteLength) throw corrupt();
    // Without the check on `length`, an empty chunk would have the byte after it read as flags.
    const isAnimated = tag === 'VP8X' && length > 0 && (view.getUint8(data) & animationFlag) !== 0;
    if (isAnimated || tag === 'ANIM' || tag === 'ANMF') throw animated();
    // Other chunks, and data too short for a size, keep the size found so far. A later size
    // replaces an earlier one, so each is checked against the limits at once.
    size = webpSizes.get(tag)?.(view, data, length) ?? size;
    assertWithinLimits(size);
    // Data at 20 with a length of 5 puts the next chunk at 26, not 25.
    offset = data + length + (length % 2); // chunks begin at even places
  }
  return size;
}

function getUint24(view: DataView, offset: number): number {
  return view.getUint16(offset, true) | (view.getUint8(offset + 2) << 16);
}

const startOfScan = 0xda;
const endOfImage = 0xd9;
/** The markers whose segment starts a frame and holds its size. */
const frameMarkers = new Set([0xc0, 0xc1, 0xc2, 0xc3, 0xc5, 0xc6, 0xc7, 0xc9, 0xca, 0xcb, 0xcd, 0xce, 0xcf]);

function measureJpeg(view: DataView): ImageSize {
  let size: ImageSize = { width: 0, height: 0 };
  for (let offset = 2; offset + 4 <= view.byteLength; ) {
    if (view.getUint8(offset) !== 0xff) throw corrupt();
    // If the file ends within this run, `getUint8` throws the RangeError that `measure`
    // translates.
    while (view.getUint8(offset) === 0xff) offset += 1; // any number of them may stand before a marker
    const marker = view.getUint8(offset);
    // Compressed data follows the start of a scan and is not divided into segments with lengths,
    // so the walk cannot go on.
    if (marker === startOfScan || marker === endOfImage) break;
    const segment = offset + 1;
    // The length counts its own two bytes, hence the minimum of 2 and the next marker at `segment
    // + length`.
    const length = view.getUint16(segment);
    if (length < 2 || segment + length > view.byteLength) throw corrupt();
    if (frameMarkers.has(marker)) {
      // Two bytes of length and one of sample precision come before the height, and the width
      // follows it.
      size = { width: view.getUint16(segment + 5), height: view.getUint16(segment + 3) };
      assertWithinLimits(size);
    }
    offset = segment + length;
  }
  return size;
}
