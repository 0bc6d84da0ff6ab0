import { parseAddress, withScheme } from '../../../shared/web-address';
import type { TextWithEntities } from './entityRanges';
import { formattedTextSegments } from './segments';

const parseTarget = (text: string) => parseAddress(withScheme(text.trim()));

const normalHost = ({ hostname }: URL) =>
  hostname
    .toLowerCase()
    .replace(/\.$/, '')
    .replace(/^www\./, '');

/** Letters of other scripts can imitate a well-known host. */
const hasPunycodeLabel = ({ hostname }: URL) => /(?:^|\.)xn--/i.test(hostname);

/** Whether a link's text may mislead about its target, so that the user must confirm. */
export function isDeceptiveLinkText(displayText: string, url: string): boolean {
  const shown = displayText.trim();
  const target = parseTarget(url);
  if (shown === url.trim()) return target !== undefined && hasPunycodeLabel(target);
  if (!target || hasPunycodeLabel(target) || /\s/.test(shown)) return true;

  const claimed = parseTarget(shown);
  if (!claimed || !normalHost(claimed).includes('.')) return true;
  return normalHost(claimed) !== normalHost(target) || claimed.port !== target.port;
}

/** A preview card opens without confirmation only when the message shows a link to the same place. */
export function linkPreviewNeedsConfirm(text: TextWithEntities, previewUrl: string): boolean {
  return !formattedTextSegments(text).some(
    (segment) => segment.kind === 'link' && !isDeceptiveLinkText(segment.text, previewUrl),
  );
}
