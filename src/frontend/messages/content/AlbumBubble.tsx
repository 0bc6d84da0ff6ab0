import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Play } from '../../foundation/icons';
import { classNames } from '../../foundation/ui';
import { formattedTextOrCaption } from '../../telegram/content';
import { MessageBubble } from '../bubble';
import {
  ALBUM_WIDTH,
  type AlbumContent,
  albumCaptionMessage,
  albumItemAspectRatio,
  isAlbumContent,
  layoutAlbumRows,
} from './albumLayout';
import type { ContentInputs } from './contentProps';
import styles from './media.module.css';
import {
  fitMediaBox,
  largestPhotoSize,
  minithumbnailUrl,
  useMessageFile,
  VIDEO_FALLBACK_SIZE,
} from './mediaFrame';
import {
  FullSizeMediaDialog,
  Lightbox,
  MediaLoadingStatus,
  Placeholder,
  UnplayableVideo,
} from './mediaParts';
import { BodyText } from './textParts';
import { useVideoFile } from './useVideoFile';

/** `message` is the newest of `messages`, which are oldest first. */
export function AlbumBubble({ messages, ...props }: ContentInputs & { messages: readonly Td.message[] }) {
  const cells = messages.flatMap(({ id, content }) => (isAlbumContent(content) ? [{ id, content }] : []));
  const rows = layoutAlbumRows(cells.map(({ content }) => albumItemAspectRatio(content)));
  // The album counts as edited when any part is. It shows no reactions, as its menu offers none.
  const info = props.message.interaction_info;
  const whole = {
    ...props.message,
    edit_date: Math.max(props.message.edit_date, ...messages.map((message) => message.edit_date)),
    interaction_info: info && { ...info, reactions: undefined },
  };

  return (
    <MessageBubble {...props} message={whole} width={ALBUM_WIDTH}>
      <div className={styles.grid}>
        {rows.map(({ items, height }) => (
          <div
            key={items[0]}
            className={styles.albumRow}
            style={{ aspectRatio: `${ALBUM_WIDTH} / ${height}` }}
          >
            {items
              .map((place) => cells[place])
              .map((cell) => cell && <AlbumCell key={cell.id} content={cell.content} />)}
          </div>
        ))}
      </div>
      <BodyText
        text={formattedTextOrCaption(albumCaptionMessage(messages))}
        onMentionClick={props.onMentionClick}
      />
    </MessageBubble>
  );
}

function AlbumCell({ content }: { content: AlbumContent }) {
  const isPhoto = content._ === 'messagePhoto';
  const { minithumbnail } = isPhoto ? content.photo : content.video;
  const file = isPhoto ? largestPhotoSize(content.photo.sizes)?.photo : content.video.thumbnail?.file;
  const { url, canDownload, download } = useMessageFile(file, 'photo');
  const [failedUrl, setFailedUrl] = useState<string>();
  const [isOpen, setOpen] = useState(false);
  const source = url ?? minithumbnailUrl(minithumbnail);
  const close = () => setOpen(false);

  function open() {
    setOpen(true);
    // The placeholder stays where the picture cannot be had.
    if (!url && canDownload) download().catch(() => {});
  }

  return (
    <>
      <button
        type="button"
        className={styles.cell}
        style={{ flex: `${albumItemAspectRatio(content)} 1 0` }}
        aria-label={isPhoto ? 'View photo' : 'Play video'}
        onClick={open}
      >
        {url && url !== failedUrl ? (
          <img
            className={classNames(styles.fill, styles.crop)}
            src={url}
            alt=""
            decoding="async"
            onError={() => setFailedUrl(url)}
          />
        ) : (
          <Placeholder of={minithumbnail} />
        )}
        {!isPhoto && (
          <span className={styles.playBadge}>
            <Play size={20} />
          </span>
        )}
      </button>
      {isOpen && isPhoto && source && <FullSizeMediaDialog src={source} onClose={close} />}
      {isOpen && !isPhoto && <VideoPlayerDialog video={content.video} onClose={close} />}
    </>
  );
}

function VideoPlayerDialog({ video, onClose }: { video: Td.video; onClose: () => void }) {
  const { element, hasError, downloadProgress } = useVideoFile(video.video, 'auto');
  return (
    <Lightbox onClose={onClose}>
      {element ? (
        <video {...element} className={styles.fullSize} controls autoPlay />
      ) : (
        <div className={styles.frame} style={fitMediaBox(video, VIDEO_FALLBACK_SIZE).style}>
          {hasError ? (
            <UnplayableVideo file={video.video} />
          ) : (
            <MediaLoadingStatus
              label={`Loading video${downloadProgress > 0 ? ` ${downloadProgress}%` : '...'}`}
            />
          )}
        </div>
      )}
    </Lightbox>
  );
}
