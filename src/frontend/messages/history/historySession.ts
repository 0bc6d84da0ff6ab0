import type * as Td from 'tdlib-types';
import { createStore } from 'zustand/vanilla';
import type { ChatHistoryPage } from '../../../shared/telegram-conversations';
import { openChat, whileUserStays } from '../../foundation/routes';
import {
  HISTORY_PAGE_SIZE,
  historyCacheKey,
  historyEpoch,
  historyErrorText,
  lookupMigratedFromChatId,
  type MessageRef,
  type Messages,
  messageForumTopicId,
  messagesObject,
  onTelegramUpdate,
  recordSentMessageId,
  storeHistoryEntry,
  takeHistoryEntry,
} from '../../telegram/data';
import { followClosedHistories } from './closedHistories';
import {
  type History,
  initialHistory,
  type Landing,
  type Meanwhile,
  messagesBelowGap,
  reduceHistory,
} from './historyReducer';
import {
  type HistorySubject,
  joinFirstPage,
  readAround,
  readNewer,
  readNewestPage,
  readOlderPage,
  readPredecessorPage,
} from './historyRequests';
import { applyUpdate, HISTORY_UPDATES, type HistoryUpdate, indexOfMessage } from './messageUpdates';

export type JumpAlign = 'start' | 'center' | 'end';

export interface JumpOptions {
  /** Where in the view the message is placed; in the centre by default. */
  align?: JumpAlign;
  /** True by default. */
  highlight?: boolean;
  /** Asked once the message is shown. */
  takesFocus?(): boolean;
}

/** The message of the last jump. Each jump creates a new object. */
export interface JumpTarget extends MessageRef, Required<JumpOptions> {}

interface HistoryView {
  history: History;
  /** The user waits for the first page, for the messages of a jump, or for the return to the newest. */
  isLoading: boolean;
  /** The newest page is on its way since the chat was opened. */
  isOpening: boolean;
  /** The text of the last failed request. */
  error: string | null;
  target: JumpTarget | null;
  /** Changes whenever the whole list is replaced. */
  listKey: number;
}

/** Only the latest request of each kind counts. */
type RequestKind = 'newest' | 'older' | 'newer' | 'jump';
interface RequestInFlight extends Meanwhile {
  /** `isLoading` until it ends. */
  isAwaited: boolean;
}
/** Adds a page to the history; returns false if the request is outdated. */
type Land = (landing: Landing) => boolean;

const JUMP_TARGET_MS = 2000;
/** Busy channels send view counts and reactions far more often than the screen is updated. */
const INTERACTION_BATCH_MS = 16;
/** In a longer list a jump reloads, which also frees the messages that have accumulated. */
const MAX_MESSAGES_FOR_SCROLL_JUMP = 4 * HISTORY_PAGE_SIZE;

const withUpdate = (newest: Messages, update: HistoryUpdate) => applyUpdate(newest, update, true);

let lastListKey = 0;
/** A jump to a message of another chat, which is opening. */
let awaitedJump: JumpTarget | null = null;

/** The history of one chat or topic while it is open: runs the requests and feeds the reducer. */
export class HistorySession {
  readonly view;
  private readonly cacheKey: string;
  private readonly requests = new Map<RequestKind, RequestInFlight>();
  private isSameAccount = historyEpoch.begin();
  private batch: HistoryUpdate[] = [];
  private batchTimer?: ReturnType<typeof setTimeout>;
  private targetTimer?: ReturnType<typeof setTimeout>;
  /** Repeats the request that failed last. */
  private repeatFailed?: () => Promise<void>;
  /** Telegram does not know the chat's last message, and reports no new ones in that state. */
  private areUpdatesPaused = false;
  private isReaderAtEnd = true;
  /** What has come since the way back to the newest messages failed, newest first. */
  private cameSince: Messages | null = null;
  /** Something was loaded, now or when the chat was open before. */
  private hasPage: boolean;

  constructor(
    private readonly subject: HistorySubject,
    private readonly currentChat: () => Td.chat | null,
    /** Called when the message to jump to no longer exists. */
    private readonly reportMissing: () => void,
  ) {
    followClosedHistories();
    this.cacheKey = historyCacheKey(subject.chatId, subject.threadId);
    const cached = takeHistoryEntry(this.cacheKey);
    this.hasPage = cached !== undefined;
    this.view = createStore<HistoryView>(() => ({
      history: initialHistory(subject.chatId, cached),
      isLoading: !cached,
      isOpening: true,
      error: null,
      target: null,
      listKey: ++lastListKey,
    }));
  }

