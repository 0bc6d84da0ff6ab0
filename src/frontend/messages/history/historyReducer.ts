import type * as Td from 'tdlib-types';
import { sameJson } from '../../../shared/equality';
import type { ChatHistoryPage } from '../../../shared/telegram-conversations';
import type { Messages } from '../../telegram/data';
import {
  appendUniqueMessages,
  HISTORY_PAGE_SIZE,
  type HistoryCacheEntry,
  messageKey,
  messagesNotIn,
} from '../../telegram/data';
import { applyUpdate, type HistoryUpdate, indexOfMessage } from './messageUpdates';

/** A continuous part of a chat's history. */
export interface History {
  chatId: number;
  /** Newest first. */
  messages: Messages;
  /** The part does not reach the newest message, as after a jump to an older one. */
  isJumped: boolean;
  /**
   * Between this message of the chat and the newer ones, some may be missing until the newest page has
   * landed. Null if the list has no gap.
   */
  gapAfter: number | null;
  /** The message from which older pages continue; 0 for the newest. */
  cursor: number;
  /** Older messages may exist. */
  hasMore: boolean;
  /** The basic group whose history continues this supergroup's. */
  migratedFromChatId: number | null;
  /** `cursor` refers to a message of that basic group. */
  fetchingFromMigrated: boolean;
}

export type Landing =
  /** The first messages of the newest page, which is still loading. */
  | { type: 'part'; page: ChatHistoryPage }
  /** `keepsPlace`: the user is reading older messages, which must stay. */
  | { type: 'newest'; page: ChatHistoryPage; keepsPlace: boolean }
  /** The history of the basic group that the chat was upgraded from. */
  | { type: 'predecessor'; page: ChatHistoryPage }
  | { type: 'older'; page: ChatHistoryPage }
  /** An empty list means that the newest message has been reached. */
  | { type: 'newer'; messages: Messages }
  | { type: 'window'; messages: Messages };

type HistoryEvent =
  | { type: 'update'; update: HistoryUpdate }
  /** Messages that follow the shown ones may not have been reported. */
  | { type: 'gap' }
  | (Landing & Meanwhile);

/** What happened while a page was loading. */
export interface Meanwhile {
  /** The updates received, which the page may not include yet. */
  missed: HistoryUpdate[];
  /** Newer messages may not have been reported. */
  hadGap: boolean;
}

export const presentMessages = (slots: readonly (Td.message | null)[]): Messages =>
  slots.filter((slot) => slot !== null && slot !== undefined);

const newestId = (chatId: number, messages: Messages) =>
  messages.find((message) => message.chat_id === chatId)?.id ?? 0;

const gapAbove = (chatId: number, newest: Messages, { hadGap }: Meanwhile) =>
  hadGap ? newestId(chatId, newest) : null;

/** A cached history may lack what came while the chat was closed. */
export function initialHistory(chatId: number, cached?: HistoryCacheEntry): History {
  const messages = presentMessages(cached?.messages.messages ?? []);
  return {
    chatId,
    messages,
    isJumped: false,
    gapAfter: newestId(chatId, messages),
    cursor: cached?.cursor ?? 0,
    hasMore: cached?.hasMore ?? true,
    migratedFromChatId: cached?.migratedFromChatId ?? null,
    fetchingFromMigrated: cached?.fetchingFromMigrated ?? false,
  };
}

/**
 * Returns `next`, reusing the objects of unchanged messages in `shown`, so that their rows do not re-render.
 */
function reusing(shown: Messages, next: Messages): Messages {
  const byKey = new Map(shown.map((message) => [messageKey(message), message]));
  return next.map((message) => {
    const known = byKey.get(messageKey(message));
    return known && sameJson(known, message) ? known : message;
  });
}

function positionAfter(page: ChatHistoryPage) {
  const { cursor, migratedFromChatId, fetchingFromMigrated } = page;
  // Until the chat has been looked up, a short page does not mean that the history ends.
  const hasMore = !page.identityReady || page.messages.length >= HISTORY_PAGE_SIZE;
  return { cursor, migratedFromChatId, fetchingFromMigrated, hasMore };
}

