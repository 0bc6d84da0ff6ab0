/*
 * Checks which tones sound and how close together they may come, by recording the starting
 * frequencies given to a fake AudioContext.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { playNotificationTone } from './tones';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('plays only its own tones, and none on the heels of another', () => {
  const frequencies: number[] = [];
  const ignore = () => {};
  const ramps = { linearRampToValueAtTime: ignore, exponentialRampToValueAtTime: ignore };
  vi.useFakeTimers({ toFake: ['performance'] });
  vi.stubGlobal(
    'AudioContext',
    class {
      currentTime = 0;
      createGain = () => ({ gain: { ...ramps, setValueAtTime: ignore }, connect: ignore });
      createOscillator = () => ({
        frequency: { ...ramps, setValueAtTime: (hertz: number) => frequencies.push(hertz) },
        connect: ignore,
        start: ignore,
        stop: ignore,
      });
    },
  );

  // 'default' and 'none' have no segments, so they record nothing and do not start the gap; the
  // chime right after them still sounds.
  for (const tone of ['default', 'none', 'chime'] as const) playNotificationTone(tone);
  // At 299 ms the ping is dropped, and dropping it does not restart the gap, so the pop sounds at
  // exactly 300 ms.
  vi.advanceTimersByTime(299);
  playNotificationTone('ping');
  expect(frequencies).toEqual([1046.5, 1568]);
  vi.advanceTimersByTime(1);
  playNotificationTone('pop');
  expect(frequencies).toEqual([1046.5, 1568, 380]);
});
