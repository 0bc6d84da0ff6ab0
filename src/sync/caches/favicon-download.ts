import decodeIco from 'decode-ico';
import type { SharpInput, SharpOptions } from 'sharp';
import { type FaviconDomains, faviconLimits, isAllowedFaviconUrl } from '../../shared/favicons';
import { readLimitedBody } from './limited-body';

const ICON_PIXELS = 64;
const MAX_REDIRECTS = 3;
const redirectStatuses: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);

const pngSignature = [137, 80, 78, 71, 13, 10, 26, 10];
/** The first bytes of the formats that are taken; null stands for any byte. */
const signatures: ReadonlyArray<readonly (number | null)[]> = [
  pngSignature,
  [255, 216, 255], // JPEG
  [...ascii('RIFF'), null, null, null, null, ...ascii('WEBP')],
];
const icoSignature = [0, 0, 1, 0];
const ICO_HEADER_BYTES = 6;
const ICO_ENTRY_BYTES = 16;
/** The largest side of a picture in an ICO file; its list writes that as 0. */
const MAX_ICO_PIXELS = 256;

/** The icon of a site as a small PNG, from the public icon service. */
export async function fetchFavicon(
  host: string,
  domains: FaviconDomains,
  signal: AbortSignal,
): Promise<Uint8Array> {
  const first = new URL(`https://${domains.service}/s2/favicons`);
  first.searchParams.set('domain', host);
  first.searchParams.set('sz', String(ICON_PIXELS));
  const response = await follow(first.href, domains, signal);
  const announcedBytes = Number(response.headers.get('content-length'));
  if (!response.ok || !response.body || announcedBytes > faviconLimits.iconBytes) {
    await response.body?.cancel();
    throw new Error('Invalid favicon response');
  }
  return normalizeIcon(await readLimitedBody(response, faviconLimits.iconBytes, 'Favicon too large'));
}

async function follow(first: string, domains: FaviconDomains, signal: AbortSignal): Promise<Response> {
  let address = first;
  for (let redirects = 0; ; redirects++) {
    if (!isAllowedFaviconUrl(address, domains)) throw new Error('Invalid favicon provider');
    const response = await fetch(address, { redirect: 'manual', credentials: 'omit', signal });
    if (!redirectStatuses.has(response.status)) return response;
    await response.body?.cancel();
    const location = response.headers.get('location');
    if (!location || redirects === MAX_REDIRECTS) throw new Error('Invalid favicon redirect');
    address = new URL(location, address).href;
  }
}

export async function normalizeIcon(bytes: Uint8Array): Promise<Uint8Array> {
  const isIco = startsWith(bytes, icoSignature);
  if (!isIco && !signatures.some((signature) => startsWith(bytes, signature))) {
    throw new Error('Unsupported favicon format');
  }
  const { default: sharp } = await import('sharp'); // a program that starts needs no pictures yet
  let png: Buffer;
  try {
    const [data, options] = isIco ? openLargestIcon(bytes) : [bytes];
    png = await sharp(data, options).resize(ICON_PIXELS, ICON_PIXELS, { fit: 'fill' }).png().toBuffer();
  } catch (cause) {
    throw new Error('Invalid favicon image', { cause });
  }
  if (png.length === 0 || png.length > faviconLimits.iconBytes) throw new Error('Invalid favicon PNG');
  return png;
}

/**
 * An ICO file holds the icon in several sizes, each a PNG or a plain bitmap. The decoder unpacks all that are listed,
 * in the main process, and a small file can list gigabytes of them: it is shown the largest alone.
 */
function openLargestIcon(bytes: Uint8Array): [data: SharpInput, options?: SharpOptions] {
  // A copy in memory of its own: the decoder reads past the end of a buffer that shares its memory with others.
  const file = Buffer.from(new Uint8Array(bytes).buffer);
  const entries = Array.from({ length: file.readUInt16LE(4) }, (_, index) => {
    const start = ICO_HEADER_BYTES + index * ICO_ENTRY_BYTES;
    return { start, pixels: file.readUInt8(start) || MAX_ICO_PIXELS, offset: file.readUInt32LE(start + 12) };
  });
  const [entry] = entries.sort((a, b) => b.pixels - a.pixels);
  if (!entry || !isIconSized(file.subarray(entry.offset))) throw new Error('No usable picture in the icon');
  file.copyWithin(ICO_HEADER_BYTES, entry.start, entry.start + ICO_ENTRY_BYTES).writeUInt16LE(1, 4);
  const { data, width, height, type } = decodeIco(file)[0]!;
  return type === 'png' ? [data] : [data, { raw: { width, height, channels: 4 } }];
}

/** A bitmap names its own size, with twice the height: colours, then the mask. A PNG is left to the image library. */
function isIconSized(picture: Buffer): boolean {
  if (startsWith(picture, pngSignature)) return true;
  return picture.readUInt32LE(4) <= MAX_ICO_PIXELS && picture.readUInt32LE(8) <= 2 * MAX_ICO_PIXELS;
}

function startsWith(bytes: Uint8Array, signature: readonly (number | null)[]): boolean {
  return signature.every((byte, index) => byte === null || bytes[index] === byte);
}

function ascii(text: string): number[] {
  return [...Buffer.from(text)];
}
