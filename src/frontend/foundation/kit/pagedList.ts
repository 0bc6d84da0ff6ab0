import { sameItems, sameJson } from '../../../shared/equality';
import { ScopeGuard } from './scopeGuard';

export interface Page<Row, Cursor> {
  rows: readonly Row[];
  /** Where the next page starts; null or absent after the last. */
  nextCursor?: Cursor | null;
  /** The size of the whole list, where the source knows it. */
  total?: number;
}

export interface PagedListOptions<Row, Cursor> {
  /** Reads up to `limit` rows; the cursor of the first page is null. */
  readPage(cursor: Cursor | null, limit: number): Promise<Page<Row, Cursor>>;
  keyOf(row: Row): string | number;
  /**
   * For `refresh`: brings the held rows up to date by reading only what has changed. `end` is where the next
   * page starts. When it fails, the rows stay.
   */
  readChanges?(rows: readonly Row[], end: Cursor | null): Promise<readonly Row[]>;
  pageSize: number;
  /** The most rows that a reload may request at once; `pageSize` by default. */
  maxPageSize?: number;
  /** The most rows that a reload fetches; the rest is paged in again. No limit by default. */
  maxReloadRows?: number;
  /** Whether a row that was read again may keep its old object; compares JSON by default. */
  same?(held: Row, next: Row): boolean;
}

export interface PagedListState<Row> {
  rows: readonly Row[];
  total: number | undefined;
  hasMore: boolean;
  /** True once the first page has been loaded. */
  loaded: boolean;
  /** The request in flight. */
  pending: 'first' | 'more' | 'reload' | null;
  /** Why the last request failed; the rows are kept. */
  error: unknown;
}

const emptyState: PagedListState<never> = {
  rows: [],
  total: undefined,
  hasMore: false,
  loaded: false,
  pending: null,
  error: undefined,
};

/** A list that is read page by page, one request at a time. Its methods never fail: see `error`. */
export class PagedList<Row, Cursor = string> {
  private state: PagedListState<Row> = emptyState;
  private cursor: Cursor | null = null;
  private running: Promise<void> | undefined;
  private wantsMore = false;
  private wantsRefresh = false;
  /** The minimum number of rows for the queued reload; null when none is queued. */
  private wantsReload: number | null = null;
  private readonly guard = new ScopeGuard();
  private readonly listeners = new Set<() => void>();

  constructor(private readonly options: PagedListOptions<Row, Cursor>) {}

  getState = (): PagedListState<Row> => this.state;

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Appends the next page, or reads the first. Calls made while that request is in flight join it. */
  loadMore = (): Promise<void> => {
    if (this.state.pending !== 'more' && this.state.pending !== 'first') this.wantsMore = true;
    return this.run();
  };

  /** Reads as many rows as are held, and at least `atLeast`, from the start and replaces them all at once. */
  reload = (atLeast = 0): Promise<void> => {
    this.wantsReload = Math.max(this.wantsReload ?? 0, atLeast);
    return this.run();
  };

  /** Brings the held rows up to date with `readChanges`, in turn with the pages. */
  refresh = (): Promise<void> => {
    this.wantsRefresh = true;
    return this.run();
  };

  /** Edits the held rows, for a change that is known without reading. */
  update = (change: (rows: readonly Row[]) => readonly Row[]): void => {
    const rows = change(this.state.rows);
    if (rows !== this.state.rows) this.set({ rows });
  };

  /** Removes a row that its source has lost. An offset cursor moves with it, so that no row is skipped. */
  remove = async (key: string | number): Promise<void> => {
    this.update((rows) => rows.filter((row) => this.options.keyOf(row) !== key));
    if (this.running) await this.running; // a page in flight sets the cursor
    if (typeof this.cursor === 'number') this.cursor = (this.cursor - 1) as Cursor;
  };

  /** Clears the list; pages still in flight are dropped. */
  clear = (): void => {
    this.guard.leave();
    this.cursor = null;
    this.running = undefined;
    this.wantsMore = false;
    this.wantsRefresh = false;
    this.wantsReload = null;
    this.set(emptyState);
  };

