import { useEffect } from 'react';
import { useOnlineMemberUpdates } from '../presence/onlineMembers';

interface ChatWatchOptions {
  enabled?: boolean;
  /** Keeps the content of a protected chat out of screenshots. */
  protect?: boolean;
  /** Only a part of the chat is shown, such as the comments on one post: it stays marked as unread. */
  isPart?: boolean;
}

/** Tells the main process that the chat is on screen, which opens it in Telegram. */
export function useChatWatch(
  chatId: number | null | undefined,
  { enabled = true, protect = false, isPart = false }: ChatWatchOptions,
): void {
  useOnlineMemberUpdates((enabled && chatId) || null);
  useEffect(() => {
    if (!chatId || !enabled) return;
    const view = window.zulvo.window;
    const subscriptionId = crypto.randomUUID();
    // The chat is readable without a watch, and signing out ends a watch as well.
    view.watchChat({ subscriptionId, chatId, protect, isPart }).catch(() => {});
    return () => void view.unwatchChat(subscriptionId).catch(() => {});
  }, [chatId, enabled, protect, isPart]);
}
