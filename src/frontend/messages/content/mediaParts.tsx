/*
 * Draws the pieces that the media of a message have in common: covers for a medium that is
 * loading, waits for a download or can't be played, a named group around player controls, and the
 * dialogs for the full-size view. Progress, sizes and callbacks come in as props, and both status
 * covers use the same 1 to 99 range to decide whether a percentage is shown. UnplayableVideo alone
 * acts on a file itself, through the system's player, the save call of the preload bridge and the
 * toasts.
 */
import { type ReactNode, useContext } from 'react';
import type * as Td from 'tdlib-types';
import { formatMediaDuration } from '../../foundation/format';
import { Download } from '../../foundation/icons';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { Button, classNames, DialogLayer, ProgressBar, ToastContext } from '../../foundation/ui';
import { mediaFileRef, useOpenWithSystem } from '../../telegram/media';
import styles from './media.module.css';
import { formatDownloadSize, isUnderWay, minithumbnailUrl } from './mediaFrame';

/** The blurred preview that Telegram includes with a picture. */
export function Placeholder({ of }: { of: Td.minithumbnail | undefined }) {
  const src = minithumbnailUrl(of);
  // Without a minithumbnail, or with empty data, src is undefined and nothing is drawn. The empty
  // alt marks the preview as decoration for screen readers.
  return src && <img className={classNames(styles.fill, styles.blurred)} src={src} alt="" />;
}

interface MediaLoadingStatusProps {
  label?: string;
  /** Percent. */
  progress?: number;
}

/**
 * A progress of 0, which is also the default, or of 100 leaves the label alone; 42 adds the bar
 * and "42%".
 */
export function MediaLoadingStatus({ label = 'Loading...', progress = 0 }: MediaLoadingStatusProps) {
  return (
    <span className={styles.cover}>
      {label}
      {isUnderWay(progress) && (
        <>
          <ProgressBar className={styles.track} value={progress} label="Download progress" />
          {progress}%
        </>
      )}
    </span>
  );
}

/** Replaces a video that can't be played here, and offers to open it in the system's player. */
export function UnplayableVideo({ file }: { file: Td.file }) {
  const opener = useOpenWithSystem(mediaFileRef(file), logFailureAs('Failed to open video:'));
  const toasts = useContext(ToastContext);
  // The rejection is handled here because the button discards the promise. The toast is skipped if
  // the context provides none, but the failure is still logged.
  const save = () =>
    window.zulvo.chats.media.saveAs(file.id).catch((error) => {
      logFailure('Failed to save file:', error);
      toasts?.show({ variant: 'error', title: "Couldn't save the file" });
    });
  return (
    <div className={classNames(styles.cover, styles.failed)}>
      <span className={styles.error}>Error loading media</span>
      <span className={styles.choices}>
        <Button size="sm" variant="secondary" busy={opener.isFetching} onClick={opener.open}>
          Open
        </Button>
        <Button size="sm" variant="secondary" onClick={() => void save()}>
          Save As...
        </Button>
      </span>
    </div>
  );
}

interface PlayerGroupProps {
  kind: 'Audio' | 'Voice message' | 'Video message';
  /** Seconds. */
  duration: number;
  title?: string;
  className: string | undefined;
  children: ReactNode;
}

/** The controls of a recording. The message is read out with this group's name instead of theirs. */
export function PlayerGroup({ kind, duration, title, className, children }: PlayerGroupProps) {
  // The filter drops a missing or empty title, which would otherwise leave a stray comma in the
  // name.
  const name = [kind, title, formatMediaDuration(duration)].filter(Boolean).join(', ');
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is never narrower than its content.
    <div role="group" aria-label={name} className={className}>
      {children}
    </div>
  );
}

interface ManualDownloadOverlayProps {
  label: string;
  /** Bytes. */
  size: number | undefined;
  /** Percent. */
  progress: number;
  /**
   * Must return a promise, since the overlay attaches its own catch to it. A failure is only
   * logged there, not shown.
   */
  onDownload: () => Promise<unknown>;
}

/**
 * The percentage takes the place of the size: 1,572,864 bytes read "1.5 MB" at 0% and "40%" at
 * 40%. An unknown size leaves that text empty.
 */
export function ManualDownloadOverlay({ label, size, progress, onDownload }: ManualDownloadOverlayProps) {
  return (
    <div className={styles.cover}>
      <button
        type="button"
        className={styles.download}
        onClick={() => void onDownload().catch(logFailureAs('Failed to download media:'))}
      >
        <Download size={16} />
        {label}
      </button>
      {isUnderWay(progress) ? `${progress}%` : formatDownloadSize(size)}
    </div>
  );
}

/** Shows media as large as the window allows. */
export function Lightbox({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  return (
    <DialogLayer
      isOpen
      title="Media"
      description="The media at full size"
      overlayClassName={styles.backdrop}
      frameClassName={styles.lightbox}
      onClose={onClose}
    >
      {children}
    </DialogLayer>
  );
}

/**
 * The picture itself is a button, so a click on it closes the dialog just as the lightbox's own
 * onClose does.
 */
export function FullSizeMediaDialog({ src, onClose }: { src: string; onClose: () => void }) {
  return (
    <Lightbox onClose={onClose}>
      <button type="button" className={styles.zoomOut} onClick={onClose}>
        <img className={styles.fullSize} src={src} alt="Full size media" />
      </button>
    </Lightbox>
  );
}
