import { type ComponentProps, useEffect, useEffectEvent, useRef, useState } from 'react';
import { logFailure } from '../../../foundation/observability';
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
    logFailure('AudioPlayer: playback failed', error);
    onFailure();
  });
}

/** `wholeSeconds` is given while `src` is only the beginning of a file, whose own length says nothing. */
export function useAudioPlayback(
  src: string | null | undefined,
  isLoading: boolean,
  onRequestSource?: () => void,
  wholeSeconds?: number,
): AudioPlayback {
  const ref = useRef<HTMLAudioElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [wantsToPlay, setWantsToPlay] = useState(false);
  const [position, setPosition] = useState(AT_START);
  // A beginning that has been played to its end, or cannot be read: the rest is waited for.
  const [spentSrc, setSpentSrc] = useState<typeof src>(null);
  const isPartial = wholeSeconds !== undefined;
  const playable = isPartial && src === spentSrc ? null : src;

  const leftOffAt = useRef(0);
  const leaveOff = useEffectEvent(() => {
    leftOffAt.current = position.playedSeconds;
    if (isPlaying) setWantsToPlay(true);
  });
  useEffect(() => {
    const audio = ref.current;
    if (!src || !audio) return;
    if (leftOffAt.current > 0) audio.currentTime = leftOffAt.current;
    leftOffAt.current = 0;
    return () => {
      if (isPartial) leaveOff();
      else setPosition(AT_START);
      audio.pause();
      if (currentAudioElement === audio) currentAudioElement = null;
      setPlaying(false);
    };
  }, [src, isPartial]);

  useEffect(() => {
    if (!playable || !wantsToPlay || !ref.current) return;
    setWantsToPlay(false);
    start(ref.current, () => setPlaying(false));
  }, [playable, wantsToPlay]);

  useDownloadBrokeOff(isLoading, src, () => setWantsToPlay(false));

  const readPosition = (audio: HTMLAudioElement) => {
    if (knowsDuration(audio))
      setPosition({
        playedSeconds: audio.currentTime,
        progress: audio.currentTime / (wholeSeconds || audio.duration),
      });
  };
  const waitForTheRest = (wasPlaying: boolean) => {
    setSpentSrc(src);
    setPlaying(false);
    if (wasPlaying) setWantsToPlay(true);
  };

  return {
    ...position,
    isPlaying,
    isWaiting: wantsToPlay && !playable,
    toggle() {
      const audio = ref.current;
      if (!audio || !playable) {
        setWantsToPlay(!wantsToPlay);
        if (!wantsToPlay) onRequestSource?.();
      } else if (isPlaying) audio.pause();
      else start(audio, () => setPlaying(false));
    },
    seek(fraction) {
      const audio = ref.current;
      if (!audio || !knowsDuration(audio)) return;
      audio.currentTime = fraction * (wholeSeconds || audio.duration);
      readPosition(audio);
    },
    element: {
      ref,
      onPlay: () => setPlaying(true),
      onPause: () => setPlaying(false),
      // Where a beginning runs out, the element leaps to the end that the file's header names.
      onTimeUpdate: ({ currentTarget: audio }) => !(isPartial && audio.ended) && readPosition(audio),
      onError: () => isPartial && waitForTheRest(isPlaying),
      onEnded({ currentTarget }) {
        if (isPartial) return waitForTheRest(true);
        currentTarget.currentTime = 0;
        setPlaying(false);
        setPosition(AT_START);
      },
    },
  };
}
