/*
 * Shows several photos and videos as one bubble: a grid of cells with a single caption below.
 * AlbumBubble turns the messages into cells and has the rows laid out from their aspect ratios.
 * Each cell loads its own preview and keeps its own open state, and a click opens either the
 * full-size picture or a video player.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Play } from '../../foundation/icons';
import { classNames } from '../../foundation/ui';
import { formattedTextOrCaption } from '../../telegram/content';
import { resolveMessageId } from '../../telegram/data';
import {
  type AlbumContent,
  albumCaptionMessage,
  albumPartProps,
  isAlbumContent,
  MessageBubble,
} from '../bubble';
import { ALBUM_WIDTH, albumItemAspectRatio, layoutAlbumRows } from './albumLayout';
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
import { BodyText, quoteIn } from './textParts';
import { useVideoFile } from './useVideoFile';

export function AlbumBubble(props: ContentInputs & { album: readonly Td.message[] }) {
  const { album } = props;
  // Messages that are neither photo nor video are dropped here, so a position in cells can differ
  // from the one in album.
  const cells = album.flatMap((message) =>
    isAlbumContent(message.content) ? [{ id: resolveMessageId(message), content: message.content }] : [],
  );
  // The items of a row are positions in cells, not message ids, which is why they are looked up
  // again when the row is drawn.
  const rows = layoutAlbumRows(cells.map(({ content }) => albumItemAspectRatio(content)));

  return (
    <MessageBubble {...props} quote={quoteIn(props)} width={ALBUM_WIDTH}>
      <div className={styles.grid}>
        {rows.map(({ items, height }) => (
          <div
            key={items[0]}
            className={styles.albumRow}
            style={{ aspectRatio: `${ALBUM_WIDTH} / ${height}` }}
          >
            {items.map((place) => cells[place]).map((cell) => cell && <AlbumCell key={cell.id} {...cell} />)}
          </div>
        ))}
      </div>
      <BodyText
        text={formattedTextOrCaption(albumCaptionMessage(album))}
        onMentionClick={props.onMentionClick}
      />
    </MessageBubble>
  );
}

/**
 * The flex value shares out the width of a row by aspect ratio, which gives its cells equal
 * heights: ratios of 1.5 and 0.5 take three quarters and one quarter of the space.
 */
function AlbumCell({ id, content }: { id: number; content: AlbumContent }) {
  const isPhoto = content._ === 'messagePhoto';
  const { minithumbnail } = isPhoto ? content.photo : content.video;
  // A video's cell loads only the thumbnail. Where there is no such file, the placeholder made
  // from the minithumbnail is shown.
  const file = isPhoto ? largestPhotoSize(content.photo.sizes)?.photo : content.video.thumbnail?.file;
  const { url, canDownload, download } = useMessageFile(file, 'photo');
  // Holds the URL that failed and not a mere flag, so that a different URL is tried again.
  const [failedUrl, setFailedUrl] = useState<string>();
  const [isOpen, setOpen] = useState(false);
  // Lets the photo dialog open with the tiny preview while the real picture is still loading. With
  // neither of them, isOpen stays set and the dialog appears as soon as there is a source.
  const source = url ?? minithumbnailUrl(minithumbnail);
  const close = () => setOpen(false);

  function open() {
    setOpen(true);
    // If the picture can't be loaded, the placeholder stays.
    if (!url && canDownload) download().catch(() => {});
  }

  return (
    <>
      <button
        type="button"
        {...albumPartProps(id)}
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

/**
 * Mounted only while the dialog is open, so the video file itself is not requested for a cell that
 * nobody has clicked. At a progress of 0 the label ends in dots; at 40 it reads "Loading video
 * 40%".
 */
function VideoPlayerDialog({ video, onClose }: { video: Td.video; onClose: () => void }) {
  const { element, hasError, downloadProgress } = useVideoFile(video.video, 'auto');
  return (
    <Lightbox onClose={onClose}>
      {element ? (
        <video {...element} className={styles.fullSize} controls controlsList="nodownload" autoPlay />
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
