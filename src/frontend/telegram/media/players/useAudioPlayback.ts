import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { errorName } from '../../../../shared/error-text';
import { rendererLog } from '../../../foundation/observability';
import { useDownloadBrokeOff } from '../useDownloadBrokeOff';

export interface AudioPlayback {
  isPlaying: boolean;
  /** Play was pressed, and the source has not come yet. */
  isWaiting: boolean;
  playedSeconds: number;
  /** 0 to 1. */
  progress: number;
  toggle(): void;
  seek(fraction: number): void;
  /** What the audio element of the source needs. */
  element: ComponentProps<'audio'>;
}

/** The page plays one sound at a time: the one that was started last. */
let currentAudioElement: HTMLAudioElement | null = null;

const AT_START = { playedSeconds: 0, progress: 0 };

const knowsDuration = (audio: HTMLAudioElement) => Number.isFinite(audio.duration) && audio.duration > 0;

function start(audio: HTMLAudioElement, onFailure: () => void): void {
  if (currentAudioElement !== audio) currentAudioElement?.pause();
  currentAudioElement = audio;
  audio.play().catch((error: unknown) => {
    // A pause that overtakes the start is no failure.
    if (error instanceof DOMException && error.name === 'AbortError') return;
    rendererLog.error('AudioPlayer: playback failed', { errorName: errorName(error) });
    onFailure();
  });
}

export function useAudioPlayback(
  src: string | null | undefined,
  isLoading: boolean,
  onRequestSource?: () => void,
): AudioPlayback {
  const ref = useRef<HTMLAudioElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [wantsToPlay, setWantsToPlay] = useState(false);
  const [position, setPosition] = useState(AT_START);

  useEffect(() => {
    const audio = ref.current;
    if (!src || !audio) return;
    return () => {
      audio.pause();
      if (currentAudioElement === audio) currentAudioElement = null;
      setPlaying(false);
      setPosition(AT_START);
    };
  }, [src]);

  useEffect(() => {
    if (!src || !wantsToPlay || !ref.current) return;
    setWantsToPlay(false);
    start(ref.current, () => setPlaying(false));
  }, [src, wantsToPlay]);

  useDownloadBrokeOff(isLoading, src, () => setWantsToPlay(false));

  const readPosition = (audio: HTMLAudioElement) => {
    if (knowsDuration(audio))
      setPosition({ playedSeconds: audio.currentTime, progress: audio.currentTime / audio.duration });
  };

  return {
    ...position,
    isPlaying,
    isWaiting: wantsToPlay && !src,
    toggle() {
      const audio = ref.current;
      if (!audio) {
        setWantsToPlay(!wantsToPlay);
        if (!wantsToPlay) onRequestSource?.();
      } else if (isPlaying) audio.pause();
      else start(audio, () => setPlaying(false));
    },
    seek(fraction) {
      const audio = ref.current;
      if (!audio || !knowsDuration(audio)) return;
      audio.currentTime = fraction * audio.duration;
      readPosition(audio);
    },
    element: {
      ref,
      onPlay: () => setPlaying(true),
      onPause: () => setPlaying(false),
      onTimeUpdate: ({ currentTarget }) => readPosition(currentTarget),
      onEnded({ currentTarget }) {
        currentTarget.currentTime = 0;
        setPlaying(false);
        setPosition(AT_START);
      },
    },
  };
}
