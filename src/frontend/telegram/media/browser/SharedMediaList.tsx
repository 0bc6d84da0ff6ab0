/*
 * Lists messages as rows, choosing the row by content: an inline player for audio, a round picture
 * for video notes, and MediaListRow for the rest. Players fetch their file only when the user asks
 * for playback, while the picture of a video note is requested once its row is visible. Rows are
 * memoized on the message, the kind and the callback, so the caller's onOpenViewer should keep its
 * identity between renders.
 */
import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { formatFileSize, formatMediaDuration } from '../../../foundation/format';
import { Play } from '../../../foundation/icons';
import { logFailureAs } from '../../../foundation/observability';
import { messageKey, useTelegramFile } from '../../data';
import {
  isPlayableAudio,
  isViewableDocument,
  mediaDisplayName,
  mediaDuration,
  mediaFileSize,
  messageMediaFile,
  messageThumbnail,
  minithumbnailDataUrl,
} from '../messageMedia';
import { AudioPlayer } from '../players/AudioPlayer';
import { formatMediaDate } from '../timeLabels';
import { useCompleteFileUrl } from '../useCompleteFileUrl';
import { useResolvedSenderName } from '../useResolvedSenderName';
import { useLazyVisible } from '../visibility';
import { MediaListRow } from './MediaListRow';
import styles from './SharedMediaList.module.css';
import type { SharedMediaKind } from './tabs';

interface SharedMediaListProps {
  items: readonly Td.message[];
  mediaType: SharedMediaKind;
  onOpenViewer: (message: Td.message) => void;
}

export function SharedMediaList({ items, ...row }: SharedMediaListProps) {
  return (
    <ul>
      {items.map((item) => (
        <li key={messageKey(item)} className={styles.item}>
          <Row item={item} {...row} />
        </li>
      ))}
    </ul>
  );
}

const Row = memo(function Row({
  item,
  mediaType,
  onOpenViewer,
}: Omit<SharedMediaListProps, 'items'> & { item: Td.message }) {
  const openViewer = () => onOpenViewer(item);
  // Content decides here, not mediaType: a document with an audio type such as audio/flac also
  // gets the player, even among the files.
  if (isPlayableAudio(item)) return <InlineMediaPlayerRow item={item} />;
  if (item.content._ === 'messageVideoNote') return <MediaThumbListRow item={item} onOpen={openViewer} />;
  return (
    <MediaListRow
      item={item}
      mediaType={mediaType}
      onOpenViewer={isViewableDocument(item) ? openViewer : undefined}
    />
  );
});

/** The date and the size, if known. */
function sharedMediaRowMeta(message: Td.message): string | undefined {
  // An unknown size is 0 and is left out together with its separator, so that no row shows a size
  // of zero.
  const size = mediaFileSize(message);
  return (
    [formatMediaDate(message.date), size > 0 && formatFileSize(size)].filter(Boolean).join(' · ') || undefined
  );
}

function InlineMediaPlayerRow({ item }: { item: Td.message }) {
  const file = messageMediaFile(item);
  // In manual mode the file is fetched through requestSource, which the player calls when it needs
  // a source. The url stays empty until the whole file is there.
  const { url, isDownloading, download } = useTelegramFile(file?.fileId, file?.localPath, {
    mode: 'manual',
    requireComplete: true,
  });
  const isVoice = item.content._ === 'messageVoiceNote';
  // Only a voice note is titled by its sender. Other audio passes undefined here and falls through
  // to its tags or file name.
  const senderName = useResolvedSenderName(isVoice ? item.sender_id : undefined);
  const audio = item.content._ === 'messageAudio' ? item.content.audio : undefined;
  const meta = sharedMediaRowMeta(item);

  // The failure is logged here because the player gets no promise that it could handle.
  const requestSource = () => {
    download().catch(logFailureAs('InlineMediaPlayerRow: download failed'));
  };
  return (
    <div className={styles.playerRow}>
      <AudioPlayer
        src={url}
        title={audio?.title || senderName || mediaDisplayName(item)}
        performer={audio?.performer}
        duration={mediaDuration(item)}
        loading={isDownloading && !url}
        onRequestSource={requestSource}
        hideScrubber={isVoice}
        timeSuffix={isVoice ? meta : undefined}
      />
      {!isVoice && <span className={styles.meta}>{meta}</span>}
    </div>
  );
}

function MediaThumbListRow({ item, onOpen }: { item: Td.message; onOpen: () => void }) {
  const [ref, isVisible] = useLazyVisible<HTMLButtonElement>();
  // A thumbnail that is a clip is skipped, since the address ends up in an img element. The
  // miniature stands in for it, and also for a picture that is still loading.
  const thumbnail = messageThumbnail(item);
  const url =
    useCompleteFileUrl(isVisible && !thumbnail?.isVideo ? thumbnail : undefined) ??
    minithumbnailDataUrl(item);
  // An unknown duration is 0, and the label then goes without the parentheses.
  const duration = mediaDuration(item);
  return (
    <button ref={ref} type="button" className={styles.row} onClick={onOpen}>
      <span className={styles.roundLead}>
        {url && <img src={url} alt="" />}
        <Play size={18} fill="currentColor" />
      </span>
      <span className={styles.text}>
        <span className={styles.name}>
          {duration > 0 ? `Video Message (${formatMediaDuration(duration)})` : 'Video Message'}
        </span>
        <span className={styles.meta}>{sharedMediaRowMeta(item)}</span>
      </span>
    </button>
  );
}