  /** Loads the newest page and follows the updates; returns a function that stops both. */
  open(): () => void {
    this.isSameAccount = historyEpoch.begin();
    const { chatId } = this.subject;
    const chat = this.currentChat();
    this.areUpdatesPaused = chat !== null && !chat.last_message;
    const listeners = [
      onTelegramUpdate(HISTORY_UPDATES, 'all', (update) => this.hear(update)),
      onTelegramUpdate('updateChatLastMessage', { chatId }, ({ last_message }) =>
        this.reloadAfterGap(last_message),
      ),
    ];
    let leaveFirstPage = () => {};

    void this.request('newest', async (land) => {
      let hasAnswer = false;
      const first = joinFirstPage(this.subject, (page) => {
        hasAnswer = true;
        land({ type: 'part', page });
      });
      leaveFirstPage = first.leave;
      if (this.history.messages.length === 0) {
        void readPredecessorPage(this.subject, this.currentChat()).then(
          (page) => page && !hasAnswer && land({ type: 'predecessor', page }),
        );
      }
      this.landNewest(land, await first.request.finally(first.leave));
    }).then(() => this.view.setState({ isOpening: false }));
    const jump = awaitedJump;
    awaitedJump = null;
    if (jump?.chat_id === chatId) void this.jumpTo(jump, jump);

    return () => {
      for (const unsubscribe of listeners) unsubscribe();
      leaveFirstPage();
      this.applyBatch();
      this.requests.clear();
      clearTimeout(this.targetTimer);
    };
  }

  readonly loadOlder = async (): Promise<void> => {
    // The newest page replaces the list, and a page requested before that would leave a gap.
    if (!this.history.hasMore || this.requests.has('older') || this.requests.has('newest')) return;
    await this.request('older', async (land) => {
      const page = await readOlderPage(this.subject, this.history);
      // The list learns how far it was scrolled as the frame begins. Before that, it would take the added rows for those in
      // view, and draw all of them anew.
      await new Promise(requestAnimationFrame);
      land({ type: 'older', page });
    });
  };

  readonly loadNewer = async (): Promise<void> => {
    const { isJumped, gapAfter, messages } = this.history;
    const [anchor] = messages;
    if (isJumped && anchor && !this.requests.has('newer')) {
      await this.request('newer', async (land) => {
        land({ type: 'newer', messages: await readNewer(this.subject, anchor) });
      });
    } else if (gapAfter !== null && !this.areUpdatesPaused && !this.requests.has('newest')) {
      await this.loadNewest();
    }
  };

  readonly jumpTo = async ({ chat_id, id }: MessageRef, options: JumpOptions = {}): Promise<void> => {
    const { align = 'center', highlight = true, takesFocus = () => false } = options;
    const target = { chat_id, id, align, highlight, takesFocus };
    const { messages } = this.history;
    this.drop('jump');
    if (messages.length <= MAX_MESSAGES_FOR_SCROLL_JUMP && indexOfMessage(messages, chat_id, id) >= 0) {
      return this.aimAt(target);
    }
    if (chat_id !== this.subject.chatId && chat_id !== this.history.migratedFromChatId) {
      const stays = whileUserStays();
      const predecessorId = await lookupMigratedFromChatId(this.subject.chatId);
      if (chat_id !== predecessorId) {
        if (openChat(chat_id, stays)) awaitedJump = target;
        return;
      }
      if (!stays()) return;
    }
    await this.request('jump', async (land) => {
      const around = await readAround(this.subject, target);
      if (indexOfMessage(around, chat_id, id) < 0) this.reportMissing();
      else if (land({ type: 'window', messages: around })) this.startAfresh(target);
    });
  };

  /** Returns to the newest messages if others are shown or on their way. */
  readonly goToLatest = async (): Promise<void> => {
    this.drop('jump');
    if (this.history.isJumped) await this.loadNewest();
  };

  /** Called when the user reaches or leaves the end of the list. */
  readonly followReader = (isAtEnd: boolean): void => {
    this.isReaderAtEnd = isAtEnd;
  };

  /** Repeats the request that failed. */
  readonly retry = async (): Promise<void> => this.repeatFailed?.();

  private get history(): History {
    return this.view.getState().history;
  }

  private loadNewest(): Promise<void> {
    return this.request('newest', async (land) => {
      this.landNewest(land, await readNewestPage(this.subject, (page) => land({ type: 'part', page })));
    });
  }

  private landNewest(land: Land, page: ChatHistoryPage): void {
    const wasJumped = this.history.isJumped;
    // A chat opens at its end. Later, nothing is passed over that the reader has not seen.
    const keepsPlace = !this.isReaderAtEnd || !this.view.getState().isOpening;
    const hasLanded = land({ type: 'newest', page, keepsPlace });
    if (hasLanded && wasJumped && !this.history.isJumped) this.startAfresh(null);
  }

