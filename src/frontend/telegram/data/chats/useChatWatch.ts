import { useEffect } from 'react';
import { useOnlineMemberUpdates } from '../presence/onlineMembers';

/**
 * Tells the main process that the chat is on screen: it opens the chat in Telegram and guards protected
 * content.
 */
export function useChatWatch(chatId: number | null | undefined, enabled = true, protect = true): void {
  useOnlineMemberUpdates((enabled && chatId) || null);
  useEffect(() => {
    if (!chatId || !enabled) return;
    const view = window.zulvo.window;
    const subscriptionId = crypto.randomUUID();
    // The chat is readable without a watch, and signing out ends a watch as well.
    view.watchChat({ subscriptionId, chatId, protect }).catch(() => {});
    return () => void view.unwatchChat(subscriptionId).catch(() => {});
  }, [chatId, enabled, protect]);
}
