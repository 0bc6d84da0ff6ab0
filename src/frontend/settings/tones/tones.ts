/*
 * Synthesises the notification tones with the Web Audio API from a table of partials. A request is
 * looked up in the table, dropped if it follows another tone too closely, and otherwise scheduled
 * segment by segment against one common start time. The audio context and the time of the last
 * tone are module state, shared by all callers.
 */
import type { NotificationTone } from '../../../shared/preferences';

/** One partial of a tone. Frequencies in Hz; times in seconds, from the tone's start. */
interface ToneSegment {
  frequency: number;
  /**
   * When set, the pitch glides exponentially to this value over the segment: the pop rises from
   * 380 to 980 Hz in 0.11 s.
   */
  endFrequency?: number;
  start: number;
  duration: number;
  /**
   * The highest gain. Segments that overlap add up, so their peaks together set the loudness.
   */
  peak: number;
  type?: OscillatorType;
}

/**
 * A tone without an entry here plays nothing.
 */
const NOTIFICATION_TONES: Partial<Record<NotificationTone, readonly ToneSegment[]>> = {
  chime: [
    { frequency: 1046.5, start: 0, duration: 0.42, peak: 0.16 },
    { frequency: 1568, start: 0.11, duration: 0.45, peak: 0.13 },
  ],
  ping: [
    { frequency: 1760, start: 0, duration: 0.35, peak: 0.15 },
    { frequency: 3520, start: 0, duration: 0.15, peak: 0.03 },
  ],
  pop: [{ frequency: 380, endFrequency: 980, start: 0, duration: 0.11, peak: 0.22 }],
  bell: [
    { frequency: 880, start: 0, duration: 0.55, peak: 0.13 },
    { frequency: 2428.8, start: 0, duration: 0.32, peak: 0.05 },
    { frequency: 4752, start: 0, duration: 0.16, peak: 0.025 },
  ],
  pulse: [
    { frequency: 660, start: 0, duration: 0.09, peak: 0.18, type: 'triangle' },
    { frequency: 660, start: 0.15, duration: 0.09, peak: 0.18, type: 'triangle' },
  ],
  ascend: [
    { frequency: 1046.5, start: 0, duration: 0.16, peak: 0.13 },
    { frequency: 1318.5, start: 0.1, duration: 0.16, peak: 0.13 },
    { frequency: 1568, start: 0.2, duration: 0.3, peak: 0.13 },
  ],
};

const TONE_GAP_MS = 300;
/**
 * Starts a little in the future, so that the first ramps are not already partly past when the
 * audio thread handles them.
 */
const LEAD_SECONDS = 0.01;
const ATTACK_SECONDS = 0.008;
const TAIL_SECONDS = 0.02;
/** An exponential ramp cannot reach 0. */
const SILENT_GAIN = 0.0001;

let audio: AudioContext | undefined;
/**
 * Makes the first tone pass the gap check even when the page is younger than 300 ms.
 */
let lastToneAtMs = Number.NEGATIVE_INFINITY;

function playToneSegment(context: AudioContext, toneStart: number, segment: ToneSegment): void {
  const start = toneStart + segment.start;
  const end = start + segment.duration;
  const oscillator = context.createOscillator();
  oscillator.type = segment.type ?? 'sine';
  oscillator.frequency.setValueAtTime(segment.frequency, start);
  if (segment.endFrequency) oscillator.frequency.exponentialRampToValueAtTime(segment.endFrequency, end);

  const stage = context.createGain();
  stage.gain.setValueAtTime(SILENT_GAIN, start);
  // The second partial of the chime peaks 0.118 s after the tone's start, fades out by 0.56 s and
  // is stopped at 0.58 s.
  stage.gain.linearRampToValueAtTime(segment.peak, start + ATTACK_SECONDS);
  stage.gain.exponentialRampToValueAtTime(SILENT_GAIN, end);

  oscillator.connect(stage);
  stage.connect(context.destination);
  oscillator.start(start);
  // Stops only after the fade has ended, since cutting a sounding wave can click.
  oscillator.stop(end + TAIL_SECONDS);
}

/** Plays nothing for the system's own sound, for silence, or right after another tone. */
export function playNotificationTone(tone: NotificationTone): void {
  const segments = NOTIFICATION_TONES[tone];
  if (!segments || performance.now() - lastToneAtMs < TONE_GAP_MS) return;
  // Set before audio is tried, so a failed attempt holds back the next tone too.
  lastToneAtMs = performance.now();
  try {
    audio ??= new AudioContext();
    if (audio.state === 'suspended') audio.resume().catch(() => {}); // the next tone tries again
    const start = audio.currentTime + LEAD_SECONDS;
    for (const segment of segments) playToneSegment(audio, start, segment);
  } catch {
    // Without audio the notification is still visible.
  }
}
