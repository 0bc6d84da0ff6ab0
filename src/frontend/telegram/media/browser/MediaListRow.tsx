/*
 * Renders one shared file or link as a button that fills a row. A link preview, looked up for the
 * links tab alone, decides the name, origin and click action; without one the message is treated
 * as a file. The thumbnail waits until the row is visible. Opening a file goes to the viewer if
 * the caller provides one, otherwise to the system's program, whose download progress appears in
 * the row.
 */
import type * as Td from 'tdlib-types';
import { parseAddress, withScheme } from '../../../../shared/web-address';
import { formatFileSize, formatMediaDuration } from '../../../foundation/format';
import { logFailure } from '../../../foundation/observability';
import {
  documentThumbnail,
  fileExtensionBadge,
  type LinkPreviewInfo,
  mediaDisplayName,
  mediaDuration,
  mediaFileSize,
  messageLinkPreview,
  messageMediaFile,
} from '../messageMedia';
import { openLink } from '../outsideLinks';
import { formatMediaDate } from '../timeLabels';
import { useCompleteFileUrl } from '../useCompleteFileUrl';
import { useOpenWithSystem } from '../useOpenWithSystem';
import { useLazyVisible } from '../visibility';
import styles from './SharedMediaList.module.css';
import type { SharedMediaKind } from './tabs';

interface MediaListRowProps {
  item: Td.message;
  mediaType: SharedMediaKind;
  /** Without it, files open in the operating system's program. */
  onOpenViewer?: () => void;
}

const hostOf = ({ url }: LinkPreviewInfo) => parseAddress(withScheme(url))?.hostname.replace(/^www\./i, '');

function badgeOf(item: Td.message, mediaType: SharedMediaKind, link: LinkPreviewInfo | undefined): string {
  if (mediaType === 'files') return fileExtensionBadge(item) ?? 'F';
  // A missing preview, an unparsable URL and an empty host all end in undefined here and fall back
  // to "L".
  if (mediaType === 'links') return (link && hostOf(link)?.[0]?.toUpperCase()) || 'L';
  return '•';
}

function logOpenFailure(error: unknown): void {
  logFailure('MediaListRow: open failed', error);
}

/** A file or a link. */
export function MediaListRow({ item, mediaType, onOpenViewer }: MediaListRowProps) {
  const link = mediaType === 'links' ? messageLinkPreview(item) : undefined;
  const [ref, isVisible] = useLazyVisible<HTMLButtonElement>();
  // Passing undefined until the row is visible keeps a long list from requesting all its pictures
  // at once. A file's own thumbnail goes before the preview's photo.
  const imageUrl = useCompleteFileUrl(isVisible ? (documentThumbnail(item) ?? link?.photo) : undefined);
  // Hooks must run on every render, so a link passes undefined instead of skipping the call.
  const file = useOpenWithSystem(link ? undefined : messageMediaFile(item), logOpenFailure);

  const size = mediaFileSize(item);
  const duration = mediaDuration(item);
  // A file without a duration gives false, which filter(Boolean) removes below, so no stray
  // separator precedes the date.
  const origin = link ? (link.siteName ?? hostOf(link)) : duration > 0 && formatMediaDuration(duration);
  const open = link ? () => openLink(withScheme(link.url)) : (onOpenViewer ?? file.open);
  return (
    <button ref={ref} type="button" className={styles.row} onClick={open}>
      <span className={styles.lead} aria-hidden="true">
        {imageUrl ? <img src={imageUrl} alt="" /> : badgeOf(item, mediaType, link)}
      </span>
      <span className={styles.text}>
        <span className={styles.nameLine}>
          <bdi className={styles.name}>{link ? (link.title ?? link.url) : mediaDisplayName(item)}</bdi>
          {size > 0 && <span className={styles.size}>{formatFileSize(size)}</span>}
        </span>
        {link?.description && <span className={styles.description}>{link.description}</span>}
        {link?.title && <span className={styles.address}>{link.url}</span>}
        <span className={styles.nameLine}>
          <span className={styles.meta}>
            {[origin, formatMediaDate(item.date)].filter(Boolean).join(' · ')}
          </span>
          {file.isFetching && (
            <span className={styles.progress}>
              {file.progress > 0 ? `Downloading… ${Math.round(file.progress)}%` : 'Downloading…'}
            </span>
          )}
        </span>
      </span>
    </button>
  );
}
