import { createStore } from 'zustand';
import { sameJson } from '../../../shared/equality';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatListPage,
  TelegramEntitySearchItem,
} from '../../../shared/telegram-records';
import { chatListPageSize, chatProjectionClient } from '../../foundation/clients';

/** The section of what is in no subgroup. */
export const UNGROUPED_ID = '__ungrouped__';
/** The only section of a list that is not grouped. */
export const WORKSPACE_ID = '__workspace__';

export interface WorkspaceScope {
  grouped: boolean;
  listKey: ChatListKey;
  filters: ChatListFilters;
}

interface SectionPages {
  items: readonly TelegramEntitySearchItem[];
  cursor: ChatListCursor | null;
  loading: boolean;
  /** The load only renews rows that are shown: a line that said so would push the next section down at every message. */
  isRenewal?: boolean;
  error?: string;
}

export interface WorkspaceSectionsState {
  /** By section id; a section that was never loaded has no entry. */
  pages: Record<string, SectionPages>;
  /** Rows by section id; null until they are known. */
  counts: Record<string, number> | null;
  countsError?: string;
}

const workspaceRowKey = (item: TelegramEntitySearchItem) =>
  item.entityType === 'chat' ? `chat:${item.chatId}` : `user:${item.userId}`;

function rowsOf({ workspaceItems, items }: ChatListPage): TelegramEntitySearchItem[] {
  const match = { source: 'local_projection', matchReason: 'title', rank: 0 } as const;
  return (
    workspaceItems ??
    items.map((chat) => ({ entityType: 'chat', chatId: chat.chatId, chat, chatSubtype: 'group', ...match }))
  );
}

/** A repeated row keeps its first place and its last value; an unchanged one keeps its object. */
function settleRows(rows: readonly TelegramEntitySearchItem[], old: readonly TelegramEntitySearchItem[]) {
  const byKey = (items: typeof rows) => new Map(items.map((item) => [workspaceRowKey(item), item]));
  const oldRows = byKey(old);
  return [...byKey(rows)].map(([key, row]) => {
    const held = oldRows.get(key);
    return held && (held === row || sameJson(held, row)) ? held : row;
  });
}

/** The loaded pages and the counts of a workspace's list. Another scope needs another instance. */
export class WorkspaceSections {
  readonly store = createStore<WorkspaceSectionsState>(() => ({ pages: {}, counts: null }));
  private generation = 0;
  private reloading: 'no' | 'once' | 'again' = 'no';

  constructor(private readonly scope: WorkspaceScope) {}

  /** Reads a section's next page, or the counts if they have failed. Never fails. */
  async loadMore(sectionId: string): Promise<void> {
    const { pages, countsError } = this.store.getState();
    if (countsError) return this.reload();
    const held = pages[sectionId];
    if (held && (held.loading || (!held.cursor && !held.error))) return;
    await this.load(sectionId, false);
  }

  /**
   * Reads the counts, and every loaded section to its depth. Never fails. A reload that is asked for during
   * another follows it: superseding it would keep the list of a busy workspace from ever being current.
   */
  async reload(): Promise<void> {
    if (this.reloading !== 'no') {
      this.reloading = 'again';
      return;
    }
    this.reloading = 'once';
    const generation = ++this.generation;
    const loaded = Object.keys(this.store.getState().pages);
    await Promise.all([this.readCounts(), ...loaded.map((sectionId) => this.load(sectionId, true))]);
    if (generation === this.generation && this.endReload()) await this.reload();
  }

  /** Drops the answers that are on their way. */
  stop(): void {
    this.generation++;
    this.endReload();
  }

  /** Returns whether another reload was asked for meanwhile. */
  private endReload(): boolean {
    const isWanted = this.reloading === 'again';
    this.reloading = 'no';
    return isWanted;
  }

  private async readCounts(): Promise<void> {
    const { generation, store } = this;
    const { grouped, listKey, filters } = this.scope;
    if (!grouped) return store.setState({ counts: { [WORKSPACE_ID]: 1 } });
    store.setState({ countsError: undefined });
    const outcome = await chatProjectionClient.getWorkspaceSubgroupCounts({ listKey, filters }).then(
      ({ items }) => ({
        counts: Object.fromEntries(items.map(({ subgroupId, count }) => [subgroupId ?? UNGROUPED_ID, count])),
      }),
      () => ({ countsError: 'Could not load subgroup counts' }),
    );
    if (generation === this.generation) store.setState(outcome);
  }

  private async load(sectionId: string, fromTop: boolean): Promise<void> {
    const { generation, store } = this;
    const { grouped, listKey } = this.scope;
    const filters = {
      ...this.scope.filters,
      ...(grouped && { subgroupId: sectionId === UNGROUPED_ID ? null : sectionId }),
    };
    const held = store.getState().pages[sectionId];
    const { items = [], cursor: heldCursor = null } = held ?? {};
    const write = (section: SectionPages) => {
      if (generation === this.generation)
        store.setState(({ pages }) => ({ pages: { ...pages, [sectionId]: section } }));
    };

    write({ items, cursor: heldCursor, loading: true, isRenewal: fromTop && !held?.loading && !held?.error });
    const wanted = Math.max(chatListPageSize, fromTop ? items.length : 0);
    const read: TelegramEntitySearchItem[] = [];
    let cursor = fromTop ? null : heldCursor;
    try {
      do {
        const limit = Math.min(chatListPageSize, wanted - read.length);
        const page = await chatProjectionClient.listChats({ listKey, filters, cursor, limit });
        if (generation !== this.generation) return;
        const rows = rowsOf(page);
        read.push(...rows);
        cursor = page.nextCursor;
        if (rows.length === 0) break;
      } while (fromTop && cursor && read.length < wanted);
      write({ items: settleRows(fromTop ? read : [...items, ...read], items), cursor, loading: false });
    } catch {
      // The section offers a retry.
      write({ items, cursor: heldCursor, loading: false, error: 'Could not load chats' });
    }
  }
}
