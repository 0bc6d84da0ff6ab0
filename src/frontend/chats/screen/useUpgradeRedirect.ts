import { useEffect } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { usePersistentViewActive } from '../../foundation/ui';
import { lookupChatOrNull, parseRawJson } from '../../telegram/data';

/** The chat of a basic group has the group's id negated; that of a supergroup counts down from here. */
const SUPERGROUP_CHAT_ID_BASE = -1e12;

async function findSuccessor(chatId: number): Promise<Td.chat | null> {
  if (chatId >= 0 || chatId <= SUPERGROUP_CHAT_ID_BASE) return null;
  const row = await chatProjectionClient.getBasicGroup({ basicGroupId: String(-chatId) });
  const supergroupId = parseRawJson<Td.basicGroup>(row?.rawJson)?.upgraded_to_supergroup_id;
  return supergroupId ? lookupChatOrNull(SUPERGROUP_CHAT_ID_BASE - supergroupId) : null;
}

/**
 * Nothing new ever arrives in a basic group that has been upgraded, so opening it leads on to its supergroup. The
 * chat that was left open, a link, or a row of a list that is just being read again may all still name the old one.
 */
export function useUpgradeRedirect(
  chatId: number | null,
  selectChat: (chatId: number, chat: Td.chat) => void,
): void {
  const isShown = usePersistentViewActive();
  useEffect(() => {
    if (chatId === null || !isShown) return;
    let isOpen = true;
    findSuccessor(chatId).then(
      (successor) => isOpen && successor && selectChat(successor.id, successor),
      () => {}, // the old group's history is still worth showing
    );
    return () => {
      isOpen = false;
    };
  }, [chatId, isShown, selectChat]);
}
