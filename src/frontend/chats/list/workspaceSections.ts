import { createStore } from 'zustand';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatListPage,
  TelegramEntitySearchItem,
} from '../../../shared/telegram-records';
import { chatListPageSize, chatProjectionClient } from '../../foundation/clients';
import { type Follower, follow, PagedList, type PagedListState } from '../../foundation/kit';

/** The section for everything that is in no subgroup. */
export const UNGROUPED_ID = '__ungrouped__';
/** The only section of an ungrouped list. */
export const WORKSPACE_ID = '__workspace__';

export interface WorkspaceScope {
  grouped: boolean;
  listKey: ChatListKey;
  filters: ChatListFilters;
}

interface WorkspaceSectionsState {
  /** By section id; sections that were never loaded have no entry. */
  pages: Record<string, PagedListState<TelegramEntitySearchItem>>;
  /** The number of rows by section id; null until it is known. */
  counts: Record<string, number> | null;
  countsError?: unknown;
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

/** The loaded pages and row counts of a workspace's list. Another scope needs a new instance. */
export class WorkspaceSections {
  readonly store = createStore<WorkspaceSectionsState>(() => ({ pages: {}, counts: null }));
  private readonly lists = new Map<string, PagedList<TelegramEntitySearchItem, ChatListCursor>>();
  private counts: Follower | null = null;
  private openChatId: string | undefined;

  constructor(private readonly scope: WorkspaceScope) {}

  /** Loads a section's next page, or retries a failed one. Never rejects. */
  async loadMore(sectionId: string): Promise<void> {
    if (this.store.getState().countsError) return this.reload();
    const list = this.lists.get(sectionId) ?? this.createList(sectionId);
    const { loaded, error } = list.getState();
    await (loaded && error ? list.reload() : list.loadMore());
  }

  /** Reloads the counts, and every loaded section as far as it was loaded. Never rejects. */
  async reload(): Promise<void> {
    const counts = this.counts?.refresh();
    this.counts ??= follow(
      { read: () => this.readCounts() },
      (counts) => this.store.setState({ counts, countsError: undefined }),
      (countsError) => this.store.setState({ countsError }),
    );
    await Promise.all([counts, ...[...this.lists.values()].map((list) => list.reload())]);
  }

  /** The open chat stays in the list of unread chats until another one is opened. */
  setOpenChat(chatId: string | undefined): void {
    const former = this.openChatId;
    const isListed = [...this.lists.values()].some((list) =>
      list.getState().rows.some((row) => row.entityType === 'chat' && row.chatId === chatId),
    );
    this.openChatId = isListed ? chatId : undefined;
    if (this.scope.filters.category === 'unread' && former && former !== this.openChatId) void this.reload();
  }

  /** Clears the sections, and ignores pending responses. */
  stop(): void {
    this.counts?.dispose();
    this.counts = null;
    for (const list of this.lists.values()) list.clear();
    this.lists.clear();
    this.store.setState({ pages: {} });
  }

  private createList(sectionId: string): PagedList<TelegramEntitySearchItem, ChatListCursor> {
    const { grouped, listKey } = this.scope;
    const subgroup = grouped && { subgroupId: sectionId === UNGROUPED_ID ? null : sectionId };
    const list = new PagedList<TelegramEntitySearchItem, ChatListCursor>({
      pageSize: chatListPageSize,
      keyOf: workspaceRowKey,
      readPage: async (cursor, limit) => {
        const filters = { ...this.filters(), ...subgroup };
        const page = await chatProjectionClient.listChats({ listKey, filters, cursor, limit });
        return { rows: rowsOf(page), nextCursor: page.nextCursor };
      },
    });
    list.subscribe(() =>
      this.store.setState(({ pages }) => ({ pages: { ...pages, [sectionId]: list.getState() } })),
    );
    this.lists.set(sectionId, list);
    return list;
  }

  private filters(): ChatListFilters {
    return { ...this.scope.filters, openChatId: this.openChatId };
  }

  private async readCounts(): Promise<Record<string, number>> {
    const { grouped, listKey } = this.scope;
    const filters = this.filters();
    if (!grouped) return { [WORKSPACE_ID]: 1 };
    const { items } = await chatProjectionClient.getWorkspaceSubgroupCounts({ listKey, filters });
    return Object.fromEntries(items.map(({ subgroupId, count }) => [subgroupId ?? UNGROUPED_ID, count]));
  }
}
