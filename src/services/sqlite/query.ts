import { foldText } from '../../shared/fold';

/** One page of rows, and whether another follows. */
export interface RowPage<Row> {
  rows: Row[];
  hasMore: boolean;
}

/** Reads one row more than the page holds, which tells without counting whether another page follows. */
export function readPage<Row>(limit: number, read: (rowCount: number) => Row[]): RowPage<Row> {
  const rows = read(limit + 1);
  const hasMore = rows.length > limit;
  return { rows: hasMore ? rows.slice(0, limit) : rows, hasMore };
}

/** A requested page size: whatever is no number above 0 gives the default, and the rest is capped. */
export function clampLimit(value: unknown, defaultLimit: number, maxLimit: number): number {
  const limit = typeof value === 'number' && Number.isFinite(value) ? Math.floor(value) : 0;
  return limit > 0 ? Math.min(limit, maxLimit) : defaultLimit;
}

/** The text with its wildcards made ordinary characters, for `LIKE ? ESCAPE '\'`. */
export function escapeLike(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}

/** The pattern by which `fold(column) LIKE ? ESCAPE '\'` finds the text anywhere, whatever its letter case and accents. */
export function containsPattern(text: string): string {
  return `%${escapeLike(foldText(text))}%`;
}

/** A stored or received flag by its truth value: 1, "1", true and "true" are set, everything else is not. */
export function flag(value: unknown): boolean {
  return value === true || value === 'true' || value === '1' || value === 1 || value === 1n;
}
