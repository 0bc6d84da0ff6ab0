import { encodeVoiceWaveform, waveformLevels } from './waveform';

/** A running recording. Both ways of ending it release the microphone. */
export interface Recording {
  /** Resolves when no more is recorded, also because the microphone is gone. */
  ended: Promise<unknown>;
  finish(): Promise<Blob>;
  discard(): void;
}

/** In order of preference. */
const voiceRecordingFormats = [
  'audio/ogg; codecs=opus',
  'audio/webm; codecs=opus',
  'audio/webm',
  'audio/mp4',
];
const VOICE_BITS_PER_SECOND = 32_000;
const PIECE_MS = 100;
/** Enough for a hundred bars, and a long recording needs only a sixth of the memory to decode. */
const WAVEFORM_SAMPLES_PER_SECOND = 8000;

export async function openMicrophone(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } });
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  try {
    return record(stream, release);
  } catch (error) {
    release();
    throw error;
  }
}

function record(stream: MediaStream, release: () => void): Recording {
  const mimeType = voiceRecordingFormats.find((format) => MediaRecorder.isTypeSupported(format));
  const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: VOICE_BITS_PER_SECOND });
  const pieces: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  recorder.start(PIECE_MS);

  const stop = () => {
    if (recorder.state !== 'inactive') recorder.stop();
    release();
  };
  return {
    ended,
    discard: stop,
    async finish() {
      stop();
      await ended;
      return new Blob(pieces, { type: mimeType });
    },
  };
}

/** Empty if the sound cannot be decoded; the note can be sent without a waveform. */
export async function readWaveform(recording: Blob): Promise<string> {
  try {
    const context = new OfflineAudioContext(1, 1, WAVEFORM_SAMPLES_PER_SECOND);
    const sound = await context.decodeAudioData(await recording.arrayBuffer());
    return encodeVoiceWaveform(waveformLevels(sound.getChannelData(0)));
  } catch {
    return '';
  }
}
