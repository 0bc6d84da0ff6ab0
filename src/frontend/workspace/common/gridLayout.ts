import { firstWhere } from '../../../shared/bisect';

/** Computes the positions of a card grid's cells. All heights are fixed, so nothing has to be measured. */

export interface GridCell {
  key: string;
  /** Takes up a whole row, as the heading of the cards below it. */
  isHeader?: boolean;
}

/** Cells that belong together: another one's do not move them apart while somebody aims at a card. */
export interface CellGroup<Cell extends GridCell> {
  key: string;
  cells: readonly Cell[];
}

export interface GridMetrics {
  /** In pixels; the grid has as many columns of at least this width as fit. */
  minColumnWidth: number;
  /** In pixels, including the gap below a card. */
  rowHeight: number;
}

/** The indexes of the first and the last cell that are laid out. */
export interface VisibleRange {
  startIndex: number;
  endIndex: number;
}

export interface Placement {
  key: string;
  top: number;
  height: number;
  column: number;
}

export const HEADER_HEIGHT_PX = 44;

export function columnCount(width: number, minColumnWidth: number): number {
  return Math.max(1, Math.floor(width / minColumnWidth));
}

export function placeCells(cells: readonly GridCell[], columns: number, rowHeight: number): Placement[] {
  let top = 0;
  let bottom = 0;
  let nextColumn = 0;
  return cells.map(({ key, isHeader }) => {
    const column = isHeader ? 0 : nextColumn;
    const height = isHeader ? HEADER_HEIGHT_PX : rowHeight;
    if (column === 0) {
      top = bottom;
      bottom += height;
    }
    nextColumn = isHeader ? 0 : (column + 1) % columns;
    return { key, top, height, column };
  });
}

export function rangeBetween(places: readonly Placement[], fromPx: number, toPx: number): VisibleRange {
  return {
    startIndex: firstWhere(places, ({ top, height }) => top + height > fromPx),
    endIndex: firstWhere(places, ({ top }) => top >= toPx) - 1,
  };
}

/**
 * The scroll position that keeps the first visible cell in place after a reordering. If that cell itself has
 * moved away from its neighbours, it is not followed. At the very top, the list stays there to show new
 * cells.
 */
export function anchoredScrollTop(
  before: readonly Placement[],
  after: readonly Placement[],
  scrollTop: number,
  viewHeight: number,
): number {
  if (scrollTop <= 0) return 0;
  const { startIndex, endIndex } = rangeBetween(before, scrollTop, scrollTop + viewHeight);
  const tops = new Map(after.map(({ key, top }) => [key, top]));
  const moves = before.slice(startIndex, endIndex + 1).flatMap(({ key, top, height }) => {
    const newTop = tops.get(key);
    return newTop === undefined ? [] : { shift: newTop - top, height };
  });
  const usual = moves.map(({ shift }) => shift).sort((a, b) => a - b)[moves.length >> 1] ?? 0;
  return scrollTop + (moves.find(({ shift, height }) => Math.abs(shift - usual) <= height)?.shift ?? 0);
}
