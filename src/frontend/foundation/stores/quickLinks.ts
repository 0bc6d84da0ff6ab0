import { parseAddress } from '../../../shared/web-address';

/** The rules for a workspace's quick links. */

/** Characters. */
export const QUICK_LINK_TEXT_MAX = 60;
/** Characters. */
export const QUICK_LINK_DESCRIPTION_MAX = 100;

const STARTS_WITH_SCHEME = /^[a-z][a-z\d+.-]*:/i;

/** The normalised web address for the entered text; null if it is not one. */
export function normalizeQuickLinkUrl(text: string): string | null {
  const trimmed = text.trim();
  if (!trimmed || /\s/.test(trimmed)) return null;
  const url = parseAddress(STARTS_WITH_SCHEME.test(trimmed) ? trimmed : `https://${trimmed}`);
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return null;
  return url.hostname.includes('.') || url.hostname === 'localhost' ? url.href : null;
}

export function quickLinkHostname(url: string): string | null {
  return parseAddress(url)?.hostname || null;
}

export function newQuickLinkId(): string {
  return (
    crypto.randomUUID?.() ?? `ql-${Date.now()}-${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}`
  );
}

export function quickLinkLabel(link: { displayText: string; url: string }): string {
  return link.displayText.trim() || link.url;
}
