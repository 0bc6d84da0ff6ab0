/*
 * Reads the style sheet as text and checks that its text colours have enough contrast on the
 * surfaces they are combined with. token finds a value by name, parseHex splits it into channels,
 * and contrast compares the luminance of two such colours. A token that is renamed or removed
 * makes its test fail with an error instead of being passed over.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';

const css = readFileSync(join(import.meta.dirname, 'tokens.css'), 'utf8');

type Rgb = [red: number, green: number, blue: number];

/**
 * Expects "#" and six digits: "#ff8000" gives 255, 128 and 0. A short form such as "#fff" would be
 * split wrongly.
 */
function parseHex(text: string): Rgb {
  const value = Number.parseInt(text.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

function token(name: string): string {
  // The colon must follow the name directly, so `--color-primary-blue` does not find
  // `--color-primary-blue-fill`. The first definition in the sheet counts.
  const found = new RegExp(`${name}:\\s*([^;]+);`).exec(css)?.[1];
  if (found === undefined) throw new Error(`No token ${name}`);
  return found;
}

/** WCAG 2 relative luminance. */
function luminance(color: Rgb): number {
  const [red, green, blue] = color.map((part) => {
    const share = part / 255;
    // Undoes the sRGB encoding, since the weights below apply to linear light.
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: Rgb, b: Rgb): number {
  // Sorted, so the order of the arguments doesn't matter. White on black gives 1.05 / 0.05 = 21,
  // equal colours give 1.
  const [lighter, darker] = [luminance(a), luminance(b)].sort((x, y) => y - x) as [number, number];
  return (lighter + 0.05) / (darker + 0.05);
}

/**
 * The minimum contrast of WCAG level AA for text of normal size.
 */
const AA_TEXT = 4.5;

const grounds = ['deep', 'dark', 'solid-grey', 'raised'].map((name) => `--color-surface-${name}`);
const textColors = [
  ...['primary', 'secondary', 'tertiary'].map((name) => `--color-text-${name}`),
  ...['success', 'warning', 'error', 'info', 'primary-blue', 'secondary-mint'].map(
    (name) => `--color-${name}`,
  ),
  ...['red', 'green', 'yellow', 'blue', 'purple', 'pink', 'cyan'].map((name) => `--color-name-${name}`),
];

describe('design tokens', () => {
  it.each(grounds)('keep every text colour readable on %s', (ground) => {
    const unreadable = textColors.filter(
      (text) => contrast(parseHex(token(text)), parseHex(token(ground))) < AA_TEXT,
    );
    // Comparing the list of names, not a count, makes a failure show which colours are too weak.
    expect(unreadable).toEqual([]);
  });

  it.each(['--gradient-brand', '--gradient-danger', '--color-primary-blue-fill', '--color-error-fill'])(
    'keep white text readable on %s',
    (name) => {
      const stops = token(name).match(/#[0-9a-f]{6}/g) ?? [];
      // Without this, a value with no colour that the pattern finds would pass, because the loop
      // would check nothing.
      expect(stops.length).toBeGreaterThan(0);
      for (const stop of stops) {
        expect(contrast(parseHex('#ffffff'), parseHex(stop))).toBeGreaterThanOrEqual(AA_TEXT);
      }
    },
  );
});
