/*
 * Checks minimum sizes, gaps and empty input of the chart geometry.
 */
import { expect, test } from 'vitest';
import { donutArcs, gaugeArcs } from './chartArcs';

const segments = (...values: number[]) => values.map((value) => ({ value, label: '', color: '' }));

test('a small segment of a donut stays visible, and an empty one is not drawn', () => {
  // The shares 0.99 and 0.01, the latter raised to 0.03, add up to 1.02, so a ring of 102 gives
  // lengths 99 and 3 before the gaps.
  const [large, small, ...others] = donutArcs(segments(99, 0, 1), 102);
  expect(large?.length).toBeCloseTo(99 - 2.5);
  expect(small?.length).toBeCloseTo(3 * 0.65);
  expect(others).toEqual([]);
  expect(donutArcs(segments(0, 0), 100)).toEqual([]);
});

test('a gauge shows the first share, and only its track without any', () => {
  expect(gaugeArcs(segments(3, 1)).ratio).toBe(0.75);
  expect(gaugeArcs(segments(3, 0)).arcs).toMatchObject([{ start: 0, length: 1 }]);
  expect(gaugeArcs(segments(0, 0))).toEqual({ ratio: 0, arcs: [] });
});
