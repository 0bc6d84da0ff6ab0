import { useSyncExternalStore } from 'react';

/** Only one sound plays at a time: the one started last. It stays the current one while paused. */
let current: HTMLMediaElement | null = null;
const listeners = new Set<() => void>();

function setCurrent(media: HTMLMediaElement | null): void {
  if (media === current) return;
  current = media;
  for (const listener of [...listeners]) listener();
}

/** Call this when a sound starts. */
export function takeTurn(media: HTMLMediaElement): void {
  if (media !== current) current?.pause();
  setCurrent(media);
}

export const pauseCurrentSound = () => current?.pause();

/** Call this when a sound has ended or its player is unmounted. */
export function endTurn(media: HTMLMediaElement): void {
  if (media === current) setCurrent(null);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The element of the current sound. Playback stops if the element is removed from the document. */
export const useCurrentSound = () => useSyncExternalStore(subscribe, () => current);
