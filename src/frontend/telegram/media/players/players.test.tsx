/*
 * Tests the audio player through its rendered buttons, times and audio element, and the waveform
 * functions by direct calls. The faked `play` and `pause` only fire their events, from which the
 * player takes its state. Time doesn't advance by itself, so the tests set `currentTime` and
 * `duration` and fire the time and end events.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { scriptBridge } from '../../../foundation/testing';
import { AudioPlayer } from './AudioPlayer';
import { decodeVoiceWaveform, resampleWaveform } from './waveform';

scriptBridge();

// The simulated document can't play media, so playback is faked.
beforeEach(() => {
  // Async because the player calls `catch` on the returned promise. The event is still dispatched
  // synchronously, before `play` returns.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    this.dispatchEvent(new Event('play'));
  });
  // This fires even if nothing was playing, which the player ignores unless its phase is
  // `playing`.
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(function (this: HTMLMediaElement) {
    this.dispatchEvent(new Event('pause'));
  });
});

const buttonNames = () => screen.getAllByRole('button').map((button) => button.getAttribute('aria-label'));

it('plays one sound at a time', () => {
  render(
    <>
      <AudioPlayer src="a.ogg" />
      <AudioPlayer src="b.ogg" />
    </>,
  );
  const [first, second] = screen.getAllByRole('button');
  fireEvent.click(first!);
  expect(buttonNames()).toEqual(['Pause', 'Play']);
  fireEvent.click(second!);
  expect(buttonNames()).toEqual(['Play', 'Pause']);
});

// The first press asks for a source and waits; the second cancels the waiting without asking
// again, so there is one request in both cases.
it.each([
  [1, 'Pause'],
  [2, 'Play'],
])('after %i presses without a source, shows "%s" when it arrives', (presses, name) => {
  const onRequestSource = vi.fn();
  const { rerender } = render(<AudioPlayer onRequestSource={onRequestSource} />);
  for (let press = 0; press < presses; press += 1) fireEvent.click(screen.getByRole('button'));
  expect(onRequestSource).toHaveBeenCalledOnce();
  rerender(<AudioPlayer src="a.ogg" />);
  expect(buttonNames()).toEqual([name]);
});

it('stops waiting when the download breaks off, and asks again at the next press', () => {
  const onRequestSource = vi.fn();
  const { rerender } = render(<AudioPlayer onRequestSource={onRequestSource} />);
  fireEvent.click(screen.getByRole('button'));
  // Loading that starts and stops without bringing a `src` is what a broken download looks like to
  // the player.
  rerender(<AudioPlayer loading onRequestSource={onRequestSource} />);
  rerender(<AudioPlayer onRequestSource={onRequestSource} />);
  expect(buttonNames()).toEqual(['Play']);
  fireEvent.click(screen.getByRole('button'));
  expect(onRequestSource).toHaveBeenCalledTimes(2);
});

it('shows the played time, and the whole duration again at the end', () => {
  const { container } = render(<AudioPlayer src="a.ogg" duration={100} timeSuffix="1 KB" waveformData="!" />);
  const audio = container.querySelector('audio')!;
  // Seeking does nothing until the element has a finite duration above 0.
  Object.defineProperty(audio, 'duration', { value: 100 });
  // One key press is a step of 0.05, so 0.05 of 100 seconds gives 0:05. The undecodable waveform
  // is drawn flat but still seeks.
  fireEvent.keyDown(screen.getByRole('slider'), { key: 'ArrowRight' });
  expect(container.textContent).toBe('0:05 · 1 KB');
  fireEvent.ended(audio);
  expect(container.textContent).toBe('1:40 · 1 KB');
});

it.each([
  ['while it plays', false],
  ['after it has run out', true],
])('goes on in the whole file where the beginning left off, when that comes %s', (_when, hasRunOut) => {
  const { container, rerender } = render(<AudioPlayer src="part" isPartial duration={100} />);
  const audio = container.querySelector('audio')!;
  // The beginning lasts 10 seconds of the whole 100, so the two durations can't be confused
  // unnoticed.
  Object.defineProperty(audio, 'duration', { value: 10 });
  fireEvent.click(screen.getByRole('button'));
  audio.currentTime = 10;
  fireEvent.timeUpdate(audio);
  if (hasRunOut) {
    // Imitates the jump to the end given in the file's header. Because `ended` is set, this time
    // update is ignored and the remembered position stays 10.
    audio.currentTime = 100;
    Object.defineProperty(audio, 'ended', { value: true });
    fireEvent.timeUpdate(audio);
    fireEvent.ended(audio);
  }
  expect(buttonNames()).toEqual([hasRunOut ? 'Loading audio' : 'Pause']);

  audio.currentTime = 0; // as a browser does for a new source
  rerender(<AudioPlayer src="whole.ogg" duration={100} />);
  // The audio element stays the same across the change of source, so its position must be put back
  // from 0 to 10 before playback goes on.
  expect([...buttonNames(), audio.currentTime]).toEqual(['Pause', 10]);
});

it('unpacks five-bit samples across bytes and averages them into bars', () => {
  const samples = [1, 31, 0, 17, 8, 30, 5, 22];
  // Starting from the last sample leaves the first in the lowest bits. Eight samples of 5 bits
  // fill 40 bits, or 5 bytes; the second sample, 31, is split between the first two.
  const bits = samples.reduceRight((packed, sample) => (packed << 5n) | BigInt(sample), 0n);
  const bytes = [0n, 8n, 16n, 24n, 32n].map((shift) => Number((bits >> shift) & 255n));
  expect(decodeVoiceWaveform(btoa(String.fromCharCode(...bytes)))).toEqual(samples);
  // Each bar averages two samples: (1 + 31) / 2 = 16, then (0 + 17) / 2 = 8.5.
  expect(resampleWaveform(samples, 4)).toEqual([16, 8.5, 19, 13.5]);
  expect(resampleWaveform(decodeVoiceWaveform('not Base64!'))).toEqual(Array(48).fill(3));
});
