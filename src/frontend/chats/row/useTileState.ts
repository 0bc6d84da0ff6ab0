/*
 * Keeps a chat's unread count, unread mark, read position and mute flag current after the chat
 * object was handed over. The chat object gives the base state; a projection change starts a
 * summary read, a mark update is merged in directly, and both end in the same comparison, which
 * stores a newer state only if a field differs. A second hook finds the other user of a private
 * chat.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import type * as Td from 'tdlib-types';
import { sameFields } from '../../../shared/equality';
import { fetchSenderUser, getCachedSenderUser } from '../../foundation/avatars';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { chatFromSummary } from '../../telegram/content';
import { onProjectionChange, useTelegramUpdate } from '../../telegram/data';
import { isMuted } from './chatTraits';

interface TileState {
  unreadCount: number;
  isMarkedAsUnread: boolean;
  lastReadOutboxId: number;
  isMuted: boolean;
}

const FIELDS = ['unreadCount', 'isMarkedAsUnread', 'lastReadOutboxId', 'isMuted'] as const;

const stateOf = (chat: Td.chat): TileState => ({
  unreadCount: chat.unread_count,
  isMarkedAsUnread: chat.is_marked_as_unread,
  lastReadOutboxId: chat.last_read_outbox_message_id,
  isMuted: isMuted(chat),
});

/** A tile's counts and marks: those of its chat object, or newer ones, as search results are not read again. */
export function useTileState(chat: Td.chat): TileState {
  // `than` ties the newer state to the chat object that it supersedes, so a new object for the
  // same chat wins at the next render without a reset.
  const [newer, setNewer] = useState<{ than: Td.chat; state: TileState } | null>(null);
  const state = newer?.than === chat ? newer.state : stateOf(chat);
  const show = (next: TileState) => {
    if (!sameFields(state, next, FIELDS)) setNewer({ than: chat, state: next });
  };
  // Sees the state and chat of the latest render, so the effect needs only the chat id and does
  // not subscribe again on every render.
  const showRead = useEffectEvent(show);

  useEffect(() => {
    // Numbers the reads: if reads 1 and 2 are under way and 1 answers last, it no longer equals
    // the newest number and is dropped.
    let newestRead = 0;
    const unsubscribe = onProjectionChange({ chatsChanged: chat.id, forumTopicsChanged: chat.id }, () => {
      const read = ++newestRead;
      chatProjectionClient.getChatSummaries({ chatIds: [String(chat.id)] }).then(
        ({ items: [summary] }) =>
          summary && read === newestRead && showRead(stateOf(chatFromSummary(summary))),
        () => {}, // the tile stays as it is until the chat's next change
      );
    });
    return () => {
      // Makes a read that is still under way stale, so it cannot write into the state of the next
      // chat.
      newestRead++;
      unsubscribe();
    };
  }, [chat.id]);

  useTelegramUpdate('updateChatIsMarkedAsUnread', { chatId: chat.id }, (update) =>
    show({ ...state, isMarkedAsUnread: update.is_marked_as_unread }),
  );
  return state;
}

/** The other user of a private chat, once known. */
export function usePartner({ type }: Td.chat): Td.user | undefined {
  const userId = type._ === 'chatTypePrivate' ? type.user_id : 0;
  const { value } = useFollow(userId || null, { read: () => fetchSenderUser(userId) });
  return value ?? getCachedSenderUser(userId);
}
