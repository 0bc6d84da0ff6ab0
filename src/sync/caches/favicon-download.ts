import decodeIco from 'decode-ico';
import sharp, { type Sharp } from 'sharp';
import { type FaviconDomains, faviconLimits, isAllowedFaviconUrl } from '../../shared/favicons';
import { readLimitedBody } from './limited-body';

const ICON_PIXELS = 64;
const MAX_REDIRECTS = 3;
const redirectStatuses: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);

/** The first bytes of the formats that are taken; null stands for any byte. */
const signatures: ReadonlyArray<readonly (number | null)[]> = [
  [137, 80, 78, 71, 13, 10, 26, 10], // PNG
  [255, 216, 255], // JPEG
  [...ascii('RIFF'), null, null, null, null, ...ascii('WEBP')],
];
const icoSignature = [0, 0, 1, 0];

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
  if (!response.ok || !response.body) {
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
  const png = await (isIco ? openLargestIcon(bytes) : sharp(bytes))
    .resize(ICON_PIXELS, ICON_PIXELS, { fit: 'fill' })
    .png()
    .toBuffer()
    .catch(() => {
      throw new Error('Invalid favicon image');
    });
  if (png.length === 0 || png.length > faviconLimits.iconBytes) throw new Error('Invalid favicon PNG');
  return png;
}

/** An ICO file holds the icon in several sizes, each a PNG or a plain bitmap. */
function openLargestIcon(bytes: Uint8Array): Sharp {
  const [largest] = decodeIco(bytes).sort((a, b) => b.width - a.width);
  if (!largest) throw new Error('Invalid favicon image');
  const { data, width, height, type } = largest;
  return type === 'png' ? sharp(data) : sharp(data, { raw: { width, height, channels: 4 } });
}

function startsWith(bytes: Uint8Array, signature: readonly (number | null)[]): boolean {
  return signature.every((byte, index) => byte === null || bytes[index] === byte);
}

function ascii(text: string): number[] {
  return [...Buffer.from(text)];
}
