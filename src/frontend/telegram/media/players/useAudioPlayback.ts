import { type ComponentProps, useEffect, useEffectEvent, useReducer, useRef } from 'react';
import { logFailure } from '../../../foundation/observability';
import { useDownloadBrokeOff } from '../useDownloadBrokeOff';
import { endTurn, takeTurn } from './currentSound';
import { atRest, type Playback, reducePlayback } from './playback';

interface AudioPlayback extends Pick<Playback, 'playedSeconds' | 'progress'> {
  isPlaying: boolean;
  /** Play was clicked, but there is no source yet. */
  isWaiting: boolean;
  toggle(): void;
  seek(fraction: number): void;
  /** Props for the audio element of the source. */
  element: ComponentProps<'audio'>;
}

const knowsDuration = (audio: HTMLAudioElement) => Number.isFinite(audio.duration) && audio.duration > 0;

/** Pass `wholeSeconds` while `src` is only the beginning of a file, whose own duration is not meaningful. */
export function useAudioPlayback(
  src: string | null | undefined,
  isLoading: boolean,
  onRequestSource?: () => void,
  wholeSeconds?: number,
): AudioPlayback {
  const ref = useRef<HTMLAudioElement>(null);
  const [playback, dispatch] = useReducer(reducePlayback, atRest);
  const { phase, playedSeconds, progress } = playback;
  const isPartial = wholeSeconds !== undefined;
  const playable = isPartial && src === playback.spentSrc ? null : src;

  const goOnAtPosition = useEffectEvent((audio: HTMLAudioElement) => {
    if (playedSeconds > 0) audio.currentTime = playedSeconds;
  });
  useEffect(() => {
    const audio = ref.current;
    if (!src || !audio) return;
    goOnAtPosition(audio);
    return () => {
      dispatch({ type: 'sourceGone', wasPartial: isPartial });
      audio.pause();
      endTurn(audio);
    };
  }, [src, isPartial]);

  useEffect(() => {
    const audio = ref.current;
    if (phase !== 'waiting' || !playable || !audio) return;
    takeTurn(audio);
    audio.play().catch((error: unknown) => {
      // A pause that interrupts the start is not an error.
      if (error instanceof DOMException && error.name === 'AbortError') return;
      logFailure('AudioPlayer: playback failed', error);
      dispatch({ type: 'failed' });
    });
  }, [phase, playable]);

  useDownloadBrokeOff(isLoading, src, () => dispatch({ type: 'failed' }));

  const readPosition = (audio: HTMLAudioElement) => {
    if (!knowsDuration(audio)) return;
    const { currentTime, duration } = audio;
    dispatch({
      type: 'moved',
      playedSeconds: currentTime,
      progress: currentTime / (wholeSeconds || duration),
    });
  };
  const waitForTheRest = () => src && dispatch({ type: 'ranOut', src });

  return {
    playedSeconds,
    progress,
    isPlaying: phase === 'playing',
    isWaiting: phase === 'waiting' && !playable,
    toggle() {
      if (phase === 'playing') return ref.current?.pause();
      dispatch({ type: 'pressed' });
      if (phase === 'resting' && !playable) onRequestSource?.();
    },
    seek(fraction) {
      const audio = ref.current;
      if (!audio || !knowsDuration(audio)) return;
      audio.currentTime = fraction * (wholeSeconds || audio.duration);
      readPosition(audio);
    },
    element: {
      ref,
      onPlay: () => dispatch({ type: 'started' }),
      // `pause` also fires when a sound has ended.
      onPause: ({ currentTarget: audio }) => !audio.ended && dispatch({ type: 'paused' }),
      // At the end of a partial file, the element jumps to the end given in the file's header.
      onTimeUpdate: ({ currentTarget: audio }) => !(isPartial && audio.ended) && readPosition(audio),
      onError: () => isPartial && waitForTheRest(),
      onEnded({ currentTarget: audio }) {
        if (isPartial) return waitForTheRest();
        endTurn(audio);
        audio.currentTime = 0;
        dispatch({ type: 'ended' });
      },
    },
  };
}
