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
  /** The part surrounds a message that was jumped to, and does not reach the newest message. */
  isJumped: boolean;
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
  | { type: 'progress'; page: ChatHistoryPage }
  | { type: 'newest'; page: ChatHistoryPage }
  | { type: 'older'; page: ChatHistoryPage }
  /** An empty list means that the newest message has been reached. */
  | { type: 'newer'; messages: Messages }
  | { type: 'window'; messages: Messages };

type HistoryEvent =
  | { type: 'update'; update: HistoryUpdate }
  /** `missed` are the updates received while the page was loading, which it may not include yet. */
  | (Landing & { missed: readonly HistoryUpdate[] });

export const presentMessages = (slots: readonly (Td.message | null)[]): Messages =>
  slots.filter((slot) => slot !== null && slot !== undefined);

export function initialHistory(chatId: number, cached?: HistoryCacheEntry): History {
  return {
    chatId,
    messages: presentMessages(cached?.messages.messages ?? []),
    isJumped: false,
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

export function reduceHistory(history: History, event: HistoryEvent): History {
  const { chatId, messages: shown, isJumped } = history;
  if (event.type === 'update') {
    const messages = applyUpdate(shown, event.update, !isJumped);
    return messages === shown ? history : { ...history, messages };
  }

  const caughtUp = (list: Messages, reachesNewestEnd: boolean) =>
    event.missed.reduce((held, update) => applyUpdate(held, update, reachesNewestEnd), list);

  switch (event.type) {
    case 'progress':
    case 'newest': {
      const isPart = event.type === 'progress';
      const answered = event.page.messages;
      const last = answered.at(-1);
      // A partial newest page can't be joined to a part of the history that may be far away.
      if (isPart ? isJumped || !last : !last && !event.page.identityReady) return history;

      const position = positionAfter(event.page);
      // If the page overlaps the older messages shown, these are kept: the user may be reading them.
      const meetsAt = last && !isJumped ? indexOfMessage(shown, last.chat_id, last.id) : -1;
      let older: Messages = [];
      if (meetsAt >= 0 && (isPart || position.hasMore)) older = shown.slice(meetsAt + 1);
      else if (isPart && last) older = shown.filter(({ chat_id, id }) => chat_id !== chatId || id < last.id);
      return {
        ...history,
        ...(older.length === 0 && position),
        hasMore: older.length > 0 ? history.hasMore : isPart || position.hasMore,
        isJumped: false,
        messages: reusing(shown, [...caughtUp(answered, true), ...older]),
      };
    }
    case 'older': {
      const messages = appendUniqueMessages(shown, caughtUp(event.page.messages, false));
      return { ...history, ...positionAfter(event.page), messages };
    }
    case 'newer': {
      const isAtEnd = event.messages.length === 0;
      const newer = messagesNotIn(shown, caughtUp(event.messages, isAtEnd));
      return { ...history, isJumped: !isAtEnd, messages: [...newer, ...shown] };
    }
    case 'window': {
      const oldest = event.messages.at(-1);
      if (!oldest) return history;
      const isMigrated = oldest.chat_id !== chatId;
      return {
        chatId,
        messages: caughtUp(event.messages, false),
        isJumped: true,
        cursor: oldest.id,
        hasMore: true,
        migratedFromChatId: isMigrated ? oldest.chat_id : null,
        fetchingFromMigrated: isMigrated,
      };
    }
  }
}
