import type * as Td from 'tdlib-types';
import { createStore } from 'zustand/vanilla';
import { formatDate } from '../../foundation/format';
import { ScopeGuard } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { invokeOrThrow } from '../../telegram/data';
import { findFirstMessageInRange, type JumpResult } from './findFirstMessageInRange';

export interface ChatSearchState {
  /** As typed. */
  query: string;
  senderFilter: Td.user | null;
  /** Newest first. */
  results: readonly Td.message[];
  /** -1 without results. */
  currentIndex: number;
  totalCount: number;
  /** Telegram returned no total, so `totalCount` is the number of loaded results. */
  isTotalCountUnknown: boolean;
  hasMore: boolean;
  loading: boolean;
  /** Whether the results are listed; after the first step, they are shown in the conversation instead. */
  showResultsPanel: boolean;
  isDatePickerOpen: boolean;
  /** A message for the user. */
  notice: string | null;
}

export interface SearchScope {
  chatId: number;
  /** Null for the whole chat. */
  messageThreadId: number | null;
  /** Shows a message in the conversation: centred and highlighted unless `options` says otherwise. */
  onNavigate(message: Td.message, options?: { align: 'start'; highlight: false }): void;
}

const PAGE_SIZE = 50; // messages
const TYPING_PAUSE_MS = 300;

const NO_RESULTS = {
  results: [],
  currentIndex: -1,
  totalCount: 0,
  isTotalCountUnknown: false,
  hasMore: false,
  loading: false,
} satisfies Partial<ChatSearchState>;

/** One search session in one chat or topic. Responses to an outdated query are ignored. */
export class ChatSearch {
  readonly state = createStore<ChatSearchState>(() => ({
    ...NO_RESULTS,
    query: '',
    senderFilter: null,
    showResultsPanel: true,
    isDatePickerOpen: false,
    notice: null,
  }));

  private readonly set = this.state.setState;
  private readonly get = this.state.getState;
  private readonly searches = new ScopeGuard();
  private readonly jumps = new ScopeGuard();
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Where the next page starts; 0 when there is none. */
  private nextFromMessageId = 0;

  constructor(private readonly scope: SearchScope) {}

  setQuery(query: string): void {
    this.set({ query, ...(query.trim() && { isDatePickerOpen: false }) });
    this.restart(TYPING_PAUSE_MS);
  }

  setSenderFilter(senderFilter: Td.user | null): void {
    this.set({ ...NO_RESULTS, senderFilter, loading: true });
    this.restart(0);
  }

  toggleDatePicker(): void {
    this.set({ isDatePickerOpen: !this.get().isDatePickerOpen });
  }

  clearNotice(): void {
    this.set({ notice: null });
  }

  /** Resolves to whether more results were loaded. */
  async loadMore(): Promise<boolean> {
    const { hasMore, loading } = this.get();
    return hasMore && !loading && this.nextFromMessageId !== 0 && this.requestPage(this.nextFromMessageId);
  }

  /** Moves to older results. The first step only closes the list and shows the current result. */
  async goNext(): Promise<void> {
    const { showResultsPanel, currentIndex, results } = this.get();
    if (showResultsPanel) this.show(currentIndex);
    else if (currentIndex + 1 < results.length || (await this.loadMore())) this.show(currentIndex + 1);
  }

  /** Moves to newer results. */
  goPrev(): void {
    const { showResultsPanel, currentIndex } = this.get();
    this.show(showResultsPanel ? currentIndex : currentIndex - 1);
  }

  /** Shows the result at this index in the conversation, if there is one. */
  show(index: number): void {
    const message = this.get().results[index];
    if (!message) return;
    this.set({ currentIndex: index, showResultsPanel: false });
    this.scope.onNavigate(message);
  }

  /** Scrolls to the first message of the local day that contains `moment`. */
  async jumpToDate(moment: Date): Promise<void> {
    const { chatId, messageThreadId, onNavigate } = this.scope;
    const isCurrent = this.jumps.beginLatest();
    this.clearNotice();
    const midnight = (daysLater: number) =>
      new Date(moment.getFullYear(), moment.getMonth(), moment.getDate() + daysLater).getTime();
    const [from, to] = [midnight(0) / 1000, midnight(1) / 1000 - 1];
    const result = await findFirstMessageInRange(chatId, messageThreadId, from, to).catch(
      (error): JumpResult => {
        logFailure('jumpToDate failed:', error);
        return { status: 'error' };
      },
    );
    if (!isCurrent()) return;

    const day = formatDate(midnight(0), 'dayMonthYear');
    if (result.status === 'found') {
      this.set({ isDatePickerOpen: false, showResultsPanel: false });
      onNavigate(result.message, { align: 'start', highlight: false });
    } else if (result.status === 'error') {
      this.set({ isDatePickerOpen: false, notice: `Couldn't load messages for ${day}` });
    } else {
      this.set({ notice: messageThreadId ? `No messages in this topic on ${day}` : `No messages on ${day}` });
    }
  }

  /** Cancels pending searches and ignores running ones. */
  close(): void {
    clearTimeout(this.timer);
    this.searches.leave();
    this.jumps.leave();
  }

  /** The previous results stay on screen until the new ones arrive. */
  private restart(delayMs: number): void {
    clearTimeout(this.timer);
    this.searches.leave();
    this.nextFromMessageId = 0;
    this.set({ showResultsPanel: true, isTotalCountUnknown: false });
    const { query, senderFilter } = this.get();
    if (query.trim() || senderFilter) this.timer = setTimeout(() => void this.requestPage(0), delayMs);
    else this.set(NO_RESULTS);
  }

  private async requestPage(fromMessageId: number): Promise<boolean> {
    const { chatId, messageThreadId } = this.scope;
    const { query, senderFilter } = this.get();
    const isFirstPage = fromMessageId === 0;
    const isCurrent = this.searches.begin();
    this.set({ loading: true });
    try {
      const page = await invokeOrThrow('searchChatMessages', {
        chat_id: chatId,
        query,
        from_message_id: fromMessageId,
        limit: PAGE_SIZE,
        filter: { _: 'searchMessagesFilterEmpty' },
        ...(senderFilter && { sender_id: { _: 'messageSenderUser', user_id: senderFilter.id } }),
        ...(messageThreadId && { topic_id: { _: 'messageTopicForum', forum_topic_id: messageThreadId } }),
      });
      if (!isCurrent()) return false;
      const { messages = [], total_count: total = -1, next_from_message_id: next = 0 } = page;
      const results = isFirstPage ? messages : [...this.get().results, ...messages];
      this.nextFromMessageId = next;
      this.set({
        results,
        totalCount: Math.max(total, results.length),
        isTotalCountUnknown: total < 0,
        hasMore: next !== 0 && messages.length > 0,
        loading: false,
        ...(isFirstPage && { currentIndex: messages.length > 0 ? 0 : -1 }),
      });
      return messages.length > 0;
    } catch (error) {
      logFailure('searchChatMessages failed:', error);
      // Neither outdated results nor "0 of 0" may look like the answer to this query.
      if (isCurrent())
        this.set({ ...(isFirstPage && NO_RESULTS), loading: false, notice: "Couldn't search this chat." });
      return false;
    }
  }
}