  private async request(kind: RequestKind, run: (land: Land) => Promise<void>): Promise<void> {
    const isAwaited = kind === 'jump' || (kind === 'newest' && (this.history.isJumped || !this.hasPage));
    const inFlight: RequestInFlight = { missed: [], hadGap: this.areUpdatesPaused, isAwaited };
    const isCurrent = () => this.requests.get(kind) === inFlight && this.isSameAccount();
    this.requests.set(kind, inFlight);
    this.view.setState({ error: null, isLoading: this.isAwaited() });
    try {
      await run((landing) => {
        if (!isCurrent()) return false;
        this.applyBatch();
        const next = reduceHistory(this.history, { ...landing, ...inFlight });
        // An older page that was requested from another place would leave a gap.
        if (kind !== 'older' && next.cursor !== this.history.cursor) this.requests.delete('older');
        this.hasPage ||= next !== this.history;
        this.show(next);
        return true;
      });
    } catch (error) {
      if (isCurrent()) {
        const isWayBack = kind === 'newest' && this.history.isJumped;
        if (isWayBack) this.cameSince ??= inFlight.missed.reduce(withUpdate, []);
        this.repeatFailed = () => {
          // The newest page would pass over what nobody has seen.
          const first = isWayBack && this.cameSince?.findLast(({ is_outgoing }) => !is_outgoing);
          return first ? this.jumpTo(first, { highlight: false }) : this.request(kind, run);
        };
        this.view.setState({ error: historyErrorText(error) });
      }
    }
    if (isCurrent()) this.drop(kind);
  }

  private drop(kind: RequestKind): void {
    if (this.requests.delete(kind)) this.view.setState({ isLoading: this.isAwaited() });
  }

  private isAwaited(): boolean {
    return [...this.requests.values()].some((request) => request.isAwaited);
  }

  /** Another part of the history is shown now, so pages requested for the previous one no longer fit. */
  private startAfresh(target: JumpTarget | null): void {
    this.requests.clear();
    this.cameSince = null;
    this.view.setState({ listKey: ++lastListKey, isLoading: false, isOpening: false, error: null });
    this.aimAt(target);
  }

  private aimAt(target: JumpTarget | null): void {
    clearTimeout(this.targetTimer);
    this.view.setState({ target });
    if (target) this.targetTimer = setTimeout(() => this.aimAt(null), JUMP_TARGET_MS);
  }

  private hear(update: HistoryUpdate): void {
    if (!this.isSameAccount()) return;
    const { chatId, threadId } = this.subject;
    if ('message' in update) {
      const { message } = update;
      if (message.chat_id !== chatId || (threadId !== null && messageForumTopicId(message) !== threadId))
        return;
      if ('old_message_id' in update) recordSentMessageId(chatId, message.id, update.old_message_id);
    }
    // A page in flight may contain messages of a basic group that is not known yet.
    for (const { missed } of this.requests.values()) missed.push(update);
    if (this.cameSince) this.cameSince = withUpdate(this.cameSince, update);
    if (
      'chat_id' in update &&
      update.chat_id !== chatId &&
      update.chat_id !== this.history.migratedFromChatId
    ) {
      return;
    }

    this.batch.push(update);
    if (update._ !== 'updateMessageInteractionInfo') this.applyBatch();
    else this.batchTimer ??= setTimeout(() => this.applyBatch(), INTERACTION_BATCH_MS);
  }

  private reloadAfterGap(lastMessage: Td.message | null | undefined): void {
    const werePaused = this.areUpdatesPaused;
    this.areUpdatesPaused = !lastMessage;
    if (!this.areUpdatesPaused && !werePaused) return;
    for (const request of this.requests.values()) request.hadGap = true;
    this.applyBatch();
    this.show(reduceHistory(this.history, { type: 'gap' }));
    if (!this.areUpdatesPaused && !this.history.isJumped) void this.loadNewest();
  }

  private applyBatch(): void {
    clearTimeout(this.batchTimer);
    this.batchTimer = undefined;
    const updates = this.batch;
    this.batch = [];
    this.show(
      updates.reduce((held, update) => reduceHistory(held, { type: 'update', update }), this.history),
    );
  }

  private show(history: History): void {
    if (history === this.history || !this.isSameAccount()) return;
    this.view.setState({ history });
    // A chat opens at its newest messages, so only these are worth caching.
    if (history.isJumped || !this.hasPage) return;
    storeHistoryEntry(this.cacheKey, {
      messages: messagesObject([...messagesBelowGap(history)]),
      cursor: history.cursor,
      oldestMessageId: history.cursor,
      hasMore: history.hasMore,
      migratedFromChatId: history.migratedFromChatId,
      fetchingFromMigrated: history.fetchingFromMigrated,
      updatedAt: Date.now(),
    });
  }
}
