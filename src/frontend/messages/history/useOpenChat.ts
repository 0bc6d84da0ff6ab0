import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { chatFromSummary } from '../../telegram/content';
import {
  invokeOrThrow,
  knownBasicGroupChats,
  lookupChatOrNull,
  onProjectionChange,
  useChatWatch,
} from '../../telegram/data';

/** The open chat, kept current and watched, and the partner of a private one. */
export function useOpenChat(chatId: number, initialChat: Td.chat | null, isActive: boolean) {
  const [loaded, setLoaded] = useState<Td.chat | null>(null);
  const chat = [loaded, initialChat].find((candidate) => candidate?.id === chatId) ?? null;

  useEffect(() => {
    let latestLoad = 0;
    const load = () => {
      const ownLoad = ++latestLoad;
      void lookupChatOrNull(chatId).then((found) => found && ownLoad === latestLoad && setLoaded(found));
    };
    const unsubscribe = onProjectionChange({ chatsChanged: chatId }, load);
    load();
    return () => {
      latestLoad += 1;
      unsubscribe();
    };
  }, [chatId]);

  // The stored summary is available sooner than Telegram's data, and also offline.
  const { value: stored } = useFollow(chat ? null : chatId, {
    read: async () => {
      const [summary] = (await chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] })).items;
      return summary ? chatFromSummary(summary) : null;
    },
  });
  const shown = chat ?? stored ?? null;

  const isBasicGroup = shown?.type._ === 'chatTypeBasicGroup';
  useEffect(() => {
    if (isBasicGroup) knownBasicGroupChats.add(chatId);
  }, [chatId, isBasicGroup]);

  const partnerId = shown?.type._ === 'chatTypePrivate' ? shown.type.user_id || chatId : null;
  const { value: user = null } = useFollow(partnerId, {
    read: () => invokeOrThrow('getUser', { user_id: partnerId }),
  });

  useChatWatch(chatId, { enabled: isActive, protect: true });
  // Keeps the chat open in Telegram, so that its updates keep arriving while another page is shown.
  useChatWatch(chatId, {});

  return { chat: shown, user };
}
