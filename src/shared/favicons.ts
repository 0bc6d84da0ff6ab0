import { DAY_MS } from './time-units';
import { parseAddress } from './web-address';

/** Which icons of web sites may be asked for, and how much of them is kept. */
export const faviconLimits = {
  /** The largest download and the largest stored icon. */
  iconBytes: 512 * 1_024,
  folderBytes: 20 * 1_024 * 1_024,
  freshMs: 7 * DAY_MS,
} as const;

const MAX_ADDRESS_LENGTH = 8_192;
const MAX_HOST_LENGTH = 253;
const label = /^(?!-)[a-z0-9-]{1,63}(?<!-)$/;
/** Names that never lead to a public site. */
const privateTopLevels: ReadonlySet<string> = new Set([
  'localhost',
  'local',
  'internal',
  'lan',
  'home',
  'test',
  'invalid',
]);

/** The public host of a web address, whose icon may be asked for; null for anything else. */
export function faviconHostFromUrl(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > MAX_ADDRESS_LENGTH) return null;
  const url = parseAddress(value);
  if (!url || !['http:', 'https:'].includes(url.protocol)) return null;
  const host = url.hostname.toLowerCase().replace(/\.$/, '');
  if (host.length > MAX_HOST_LENGTH) return null;
  const labels = host.split('.');
  const topLevel = labels.at(-1)!;
  const isName = labels.every((part) => label.test(part)) && !/^\d+$/.test(topLevel); // else an IP address
  return isName && labels.length > 1 && !privateTopLevels.has(topLevel) ? host : null;
}

export interface FaviconDomains {
  /** Receives the requests for icons. */
  service: string;
  /** Holds the pictures, to which the service redirects. */
  content: string;
}

/** Whether an address belongs to the icon service, so that no redirect leads anywhere else. */
export function isAllowedFaviconUrl(address: string, { service, content }: FaviconDomains): boolean {
  const url = parseAddress(address);
  if (!url) return false;
  return (
    url.protocol === 'https:' &&
    !url.username &&
    !url.password &&
    !url.port && // the standard port, 443, reads as none
    [service, content].some((domain) => url.hostname === domain || url.hostname.endsWith(`.${domain}`))
  );
}
