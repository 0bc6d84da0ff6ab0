/** The geometry of the overview's charts. An arc is a part of its ring, in the ring's own unit of length. */

export interface ChartSegment {
  label: string;
  singularLabel?: string;
  value: number;
  color: string;
}

export interface Arc {
  color: string;
  start: number;
  length: number;
}

/** Keeps a small segment visible. */
const MIN_SHARE = 0.03;
const DONUT_GAP = 2.5;
const GAUGE_GAP = 0.02;
/** A gap never takes more than this share of an arc. */
const MAX_GAP_SHARE = 0.35;

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

export function donutArcs(segments: readonly ChartSegment[], circumference: number): Arc[] {
  const drawn = segments.filter(({ value }) => value > 0);
  const total = sum(drawn.map(({ value }) => value));
  const shareOf = ({ value }: ChartSegment) => Math.max(value / total, MIN_SHARE);
  const scale = circumference / sum(drawn.map(shareOf));
  return drawn.map((segment, index) => {
    const length = shareOf(segment) * scale;
    const gap = drawn.length > 1 ? Math.min(DONUT_GAP, MAX_GAP_SHARE * length) : 0;
    return {
      color: segment.color,
      start: sum(drawn.slice(0, index).map(shareOf)) * scale + gap / 2,
      length: length - gap,
    };
  });
}

/** The first segment's share of both, on a half ring of length 1. */
export function gaugeArcs([focus, rest]: readonly ChartSegment[]): { ratio: number; arcs: Arc[] } {
  if (!focus || !rest || focus.value + rest.value === 0) return { ratio: 0, arcs: [] };
  const ratio = focus.value / (focus.value + rest.value);
  const halfGap = Math.min(GAUGE_GAP, MAX_GAP_SHARE * ratio, MAX_GAP_SHARE * (1 - ratio)) / 2;
  const arcs = [
    { color: focus.color, start: 0, length: ratio - halfGap },
    { color: rest.color, start: ratio + halfGap, length: 1 - ratio - halfGap },
  ];
  return { ratio, arcs: arcs.filter(({ length }) => length > 0) };
}