/** The shown messages up to the gap. */
export function messagesBelowGap({ chatId, messages, gapAfter }: History): Messages {
  if (gapAfter === null) return messages;
  return messages.filter(({ chat_id, id }) => chat_id !== chatId || id <= gapAfter);
}

/**
 * `whole`, a list that starts at the newest message, continued by the shown messages that it reaches. Null if
 * messages between the two may be missing.
 */
function joined(history: History, whole: History): History | null {
  const shown = messagesBelowGap(history);
  if (shown.length === 0) return whole;
  const indexInShown = ({ chat_id, id }: Td.message) => indexOfMessage(shown, chat_id, id);
  const shared = whole.messages.findLast((message) => indexInShown(message) >= 0);
  if (!shared) return null;
  const older = messagesNotIn(whole.messages, shown.slice(indexInShown(shared) + 1));
  if (older.length === 0) return whole;
  return { ...history, gapAfter: whole.gapAfter, messages: [...whole.messages, ...older] };
}

function withNewest(history: History, whole: History, keepsPlace: boolean): History {
  if (history.isJumped || !whole.hasMore) return whole;
  const older = { ...history, isJumped: true, gapAfter: null, messages: messagesBelowGap(history) };
  return joined(history, whole) ?? (keepsPlace ? older : whole);
}

export function reduceHistory(history: History, event: HistoryEvent): History {
  const { chatId, messages, isJumped } = history;
  switch (event.type) {
    case 'update': {
      const updated = applyUpdate(messages, event.update, !isJumped);
      return updated === messages ? history : { ...history, messages: updated };
    }
    case 'gap':
      if (isJumped || history.gapAfter !== null) return history;
      return { ...history, gapAfter: newestId(chatId, messages) };
    default:
      return land(history, event);
  }
}

function land(history: History, event: Landing & Meanwhile): History {
  const { chatId, messages: shown, isJumped } = history;
  const caughtUp = (list: Messages, reachesNewestEnd: boolean) =>
    event.missed.reduce((held, update) => applyUpdate(held, update, reachesNewestEnd), list);
  const startingWith = (page: ChatHistoryPage): History => ({
    ...history,
    ...positionAfter(page),
    isJumped: false,
    gapAfter: gapAbove(chatId, page.messages, event),
    messages: reusing(shown, caughtUp(page.messages, true)),
  });

  switch (event.type) {
    case 'part': {
      if (isJumped || event.page.messages.length === 0) return history;
      // A part that would leave a gap changes nothing, since the whole page follows.
      return joined(history, { ...startingWith(event.page), hasMore: true }) ?? history;
    }
    case 'newest': {
      if (event.page.messages.length === 0 && !event.page.identityReady) return history;
      return withNewest(history, startingWith(event.page), event.keepsPlace);
    }
    case 'predecessor': {
      const messages = caughtUp(event.page.messages, true);
      return { ...history, ...positionAfter(event.page), hasMore: true, gapAfter: 0, messages };
    }
    case 'older': {
      const messages = appendUniqueMessages(shown, caughtUp(event.page.messages, false));
      return { ...history, ...positionAfter(event.page), messages };
    }
    case 'newer': {
      const isAtEnd = event.messages.length === 0;
      const newer = messagesNotIn(shown, caughtUp(event.messages, isAtEnd));
      const gapAfter = isAtEnd ? gapAbove(chatId, shown, event) : null;
      return { ...history, isJumped: !isAtEnd, gapAfter, messages: [...newer, ...shown] };
    }
    case 'window': {
      const oldest = event.messages.at(-1);
      if (!oldest) return history;
      const migratedFromChatId = oldest.chat_id === chatId ? null : oldest.chat_id;
      return {
        chatId,
        messages: caughtUp(event.messages, false),
        isJumped: true,
        gapAfter: null,
        cursor: oldest.id,
        hasMore: true,
        migratedFromChatId,
        fetchingFromMigrated: migratedFromChatId !== null,
      };
    }
  }
}
