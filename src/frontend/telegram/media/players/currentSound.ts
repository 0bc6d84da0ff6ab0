import { useSyncExternalStore } from 'react';

/** The page plays one sound at a time: the one that was started last. A paused one keeps its turn. */
let current: HTMLMediaElement | null = null;
const listeners = new Set<() => void>();

function setCurrent(media: HTMLMediaElement | null): void {
  if (media === current) return;
  current = media;
  for (const listener of [...listeners]) listener();
}

/** To be called when a sound starts. */
export function takeTurn(media: HTMLMediaElement): void {
  if (media !== current) current?.pause();
  setCurrent(media);
}

/** To be called when a sound has ended, or its player goes. */
export function endTurn(media: HTMLMediaElement): void {
  if (media === current) setCurrent(null);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The element of the sound whose turn it is: it stops when it leaves the document. */
export const useCurrentSound = () => useSyncExternalStore(subscribe, () => current);
