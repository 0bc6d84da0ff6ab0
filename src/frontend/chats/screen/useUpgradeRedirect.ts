import { useEffect } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { type FollowSource, follow } from '../../foundation/kit';
import { usePersistentViewActive } from '../../foundation/ui';
import { lookupChatOrNull, onProjectionChange, parseRawJson } from '../../telegram/data';

/** A basic group's chat id is its negated group id; a supergroup's is this base minus its id. */
const SUPERGROUP_CHAT_ID_BASE = -1e12;

const isBasicGroupChat = (chatId: number) => chatId < 0 && chatId > SUPERGROUP_CHAT_ID_BASE;

async function findSuccessor(chatId: number): Promise<Td.chat | null> {
  const row = await chatProjectionClient.getBasicGroup({ basicGroupId: String(-chatId) });
  const supergroupId = parseRawJson<Td.basicGroup>(row?.rawJson)?.upgraded_to_supergroup_id;
  return supergroupId ? lookupChatOrNull(SUPERGROUP_CHAT_ID_BASE - supergroupId) : null;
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
    const source: FollowSource<Td.chat | null> = {
      subscribe: ({ refresh }) =>
        onProjectionChange({ basicGroupsChanged: String(-chatId), chatsChanged: chatId }, refresh),
      read: () => findSuccessor(chatId),
    };
    return follow(source, (successor) => {
      if (!successor) return;
      void import('../../conversation/composer').then(({ forwardDraft }) => forwardDraft(chatId, successor));
      selectChat(successor.id, successor);
    }).dispose;
  }, [chatId, isShown, selectChat]);
}
