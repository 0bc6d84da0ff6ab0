/*
 * Draws a voice note's samples as a row of bars that doubles as a seek slider. The bar heights are
 * worked out once per `waveformData`, while `progress` from the parent decides which bars are
 * marked as played. Clicks and keys become a fraction for `onSeek`; no position is kept here.
 */
import { type KeyboardEvent, type MouseEvent, useMemo } from 'react';
import { clamp } from '../../../../shared/clamp';
import styles from './AudioPlayer.module.css';
import { decodeVoiceWaveform, resampleWaveform } from './waveform';

interface VoiceWaveformProps {
  /** Telegram's packed samples, in Base64. */
  waveformData: string;
  /** 0 to 1. */
  progress: number;
  /** The time played, as a screen reader says it. */
  place: string;
  onSeek: (fraction: number) => void;
}

const BAR_MIN_PX = 3;
const BAR_RANGE_PX = 19;
/**
 * Home and End step a whole length and rely on the clamp in `seek`: End at 0.4 gives 1.4, which
 * becomes 1.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: -0.05, ArrowRight: 0.05, Home: -1, End: 1 };

export function VoiceWaveform({ waveformData, progress, place, onSeek }: VoiceWaveformProps) {
  const heights = useMemo(() => {
    const bars = resampleWaveform(decodeVoiceWaveform(waveformData));
    // At least 1, so that a silent note doesn't divide by zero. The loudest bar is 3 + 19 = 22 px
    // high.
    const loudest = Math.max(1, ...bars);
    return bars.map((bar) => BAR_MIN_PX + (bar / loudest) * BAR_RANGE_PX);
  }, [waveformData]);

  const seek = (fraction: number) => onSeek(clamp(fraction, 0, 1));
  const seekToPointer = ({ currentTarget, clientX }: MouseEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    if (width > 0) seek((clientX - left) / width);
  };
  const seekByKey = (event: KeyboardEvent) => {
    const step = KEY_STEPS[event.key];
    // Other keys keep their default action, so Tab still moves the focus.
    if (!step) return;
    event.preventDefault();
    seek(progress + step);
  };

  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Seek"
      aria-valuenow={Math.round(progress * 100)}
      aria-valuetext={place}
      className={styles.waveform}
      onClick={seekToPointer}
      onKeyDown={seekByKey}
    >
      {heights.map((height, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is nothing but its position
          key={index}
          className={styles.bar}
          data-played={index / heights.length < progress}
          style={{ height }}
        />
      ))}
    </div>
  );
}
