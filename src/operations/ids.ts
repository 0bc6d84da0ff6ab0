import { randomInt } from 'node:crypto';

const RADIX = 36;

/** The ids as trimmed strings, in order, without empty ones and duplicates. */
export function uniqueIds(ids: readonly (string | number)[] | null | undefined): string[] {
  return [...new Set((ids ?? []).map((id) => String(id).trim()))].filter(Boolean);
}

/**
 * Returns a generator of strings of `length` characters of 0-9 and a-z. They count up from a random one, so
 * that those of one generator never collide and are inserted into an index in order.
 */
export function createSuffixSource(length: number): () => string {
  const range = RADIX ** length;
  let next = randomInt(range);
  return () => (next++ % range).toString(RADIX).padStart(length, '0');
}

export const randomSuffix = (length: number): string => createSuffixSource(length)();

/** A whole number from `min` to `max`, both included; `random` gives a number from 0 up to, but not including, 1. */
export function randomIntBetween(min: number, max: number, random: () => number = Math.random): number {
  return min + Math.floor(random() * (max - min + 1));
}
