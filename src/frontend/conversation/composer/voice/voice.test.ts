/*
 * Tests the recorder's life cycle and the waveform's arithmetic without a real microphone.
 * `createRecorder` puts a manual clock and mock functions in place of the recorder's parts, so a
 * test decides when time passes, when the microphone is granted and when it is gone.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../../shared/concurrency';
import { deferred } from '../../../foundation/testing';
import type { Recording } from './microphone';
import { VoiceRecorder } from './voiceRecorder';
import { encodeVoiceWaveform, waveformLevels } from './waveform';

/**
 * `unplug` resolves the recording's `ended` promise, which is how the recorder learns that the
 * microphone has stopped.
 */
function createRecorder() {
  const ended = deferred<void>();
  const recording = { ended: ended.promise, finish: async () => new Blob(['sound']), discard: vi.fn() };
  const parts = {
    clock: new ManualClock(),
    openMicrophone: vi.fn(async (): Promise<Recording> => recording),
    store: vi.fn(async () => ({ filePath: '/voice.ogg', waveform: Promise.resolve('AA==') })),
    onError: vi.fn(),
    onDisconnected: vi.fn(),
  };
  return { ...parts, recording, unplug: ended.resolve, recorder: new VoiceRecorder(parts) };
}

// Durations are rounded down: 900 ms count as 0 seconds and give no note, 1200 ms count as 1.
it.each([
  [900, null],
  [1200, { filePath: '/voice.ogg', waveform: Promise.resolve('AA=='), duration: 1 }],
])('ends a recording of %i ms', async (ms, note) => {
  const { recorder, clock, unplug, onDisconnected } = createRecorder();
  await recorder.startRecording();
  await clock.advance(ms);
  expect(recorder.state.getState()).toEqual({ isRecording: true, duration: note?.duration ?? 0 });
  expect(await recorder.stopRecording()).toEqual(note);
  expect(clock.pending).toBe(0);
  // `ended` also resolves after an ordinary stop, and that must not be reported as a lost
  // microphone.
  unplug();
  await clock.advance(0);
  expect(onDisconnected).not.toHaveBeenCalled();
});

it('tells that the microphone is gone while it records', async () => {
  const { recorder, unplug, onDisconnected } = createRecorder();
  await recorder.startRecording();
  unplug();
  await vi.waitFor(() => expect(onDisconnected).toHaveBeenCalledTimes(1));
});

it('closes a microphone that is granted only after the user has left', async () => {
  const { recorder, openMicrophone, recording } = createRecorder();
  const granted = deferred<Recording>();
  // The request stays open until `granted` is resolved, so the cancellation falls between asking
  // and getting.
  openMicrophone.mockReturnValue(granted.promise);
  const starting = recorder.startRecording();
  recorder.cancelRecording();
  granted.resolve(recording);
  expect(await starting).toBe(false);
  expect(recording.discard).toHaveBeenCalled();
});

it('tells of a missing or refused microphone and of a note that could not be stored', async () => {
  const { recorder, openMicrophone, store, onError, clock } = createRecorder();
  openMicrophone.mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
  openMicrophone.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  store.mockRejectedValue(new Error('disk full'));
  // The first two attempts use up the two rejections; the third gets the default microphone and
  // leaves a recording running.
  for (let attempt = 1; attempt <= 3; attempt++) await recorder.startRecording();
  await clock.advance(2000);
  expect(await recorder.stopRecording()).toBeNull();
  expect(onError.mock.calls.flat()).toEqual([
    'No microphone found',
    'Microphone access denied',
    "Couldn't save the voice message.",
  ]);
});

it('packs the loudness of a sound into five bits a bar', () => {
  // Seven samples in three bars make sections of two, so the 9 at the end is left out. The means
  // 0.5, 0 and 0.25 are divided by the loudest, 0.5.
  const levels = waveformLevels(new Float32Array([0.5, -0.5, 0, 0, 0.25, -0.25, 9]), 3);
  expect(levels).toEqual([1, 0, 0.5]);
  // 31, 0, 16 and 31, from the lowest bit on.
  const bytes = [...atob(encodeVoiceWaveform([...levels, 1]))].map((byte) => byte.charCodeAt(0));
  // The fourth bar starts at bit 15: its lowest bit is the top of the second byte, and its other
  // four open the third.
  expect(bytes).toEqual([0b0001_1111, 0b1100_0000, 0b0000_1111]);
});