  private run(): Promise<void> {
    if (this.running) return this.running;
    const running: Promise<void> = this.readRequested(this.guard.begin()).then(() => {
      if (this.running !== running) return;
      this.running = undefined;
      if (this.state.pending) return this.clear(); // the user signed out meanwhile
      return this.wantsMore || this.wantsRefresh || this.wantsReload !== null ? this.run() : undefined;
    });
    this.running = running;
    return running;
  }

  /** Runs the queued requests: a reload before the next page, since it moves the cursor. */
  private async readRequested(isCurrent: () => boolean): Promise<void> {
    const { loaded, hasMore, rows } = this.state;
    if (this.wantsRefresh && loaded && this.wantsReload === null) return this.serveRefresh(isCurrent);
    this.wantsRefresh = false;
    const fromStart = this.wantsReload !== null || !loaded;
    const held = Math.min(rows.length, this.options.maxReloadRows ?? rows.length);
    const wanted = fromStart ? Math.max(held, this.wantsReload ?? 0, 1) : 1;
    if (!fromStart || !loaded) this.wantsMore = false;
    this.wantsReload = null;
    if (!fromStart && !hasMore) return;

    this.set({ pending: !loaded ? 'first' : fromStart ? 'reload' : 'more', error: undefined });
    try {
      const page = await this.read(fromStart ? null : this.cursor, wanted, isCurrent);
      if (!isCurrent()) return;
      this.cursor = page.nextCursor ?? null;
      this.set({
        rows: this.merge(fromStart ? page.rows : [...this.state.rows, ...page.rows]),
        total: page.total ?? (fromStart ? undefined : this.state.total),
        hasMore: this.cursor !== null,
        loaded: true,
        pending: null,
      });
    } catch (error) {
      if (isCurrent()) this.set({ pending: null, error });
    }
  }

  private async serveRefresh(isCurrent: () => boolean): Promise<void> {
    this.wantsRefresh = false;
    try {
      const next = await this.options.readChanges?.(this.state.rows, this.cursor);
      if (next && isCurrent()) this.update(() => this.merge(next));
    } catch (error) {
      if (isCurrent()) this.set({ error });
    }
  }

  /** Joins pages until there are `wanted` rows. A repeated cursor ends the list. */
  private async read(start: Cursor | null, wanted: number, isCurrent: () => boolean) {
    const { pageSize, maxPageSize = pageSize } = this.options;
    const seen = new Set<string>();
    const rows: Row[] = [];
    let nextCursor = start;
    let total: number | undefined;
    do {
      seen.add(JSON.stringify(nextCursor));
      const limit = Math.min(maxPageSize, Math.max(pageSize, wanted - rows.length));
      const page = await this.options.readPage(nextCursor, limit);
      rows.push(...page.rows);
      total = page.total ?? total;
      nextCursor = page.nextCursor ?? null;
      if (seen.has(JSON.stringify(nextCursor))) nextCursor = null;
    } while (nextCursor !== null && rows.length < wanted && isCurrent());
    return { rows, nextCursor, total };
  }

  /** Keeps each key once, at its first position; unchanged rows and lists keep their identity. */
  private merge(next: readonly Row[]): readonly Row[] {
    const { keyOf, same = sameJson } = this.options;
    const before = this.state.rows;
    const held = new Map(before.map((row) => [keyOf(row), row]));
    const merged = new Map<string | number, Row>();
    for (const row of next) {
      const old = held.get(keyOf(row));
      merged.set(keyOf(row), old !== undefined && (old === row || same(old, row)) ? old : row);
    }
    const rows = [...merged.values()];
    return sameItems(rows, before) ? before : rows;
  }

  private set(change: Partial<PagedListState<Row>>): void {
    this.state = { ...this.state, ...change };
    for (const listener of [...this.listeners]) listener();
  }
}
