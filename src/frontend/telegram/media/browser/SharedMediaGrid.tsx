/*
 * Lays out messages as a grid of picture buttons and hands the message of a clicked tile to the
 * caller. Each tile finds its own thumbnail and asks for the file's address only once it is
 * visible or the file is already on disk. Tiles are memoized, so an onItemClick with a new
 * identity renders all of them again.
 */
import { memo, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { Play } from '../../../foundation/icons';
import { Spinner } from '../../../foundation/ui';
import { messageKey } from '../../data';
import { messageThumbnail, minithumbnailDataUrl } from '../messageMedia';
import { useCompleteFileUrl } from '../useCompleteFileUrl';
import { playVideo, useLazyVisible } from '../visibility';
import styles from './SharedMediaGrid.module.css';

interface SharedMediaGridProps {
  items: readonly Td.message[];
  /** Used with the position as the tiles' accessible name. */
  title: string;
  onItemClick: (message: Td.message) => void;
}

export function SharedMediaGrid({ items, title, onItemClick }: SharedMediaGridProps) {
  return (
    <div className={styles.grid}>
      {items.map((message, index) => (
        <MediaThumbTile
          key={messageKey(message)}
          message={message}
          alt={`${title} ${index + 1}`}
          onClick={onItemClick}
        />
      ))}
    </div>
  );
}

interface MediaThumbTileProps {
  message: Td.message;
  alt: string;
  onClick: (message: Td.message) => void;
}

/** The thumbnail is downloaded only when the tile is near the view. */
const MediaThumbTile = memo(function MediaThumbTile({ message, alt, onClick }: MediaThumbTileProps) {
  const [ref, isVisible] = useLazyVisible<HTMLButtonElement>();
  // Stays null while the tile shows a still picture, a spinner or an icon, which makes both
  // pointer handlers do nothing there.
  const clip = useRef<HTMLVideoElement>(null);
  const thumbnail = messageThumbnail(message);
  const url = useCompleteFileUrl(isVisible || thumbnail?.localPath ? thumbnail : undefined);

  // Goes from best to worst: the clip or picture, then the blurred miniature. Without either, a
  // spinner means that a thumbnail exists but has no address yet, and the play icon that the
  // message has none.
  const picture = () => {
    if (url && thumbnail?.isVideo)
      return <video ref={clip} src={url} muted loop playsInline preload="metadata" />;
    if (url) return <img src={url} alt="" loading="lazy" draggable={false} />;
    const blurredUrl = minithumbnailDataUrl(message);
    if (blurredUrl) return <img className={styles.blurred} src={blurredUrl} alt="" />;
    return thumbnail ? <Spinner /> : <Play />;
  };
  return (
    <button
      ref={ref}
      type="button"
      className={styles.tile}
      aria-label={alt}
      onClick={() => onClick(message)}
      onPointerEnter={() => clip.current && playVideo(clip.current)}
      onPointerLeave={() => clip.current?.pause()}
    >
      {picture()}
    </button>
  );
});
