const WAVEFORM_BARS = 48;

const SAMPLE_BITS = 5;
const SAMPLE_MASK = 2 ** SAMPLE_BITS - 1;
/** The height of every bar of a waveform without samples. */
const FLAT_SAMPLE = 3;

function decodeBase64(text: string): number[] {
  try {
    return Array.from(atob(text), (character) => character.charCodeAt(0));
  } catch {
    return []; // shown as a flat line; the sound still plays
  }
}

/** Unpacks Telegram's samples, 0 to 31 each, lowest bit first. */
export function decodeVoiceWaveform(base64: string): number[] {
  const bytes = decodeBase64(base64);
  return Array.from({ length: Math.floor((bytes.length * 8) / SAMPLE_BITS) }, (_sample, index) => {
    const firstBit = index * SAMPLE_BITS;
    const byte = Math.floor(firstBit / 8);
    const twoBytes = bytes[byte]! | ((bytes[byte + 1] ?? 0) << 8);
    return (twoBytes >> (firstBit % 8)) & SAMPLE_MASK;
  });
}

/** Averages the samples down to at most `barCount` bars. */
export function resampleWaveform(samples: readonly number[], barCount = WAVEFORM_BARS): number[] {
  if (samples.length === 0) return Array<number>(barCount).fill(FLAT_SAMPLE);
  if (samples.length <= barCount) return [...samples];
  const startOf = (bar: number) => Math.floor((bar * samples.length) / barCount);
  return Array.from({ length: barCount }, (_bar, bar) => {
    const covered = samples.slice(startOf(bar), startOf(bar + 1));
    return covered.reduce((sum, sample) => sum + sample, 0) / covered.length;
  });
}
