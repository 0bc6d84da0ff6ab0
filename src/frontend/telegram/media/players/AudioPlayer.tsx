import { formatMediaDuration } from '../../../foundation/format';
import { Pause, Play } from '../../../foundation/icons';
import { Slider, Spinner } from '../../../foundation/ui';
import styles from './AudioPlayer.module.css';
import { useAudioPlayback } from './useAudioPlayback';
import { VoiceWaveform } from './VoiceWaveform';

interface AudioPlayerProps {
  /** The URL of the file, once it is on disk. */
  src?: string | null;
  /** `src` is only the beginning of the file: playback continues in the source that replaces it. */
  isPartial?: boolean;
  /** Seconds; shown before playback. */
  duration?: number;
  title?: string;
  performer?: string;
  /** A voice note's samples, shown instead of the slider. */
  waveformData?: string;
  /** Called when play is clicked without a source; playback starts when one arrives. */
  onRequestSource?: () => void;
  loading?: boolean;
  hideScrubber?: boolean;
  /** Shown after the time. */
  timeSuffix?: string;
}

export function AudioPlayer({
  src,
  isPartial = false,
  duration = 0,
  title,
  performer,
  waveformData,
  onRequestSource,
  loading = false,
  hideScrubber = false,
  timeSuffix,
}: AudioPlayerProps) {
  const { isPlaying, isWaiting, playedSeconds, progress, toggle, seek, element } = useAudioPlayback(
    src,
    loading,
    onRequestSource,
    isPartial ? duration : undefined,
  );
  const isBusy = loading || isWaiting;
  const [action, Glyph] = isPlaying ? (['Pause', Pause] as const) : (['Play', Play] as const);
  const time = formatMediaDuration(isPlaying || playedSeconds > 0 ? playedSeconds : duration);
  const place = formatMediaDuration(playedSeconds);

  return (
    <div className={styles.player}>
      {src && <audio {...element} src={src} preload="metadata" />}
      <button
        type="button"
        className={styles.toggle}
        aria-label={isBusy ? 'Loading audio' : action}
        aria-busy={isBusy}
        onClick={toggle}
      >
        {isBusy ? <Spinner className={styles.spinner} /> : <Glyph size={20} fill="currentColor" />}
      </button>
      <div className={styles.body}>
        {title && <bdi className={styles.title}>{title}</bdi>}
        {performer && <bdi className={styles.performer}>{performer}</bdi>}
        {!hideScrubber &&
          (waveformData ? (
            <VoiceWaveform waveformData={waveformData} progress={progress} place={place} onSeek={seek} />
          ) : (
            <Slider
              aria-label="Seek"
              min={0}
              max={1}
              step={0.001}
              value={progress}
              aria-valuetext={place}
              disabled={!src}
              onChange={seek}
            />
          ))}
        <span className={styles.time}>{timeSuffix ? `${time} · ${timeSuffix}` : time}</span>
      </div>
    </div>
  );
}
