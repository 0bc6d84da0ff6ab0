/** The state of a player, and its position in the sound. */
export interface Playback {
  /** `waiting`: playback starts as soon as there is a playable source. */
  phase: 'resting' | 'waiting' | 'playing';
  playedSeconds: number;
  /** 0 to 1. */
  progress: number;
  /** A partial file that has been played to its end, or cannot be read: the player waits for the rest. */
  spentSrc: string | null;
}

type PlaybackEvent =
  | { type: 'pressed' }
  | { type: 'started' }
  | { type: 'paused' }
  | { type: 'moved'; playedSeconds: number; progress: number }
  | { type: 'ended' }
  | { type: 'ranOut'; src: string }
  /** The source is being replaced: a partial one by the whole file. */
  | { type: 'sourceGone'; wasPartial: boolean }
  /** Playback could not start, or the download of the source failed. */
  | { type: 'failed' };

const AT_START = { playedSeconds: 0, progress: 0 };

export const atRest: Playback = { ...AT_START, phase: 'resting', spentSrc: null };

export function reducePlayback(playback: Playback, event: PlaybackEvent): Playback {
  const goesOn = playback.phase === 'resting' ? 'resting' : 'waiting';
  switch (event.type) {
    case 'pressed':
      return { ...playback, phase: playback.phase === 'resting' ? 'waiting' : 'resting' };
    case 'started':
      return { ...playback, phase: 'playing' };
    case 'paused':
      // A removed source also fires `pause`, while the player already waits for the next one.
      return playback.phase === 'playing' ? { ...playback, phase: 'resting' } : playback;
    case 'moved':
      return { ...playback, playedSeconds: event.playedSeconds, progress: event.progress };
    case 'ended':
      return { ...playback, ...AT_START, phase: 'resting' };
    case 'ranOut':
      return { ...playback, phase: goesOn, spentSrc: event.src };
    case 'sourceGone':
      return event.wasPartial ? { ...playback, phase: goesOn } : atRest;
    case 'failed':
      return { ...playback, phase: 'resting' };
  }
}
