/*
 * Shows one item of a list full-window and moves through the list by buttons or arrow keys. It
 * does not hold the position itself: a step reports the neighbour through onSelect, and the parent
 * answers with a new index. The picture or video is shown once its file is complete, with a
 * spinner until then. The kind of message decides which element plays or draws it.
 */
import { useEffect, useEffectEvent } from 'react';
import type * as Td from 'tdlib-types';
import { ChevronLeft, ChevronRight, Close } from '../../../foundation/icons';
import { DialogLayer, Spinner } from '../../../foundation/ui';
import { messageKey } from '../../data';
import { isVideoDocument, messageMediaFile } from '../messageMedia';
import { useCompleteFileUrl } from '../useCompleteFileUrl';
import { playVideo } from '../visibility';
import styles from './MediaViewer.module.css';

interface MediaViewerProps {
  items: readonly Td.message[];
  /** The index of the shown item. */
  index: number;
  /** The total shown by the counter; more than the items while there are more pages. */
  total: number;
  onSelect: (message: Td.message) => void;
  onClose: () => void;
}

const KEY_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/** A picture or video that fills the window. */
export function MediaViewer({ items, index, total, onSelect, onClose }: MediaViewerProps) {
  // The index must lie within items. The assertion hides a wrong one from the type checker, and
  // messageKey would then receive undefined.
  const message = items[index]!;
  const step = (distance: number) => {
    // Past either end the lookup gives undefined, so stepping stops there and does not wrap
    // around.
    const neighbour = items[index + distance];
    if (neighbour) onSelect(neighbour);
  };
  // An effect event reads the latest items and index when a key is pressed, so the listener can be
  // added once. An ordinary function in that effect would keep stepping from the first index.
  const stepByKey = useEffectEvent((event: KeyboardEvent) => {
    const distance = KEY_STEPS[event.key];
    if (!distance) return;
    // Runs even at the ends of the list, so an arrow key never also scrolls what lies beneath.
    event.preventDefault();
    step(distance);
  });
  useEffect(() => {
    window.addEventListener('keydown', stepByKey);
    return () => window.removeEventListener('keydown', stepByKey);
  }, []);

  return (
    <DialogLayer isOpen onClose={onClose} title="Media viewer" frameClassName={styles.frame}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the backdrop; Escape closes too */}
      <div
        className={styles.stage}
        onClick={(event) => {
          // Clicks on the media and buttons bubble up to here. Comparing the two targets lets only
          // a click on the bare stage close the viewer.
          if (event.target === event.currentTarget) onClose();
        }}
      >
        <button type="button" className={styles.close} aria-label="Close viewer" onClick={onClose}>
          <Close />
        </button>
        {/* At either end, one click too many hits this and not the backdrop. */}
        <span className={styles.previous} />
        {index > 0 && (
          <button
            type="button"
            className={styles.previous}
            aria-label="Previous media"
            onClick={() => step(-1)}
          >
            <ChevronLeft />
          </button>
        )}
        <SelectedMediaView key={messageKey(message)} message={message} />
        <span className={styles.next} />
        {index < items.length - 1 && (
          <button type="button" className={styles.next} aria-label="Next media" onClick={() => step(1)}>
            <ChevronRight />
          </button>
        )}
        <span className={styles.counter} aria-live="polite">{`${index + 1} / ${total}`}</span>
      </div>
    </DialogLayer>
  );
}

/**
 * The parent keys this by message, so each step mounts a new element and playback does not carry
 * over from one video to the next.
 */
function SelectedMediaView({ message }: { message: Td.message }) {
  const file = messageMediaFile(message);
  const url = useCompleteFileUrl(file);
  // Without a file there is nothing to wait for, so this comes before the spinner, which would
  // otherwise turn forever.
  if (!file) return null;
  if (!url) return <Spinner size={32} />;

  const { content } = message;
  // Videos sent as documents have another content type, so they need their own check to avoid
  // ending up as an image.
  if (content._ === 'messageVideo' || isVideoDocument(message)) {
    // biome-ignore lint/a11y/useMediaCaption: Telegram's videos come without captions
    return <video className={styles.media} src={url} controls controlsList="nodownload" />;
  }
  // The round video has no controls, so a click on it pauses and resumes.
  if (content._ === 'messageVideoNote') {
    return (
      // biome-ignore lint/a11y/useMediaCaption: Telegram's videos come without captions
      <video
        className={styles.round}
        src={url}
        aria-label="Video message"
        autoPlay
        playsInline
        onClick={({ currentTarget: video }) => (video.paused ? playVideo(video) : video.pause())}
      />
    );
  }
  // Animations stored as images, such as image/gif, fall through to the img below. One without a
  // MIME type is played as video.
  if (content._ === 'messageAnimation' && !content.animation.mime_type?.startsWith('image/')) {
    // Browsers commonly block autoplay with sound, so the video is muted.
    return <video className={styles.media} src={url} autoPlay muted loop playsInline />;
  }
  return <img className={styles.media} src={url} alt="Selected media" />;
}
