import { useEffect } from 'react';
import { flushSync } from 'react-dom';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { type FollowSource, follow } from '../../foundation/kit';
import { usePersistentViewActive } from '../../foundation/ui';
import { lookupChatOrNull, onProjectionChange, successorIdOf } from '../../telegram/data';

/** A basic group's chat id is its negated group id; a supergroup's is this base minus its id. */
const SUPERGROUP_CHAT_ID_BASE = -1e12;

const isBasicGroupChat = (chatId: number) => chatId < 0 && chatId > SUPERGROUP_CHAT_ID_BASE;

interface Successor extends Pick<typeof import('../../conversation/composer'), 'forwardDraft'> {
  chat: Td.chat;
}

async function findSuccessor(chatId: number): Promise<Successor | null> {
  const row = await chatProjectionClient.getBasicGroup({ basicGroupId: String(-chatId) });
  const supergroupId = successorIdOf(row);
  const chat = supergroupId ? await lookupChatOrNull(SUPERGROUP_CHAT_ID_BASE - supergroupId) : null;
  if (!chat) return null;
  const { forwardDraft } = await import('../../conversation/composer');
  return { chat, forwardDraft };
}

/**
 * An upgraded basic group receives no new messages, so its supergroup is opened instead, with the draft: both
 * when the group is opened from a link or an old row, and when it is upgraded while it is open.
 */
export function useUpgradeRedirect(
  chatId: number | null,
  selectChat: (chatId: number, chat: Td.chat) => void,
): void {
  const isShown = usePersistentViewActive();
  useEffect(() => {
    if (chatId === null || !isShown || !isBasicGroupChat(chatId)) return;
    const source: FollowSource<Successor | null> = {
      subscribe: ({ refresh }) =>
        onProjectionChange({ basicGroupsChanged: String(-chatId), chatsChanged: chatId }, refresh),
      read: () => findSuccessor(chatId),
    };
    return follow(source, (successor) => {
      if (!successor) return;
      const { chat, forwardDraft } = successor;
      // At once, since the user may be in the middle of a word.
      forwardDraft(chatId, chat);
      flushSync(() => selectChat(chat.id, chat));
    }).dispose;
  }, [chatId, isShown, selectChat]);
}
