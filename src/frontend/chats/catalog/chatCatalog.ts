import { type Clock, CoalescingTimer, delay, systemClock } from '../../../shared/concurrency';
import type { TdChangeSet } from '../../../shared/events';
import { sliceInto } from '../../../shared/slices';
import type {
  ChatCategory,
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatSummary,
} from '../../../shared/telegram-records';
import {
  chatListPageSize,
  chatProjectionClient,
  isAccountIdentityPending,
  MAX_PAGE_ROWS,
} from '../../foundation/clients';
import { PagedList } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { onProjectionChange } from '../../telegram/data';
import { changesRows, chatsNamedBy } from './changes';
import { addInOrder } from './rowPlaces';

const CHANGE_BATCH_MS = 50;
/** Between two looks for the first chats of a list. */
const FIRST_CHATS_PAUSE_MS = 100;

/** Not an error while the account is not active yet: the list is loaded once it is. */
function logReadFailure(error: unknown): void {
  if (error && !isAccountIdentityPending(error)) logFailure('[td:catalog] projection read failed', error);
}

/**
 * The chats of one list in the local mirror, down to where the user has scrolled. A change reloads only the
 * chats that it names; those out of view are reloaded when they become visible, or when rows may have moved.
 */
export class ChatCatalog {
  readonly list = new PagedList<ChatSummary, ChatListCursor>({
    pageSize: chatListPageSize,
    maxPageSize: MAX_PAGE_ROWS,
    keyOf: ({ chatId }) => chatId,
    readPage: (cursor, limit) => this.readPage(cursor, limit),
    readChanges: (rows, end) => this.readChanges(rows, end),
  });
  /** The chats that have changed since they were loaded. */
  private readonly changed = new Set<string>();
  /** Whether a chat, named in a change or not, may have been added, removed or moved. */
  private mayHaveMoved = false;
  /** After a failed read, the list is reloaded from its top at the next change. */
  private hasFailed = false;
  private isFollowed = false;
  private inView: readonly string[] = [];
  private openChatId: string | undefined;

  constructor(
    private readonly listKey: ChatListKey,
    private readonly category?: ChatCategory,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Loads the list and keeps it up to date; the returned function stops this and clears the chats. */
  follow(): () => void {
    this.isFollowed = true;
    const timer = new CoalescingTimer(this.clock, CHANGE_BATCH_MS, () => this.catchUp());
    const unsubscribe = onProjectionChange('all', (change) => {
      this.note(change);
      timer.schedule();
    });
    void this.list.loadMore().then(() => logReadFailure(this.list.getState().error));
    return () => {
      this.isFollowed = false;
      unsubscribe();
      timer.cancel();
      this.list.clear();
    };
  }

  async loadMore(): Promise<void> {
    await this.list.loadMore();
    const { error } = this.list.getState();
    if (error) throw error;
  }

  setInView(chatIds: readonly string[]): void {
    this.inView = chatIds;
    if (this.outdated().length > 0) void this.list.refresh();
  }

  /** The open chat stays in the list of unread chats until another one is opened. */
  setOpenChat(chatId: string | undefined): void {
    const former = this.openChatId;
    this.openChatId = this.list.getState().rows.some((row) => row.chatId === chatId) ? chatId : undefined;
    if (this.category !== 'unread' || !former || former === this.openChatId) return;
    this.changed.add(former);
    this.mayHaveMoved = true;
    this.catchUp();
  }

  private note(change: TdChangeSet): void {
    for (const chatId of chatsNamedBy(change, this.category)) this.changed.add(chatId);
    this.mayHaveMoved ||= changesRows(change, this.listKey, this.category);
  }

  /** The changed chats that must be reloaded now. */
  private outdated(): string[] {
    return this.mayHaveMoved ? [...this.changed] : this.inView.filter((chatId) => this.changed.has(chatId));
  }

  private catchUp(): void {
    const count = this.outdated().length;
    const { rows } = this.list.getState();
    const isPageCheaper = count > Math.max(rows.length, chatListPageSize);
    if (this.hasFailed || isPageCheaper || (this.mayHaveMoved && count === 0))
      void this.list.reload().then(() => logReadFailure(this.list.getState().error));
    else if (count > 0) void this.list.refresh();
  }

  private async readPage(cursor: ChatListCursor | null, limit: number) {
    if (!cursor) this.forgetChanges();
    try {
      const { listKey, filters } = this;
      const read = () => chatProjectionClient.listChats({ listKey, filters, limit, cursor });
      let page = await read();
      // After the first sign-in an empty list would pass for an account without chats.
      while (page.isLoading && this.isFollowed) {
        await delay(this.clock, FIRST_CHATS_PAUSE_MS);
        page = await read();
      }
      return { rows: page.items, nextCursor: page.nextCursor };
    } catch (error) {
      this.hasFailed = true;
      throw error;
    }
  }

  private async readChanges(rows: readonly ChatSummary[], end: ChatListCursor | null) {
    const { listKey, filters } = this;
    const outdated = new Set(this.outdated());
    for (const chatId of outdated) this.changed.delete(chatId);
    this.mayHaveMoved = false;
    try {
      const pages = sliceInto([...outdated], MAX_PAGE_ROWS).map((among) =>
        chatProjectionClient.listChats({ listKey, filters, among, limit: among.length }),
      );
      const listed = (await Promise.all(pages)).flatMap(({ items }) => items);
      const unchanged = rows.filter(({ chatId }) => !outdated.has(chatId));
      return addInOrder(unchanged, listed, listKey, end);
    } catch (error) {
      this.hasFailed = true;
      logReadFailure(error);
      return rows;
    }
  }

  /** A read from the top includes all earlier changes. */
  private forgetChanges(): void {
    this.changed.clear();
    this.mayHaveMoved = false;
    this.hasFailed = false;
  }

  private get filters(): ChatListFilters | undefined {
    const { category = 'all', openChatId } = this;
    return category === 'all' ? undefined : { category, openChatId };
  }
}
