/*
 * Calculates the place of each cell from fixed heights and renders only those in or near the view.
 * The groups pass through `useSteadyList` and are flattened into cells; the measured width gives
 * the number of columns, and the scroll position picks the range to render. When the places
 * change, the scroll position is adjusted before the browser paints. The range is reported to the
 * owner while the grid is on screen.
 */
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { sameEntries } from '../../../shared/equality';
import { asGone, isGone, keepOrder, usePersistentViewActive, useSteadyList } from '../../foundation/ui';
import { GRID_OVERSCAN } from '../../workspace-kit/action-bar';
import styles from './CardGrid.module.css';
import {
  anchoredScrollTop,
  type CellGroup,
  columnCount,
  type GridCell,
  type GridMetrics,
  type Placement,
  placeCells,
  rangeBetween,
  type VisibleRange,
} from './gridLayout';

interface CardGridProps<Cell extends GridCell> {
  label: string;
  groups: readonly CellGroup<Cell>[];
  metrics: GridMetrics;
  renderCell(cell: Cell): ReactNode;
  /** Called when the laid-out range or the cells change, but never while the grid is hidden. */
  onRange?(range: VisibleRange): void;
}

const keyOf = ({ key }: { key: string }) => key;

/**
 * Applies the steady order inside a group as well. It returns `now` itself when the order needs no
 * correction, so that no needless new group is created.
 */
function keepCellOrder<Cell extends GridCell>(
  before: CellGroup<Cell>,
  now: CellGroup<Cell>,
): CellGroup<Cell> {
  const cells = keepOrder(before.cells, now.cells, keyOf);
  return cells === now.cells ? now : { ...now, cells };
}

/** A scrolling grid that renders only the cards near the view, and keeps them in place during reordering. */
export function CardGrid<Cell extends GridCell>({
  label,
  groups: currentGroups,
  metrics,
  renderCell,
  onRange,
}: CardGridProps<Cell>) {
  const scroller = useRef<HTMLElement>(null);
  const groups = useSteadyList(currentGroups, scroller, keyOf, { update: keepCellOrder });
  // The cells of a group that has gone are marked as gone too: they keep their space in the
  // layout, but their content is no longer rendered.
  const cells = useMemo(
    () => groups.flatMap((group) => (isGone(group) ? group.cells.map(asGone) : group.cells)),
    [groups],
  );
  const [view, setView] = useState({ columns: 1, height: 0 });
  // Counted in whole rows, so that scrolling within a row causes no new layout: with rows of 100
  // px, 250 and 299 both give 2.
  const [scrolledRows, setScrolledRows] = useState(0);
  const { minColumnWidth, rowHeight } = metrics;
  const places = useMemo(() => placeCells(cells, view.columns, rowHeight), [cells, view.columns, rowHeight]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => {
      // `offsetWidth` includes the scrollbar, so the number of columns does not change when one
      // appears.
      const next = {
        columns: columnCount(element.offsetWidth, minColumnWidth),
        height: element.clientHeight,
      };
      setView((last) => (sameEntries(last, next) ? last : next));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [minColumnWidth]);

  const placedBefore = useRef(places);
  useLayoutEffect(() => {
    const element = scroller.current;
    const before = placedBefore.current;
    placedBefore.current = places;
    if (!element || before === places) return;
    const top = anchoredScrollTop(before, places, element.scrollTop, element.clientHeight);
    if (top !== element.scrollTop) element.scrollTop = top;
    // Reads the position back from the element, since the browser limits it to the scrollable
    // height.
    setScrolledRows(Math.floor(element.scrollTop / rowHeight));
  }, [places, rowHeight]);

  // Lies up to a row above the real position, so the overscan must also make up for that
  // difference at the lower edge.
  const top = scrolledRows * rowHeight;
  const { startIndex, endIndex } = rangeBetween(
    places,
    top - GRID_OVERSCAN,
    top + view.height + GRID_OVERSCAN,
  );
  const isOnScreen = usePersistentViewActive() && view.height > 0;
  // Calls the latest `onRange` without making it a dependency; a new callback alone does not
  // repeat the report.
  const report = useEffectEvent((range: VisibleRange) => onRange?.(range));
  useEffect(() => {
    if (isOnScreen && cells.length > 0) report({ startIndex, endIndex });
  }, [isOnScreen, startIndex, endIndex, cells.length]);

  const last = places.at(-1);
  return (
    <section
      ref={scroller}
      aria-label={label}
      className={styles.scroller}
      onScroll={({ currentTarget }) => setScrolledRows(Math.floor(currentTarget.scrollTop / rowHeight))}
    >
      <div className={styles.canvas} style={{ height: last ? last.top + last.height : 0 }}>
        {cells.slice(startIndex, endIndex + 1).map((cell, offset) => {
          const place = places[startIndex + offset] as Placement;
          // With 4 columns the share is 25, so a card in column 2 starts at 50%. A header has
          // column 0 and the full width.
          const share = cell.isHeader ? 100 : 100 / view.columns;
          return (
            <div
              key={cell.key}
              className={styles.cell}
              style={{
                top: place.top,
                height: place.height,
                left: `${place.column * share}%`,
                width: `${share}%`,
              }}
            >
              {!isGone(cell) && renderCell(cell)}
            </div>
          );
        })}
      </div>
    </section>
  );
}
