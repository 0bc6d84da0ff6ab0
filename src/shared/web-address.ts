/** Web addresses, as people write them and as the program reads them. */

const SCHEME = /^[a-z][a-z\d+.-]*:/i;
/** "example.com:8080/x" looks as if it began with a scheme, but has none. */
const HOST_AND_PORT = /^[^/?#\s:]+:\d+(?:$|[/?#])/;
const LINK_PROTOCOLS: ReadonlySet<string> = new Set(['http:', 'https:', 'mailto:', 'tel:']);

/** The address as it is when it names a scheme, else as a secure web address. */
export function withScheme(address: string): string {
  return SCHEME.test(address) && !HOST_AND_PORT.test(address) ? address : `https://${address}`;
}

/** The parsed form of an absolute address; undefined for anything else. */
export function parseAddress(address: string): URL | undefined {
  return URL.canParse(address) ? new URL(address) : undefined;
}

/** Whether an address from a message may become a link. Which links open is the window's decision. */
export function isLinkAddress(address: string): boolean {
  return LINK_PROTOCOLS.has(parseAddress(address)?.protocol ?? '');
}
