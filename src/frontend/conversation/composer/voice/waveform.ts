const BAR_COUNT = 100;
const BITS_PER_BAR = 5;
const HIGHEST_BAR = 2 ** BITS_PER_BAR - 1;
/** Below this loudness a recording counts as silent and is not scaled up to full height. */
const SILENCE = 0.001;

/** The mean loudness of equal stretches of the sound, the loudest as 1. */
export function waveformLevels(samples: Float32Array, barCount = BAR_COUNT): number[] {
  const window = Math.floor(samples.length / barCount);
  const bars = Array.from({ length: barCount }, (_, bar) => {
    const stretch = samples.subarray(bar * window, (bar + 1) * window);
    return stretch.reduce((sum, sample) => sum + Math.abs(sample), 0) / (window || 1);
  });
  const loudest = Math.max(SILENCE, ...bars);
  return bars.map((bar) => bar / loudest);
}

/** Telegram's waveform: five bits a bar, from the lowest bit of the first byte on, in Base64. */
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
