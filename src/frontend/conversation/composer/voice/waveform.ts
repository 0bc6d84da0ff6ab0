const BAR_COUNT = 100;
const BITS_PER_BAR = 5;
const HIGHEST_BAR = 2 ** BITS_PER_BAR - 1;
/** Recordings quieter than this count as silent, and are not scaled up to full height. */
const SILENCE = 0.001;

/** The mean loudness of equal sections of the sound, scaled so that the loudest is 1. */
export function waveformLevels(samples: Float32Array, barCount = BAR_COUNT): number[] {
  const window = Math.floor(samples.length / barCount);
  const bars = Array.from({ length: barCount }, (_, bar) => {
    const stretch = samples.subarray(bar * window, (bar + 1) * window);
    return stretch.reduce((sum, sample) => sum + Math.abs(sample), 0) / (window || 1);
  });
  const loudest = Math.max(SILENCE, ...bars);
  return bars.map((bar) => bar / loudest);
}

/** Telegram's waveform format: five bits per bar, starting at the lowest bit of the first byte, in Base64. */
export function encodeVoiceWaveform(levels: readonly number[]): string {
  const bytes = new Uint8Array(Math.ceil((levels.length * BITS_PER_BAR) / 8));
  levels.forEach((level, bar) => {
    const bit = bar * BITS_PER_BAR;
    const shifted = Math.round(level * HIGHEST_BAR) << (bit % 8);
    bytes[bit >> 3]! |= shifted;
    if (shifted > 0xff) bytes[(bit >> 3) + 1]! |= shifted >> 8;
  });
  return btoa(String.fromCharCode(...bytes));
}
