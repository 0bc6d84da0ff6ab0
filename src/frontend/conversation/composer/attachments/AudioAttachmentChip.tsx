/*
 * Plays an attached audio file through a hidden audio element, with a button, a slider and a time
 * beside it. The button and slider act on the element, and its events bring the playing state,
 * position and length back into React state.
 */
import { useRef, useState } from 'react';
import { formatMediaDuration } from '../../../foundation/format';
import { Pause, Play } from '../../../foundation/icons';
import { Slider } from '../../../foundation/ui';
import type { ComposerAttachment } from '../../../telegram/content';
import { useFreshFileUrl } from './AttachmentPreviewOverlay';
import styles from './AttachmentTray.module.css';

/** An attached audio file, which can be played before it is sent. */
export function AudioAttachmentChip({ file }: { file: ComposerAttachment }) {
  const url = useFreshFileUrl(file.path);
  const audio = useRef<HTMLAudioElement>(null);
  // In seconds; 0 until the metadata has loaded, and also if the element reports a length that is
  // not finite.
  const [duration, setDuration] = useState(0);
  const [played, setPlayed] = useState(0);
  const [isPlaying, setIsPlaying] = useState(false);

  // Success sets no state here, because `onPlay` and `onPause` do. A rejected `play()` may already
  // have fired `onPlay` without a later pause, so the catch resets the button.
  function toggle() {
    if (isPlaying) audio.current?.pause();
    // A file that cannot be played here can still be sent; its time stays at 0:00.
    else audio.current?.play().catch(() => setIsPlaying(false));
  }

  // Sets the state at once, so the slider does not wait for the next time update. At the end of
  // the file it rewinds to 0.
  function seek(seconds: number) {
    if (audio.current) audio.current.currentTime = seconds;
    setPlayed(seconds);
  }

  // For a file of 75.6 seconds, the slider runs to 75 and the time shows the full length; 12.4
  // seconds in, the slider is at 12 and the time shows the position, even when paused.
  return (
    <div className={styles.chip}>
      {/* biome-ignore lint/a11y/useMediaCaption: the user's own file, which comes without captions. */}
      <audio
        ref={audio}
        src={url}
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) =>
          setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
        onTimeUpdate={({ currentTarget }) => setPlayed(currentTarget.currentTime)}
        onPlay={() => setIsPlaying(true)}
        onPause={() => setIsPlaying(false)}
        onEnded={() => seek(0)}
      />
      <button
        type="button"
        className={styles.glyph}
        aria-label={`${isPlaying ? 'Pause' : 'Play'} ${file.fileName}`}
        onClick={toggle}
      >
        {isPlaying ? <Pause size={18} /> : <Play size={18} />}
      </button>
      <div className={styles.details}>
        <span className={styles.name} title={file.fileName}>
          {file.fileName}
        </span>
        <div className={styles.track}>
          <Slider
            aria-label={`Seek ${file.fileName}`}
            max={Math.floor(duration)}
            value={Math.floor(played)}
            onChange={seek}
          />
          <span className={styles.note}>
            {formatMediaDuration(isPlaying || played > 0 ? played : duration)}
          </span>
        </div>
      </div>
    </div>
  );
}
