import { type RefObject, useCallback, useContext, useLayoutEffect, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { useLatest } from '../../foundation/kit';
import { whileUserStays } from '../../foundation/routes';
import { useUserStore } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';
import type { MessageRef, Messages } from '../../telegram/data';
import { HistorySession, type JumpOptions, type JumpTarget } from './historySession';
import { useOpenChat } from './useOpenChat';

/** The open chat and its history. No request throws: failures are reported in `messageHistoryError`. */
export interface ChatMessagesState {
  /** Null until it is resolved. */
  chat: Td.chat | null;
  /** The partner of a private chat. */
  user: Td.user | null;
  /** Newest first; empty while `chat` is null. */
  messages: Messages;
  /** The first page is loading and nothing is cached, or a jump or `goToLatest` is running. */
  isMessageHistoryLoading: boolean;
  /** The newest messages have not come yet since the chat was opened. */
  isOpening: boolean;
  /** The text of the last failed request. */
  messageHistoryError: string | null;
  /** The signed-in Telegram user; 0 without one. */
  myId: number;
  /** Loads the next older page. */
  handleLoadMore(): Promise<void>;
  /** Loads the next newer page after a jump. */
  handleLoadNewer(): Promise<void>;
  /** Scrolls to a message, loading the history around it if necessary. */
  jumpToMessage(message: MessageRef, options?: JumpOptions): Promise<void>;
  /** Repeats the request that `messageHistoryError` reports. */
  retry(): Promise<void>;
  /** Reloads the newest page and leaves the jumped state; also cancels a jump that is still loading. */
  goToLatest(): Promise<void>;
  /** Must be called when the user reaches or leaves the end of the list. */
  followReader(isAtEnd: boolean): void;
  /** The message to scroll to and to highlight, for two seconds after a jump. */
  jumpTarget: JumpTarget | null;
  /** The list shows messages around a jumped-to message instead of the newest ones. */
  isJumped: boolean;
  isJumpedRef: Readonly<RefObject<boolean>>;
  /** Changes whenever the whole list is replaced. */
  listKey: number;
}

const NO_MESSAGES: Messages = [];

/** `threadId` is the open topic of a forum; `isActive` is whether the chat page is visible. */
export function useChatMessages(
  chatId: number,
  threadId: number | null = null,
  initialChat: Td.chat | null = null,
  isActive = true,
): ChatMessagesState {
  const { chat, user } = useOpenChat(chatId, initialChat, isActive);
  const latestChat = useLatest(chat);
  const toasts = useContext(ToastContext);
  const session = useMemo(
    () =>
      new HistorySession(
        { chatId, threadId },
        () => latestChat.current,
        () => toasts?.show({ title: 'This message no longer exists' }),
      ),
    [chatId, threadId, latestChat, toasts],
  );
  // A layout effect, so that the history is requested before the data of the header, rows and composer.
  useLayoutEffect(() => session.open(), [session]);
  const { history, isLoading, isOpening, error, target, listKey } = useStore(session.view);

  // A search result that was chosen by keyboard is gone then, and the found message takes its place.
  const jumpToMessage = useCallback(
    (message: MessageRef, options?: JumpOptions) => {
      const control = document.activeElement;
      const stays = whileUserStays();
      return session.jumpTo(message, { ...options, takesFocus: () => !control?.isConnected && stays() });
    },
    [session],
  );

  return {
    chat,
    user,
    messages: chat ? history.messages : NO_MESSAGES,
    isMessageHistoryLoading: isLoading,
    isOpening,
    messageHistoryError: error,
    myId: useUserStore((state) => state.user?.id ?? Number(state.user_id)),
    handleLoadMore: session.loadOlder,
    handleLoadNewer: session.loadNewer,
    jumpToMessage,
    retry: session.retry,
    goToLatest: session.goToLatest,
    followReader: session.followReader,
    jumpTarget: target,
    isJumped: history.isJumped,
    isJumpedRef: useLatest(history.isJumped),
    listKey,
  };
}
