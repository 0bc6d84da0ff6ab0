/*
 * Draws a clickable card with a total, a chart and a legend. The same segments feed the legend and
 * the chart, which is a donut, or a gauge if there is a caption. Functions from chartArcs turn
 * values into arcs, and Ring paints them as dashes over a grey track.
 */
import type { ReactNode } from 'react';
import { classNames } from '../../foundation/ui';
import { UNKNOWN_FIGURE } from '../common';
import { type Arc, type ChartSegment, donutArcs, gaugeArcs } from './chartArcs';
import styles from './overview.module.css';

/**
 * The total is itself a value with a label, so it borrows the segment's fields; a chart has no use
 * for its colour.
 */
interface OverviewStatCardProps extends Omit<ChartSegment, 'color'> {
  /** Until this is true, the figures are shown as dashes. */
  isKnown: boolean;
  subtitle?: ReactNode;
  segments: readonly ChartSegment[];
  /** With this caption, a gauge of the first segment's share replaces the donut. */
  gaugeCaption?: string;
  onClick(): void;
}

/**
 * Two half circles of radius 43, clockwise from the top; the length is the circumference, about
 * 270.2.
 */
const DONUT = { path: 'M50 7a43 43 0 0 1 0 86a43 43 0 0 1 0-86', length: 2 * Math.PI * 43 };
/**
 * A half circle from left to right over the top. Its length counts as 1, so arcs are plain shares.
 */
const GAUGE = { path: 'M8 50a42 42 0 0 1 84 0', length: 1 };

const labelOf = ({ value, label, singularLabel = label }: Omit<ChartSegment, 'color'>) =>
  value === 1 ? singularLabel : label;

export function OverviewStatCard({
  isKnown,
  subtitle,
  segments,
  gaugeCaption,
  onClick,
  ...total
}: OverviewStatCardProps) {
  const figure = (value: number) => (isKnown ? value.toLocaleString() : UNKNOWN_FIGURE);
  return (
    <button type="button" className={styles.stat} onClick={onClick}>
      <span className={styles.statHead}>
        <span className={styles.grow}>
          <span className={styles.figure}>{figure(total.value)}</span> {labelOf(total)}
          {subtitle && <span className={classNames(styles.subtitle, styles.faint)}>{subtitle}</span>}
        </span>
        {gaugeCaption ? (
          <GaugeChart isKnown={isKnown} segments={segments} caption={gaugeCaption} />
        ) : (
          <DonutChart segments={segments} />
        )}
      </span>
      <span className={styles.legend}>
        {segments.map((segment) => (
          <span key={segment.label}>
            <span className={styles.swatch} style={{ background: segment.color }} />
            <b>{figure(segment.value)}</b> {labelOf(segment)}
          </span>
        ))}
      </span>
    </button>
  );
}

function DonutChart({ segments }: { segments: readonly ChartSegment[] }) {
  return (
    <svg aria-hidden="true" className={styles.chart} viewBox="0 0 100 100">
      <Ring ring={DONUT} arcs={donutArcs(segments, DONUT.length)} />
    </svg>
  );
}

interface GaugeChartProps extends Pick<OverviewStatCardProps, 'isKnown' | 'segments'> {
  caption: string;
}

function GaugeChart({ isKnown, segments, caption }: GaugeChartProps) {
  // Values 3 and 1 give a ratio of 0.75, shown as 75%.
  const { ratio, arcs } = gaugeArcs(segments);
  return (
    <span className={styles.gauge}>
      <svg aria-hidden="true" className={styles.chart} viewBox="0 0 100 58">
        <Ring ring={GAUGE} arcs={arcs} />
      </svg>
      <b>{isKnown ? `${Math.round(ratio * 100)}%` : UNKNOWN_FIGURE}</b>{' '}
      <span className={styles.faint}>{caption}</span>
    </span>
  );
}

/**
 * `pathLength` makes the dash units match the ring's own length. Each arc is one dash followed by
 * a gap as long as the ring, so it cannot repeat, and the negative offset moves it forward to its
 * start. For a gauge of 3 and 1, the second arc is the dash "0.24 1" with offset -0.76. Colours
 * serve as keys, so they must differ within a card.
 */
function Ring({ ring, arcs }: { ring: typeof DONUT; arcs: readonly Arc[] }) {
  return (
    <>
      <path d={ring.path} stroke="var(--color-fill)" />
      {arcs.map(({ color, start, length }) => (
        <path
          key={color}
          d={ring.path}
          pathLength={ring.length}
          stroke={color}
          strokeDasharray={`${length} ${ring.length}`}
          strokeDashoffset={-start}
        />
      ))}
    </>
  );
}
