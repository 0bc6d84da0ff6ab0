import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { fetchSenderUser, getCachedSenderUser } from '../../foundation/avatars';
import { type FollowSource, follow } from '../../foundation/kit';
import { onceUncovered } from '../../foundation/ui';
import {
  messageForumTopicId,
  messageKey,
  onProjectionChange,
  unwatchVisibleMessages,
  useQuotedMessage,
  useTelegramUpdate,
  watchVisibleMessages,
} from '../../telegram/data';
import { changeMessage, MESSAGE_CHANGES } from '../history';

/** A message is seen once this share of it has come further into the list than its first line needs. */
export const SIGHT = { share: 0.1, belowEndPx: 20 };

interface MessageBubbleData {
  /** The message, including changes received since it was passed in. */
  message: Td.message;
  /** The sender; null until loaded, and if the sender is a chat. */
  user: Td.user | null;
  /** The message that it replies to; null until loaded. */
  replyMessage: Td.message | null;
  /** That message can't be loaded: it was deleted, or Telegram has refused it. */
  isReplyMissing: boolean;
  isRead: boolean;
  /** For the row's element: while it is in view, Telegram marks its messages as seen. */
  messageRef: RefObject<HTMLDivElement | null>;
}

interface RowView {
  /** The messages that the row shows; by default the one. */
  visibleMessages?: readonly Td.message[];
  place?: RowPlace;
}

export function useMessageBubbleData(
  initialMessage: Td.message,
  initialIsRead: boolean,
  { visibleMessages = [initialMessage], place = 'history' }: RowView = {},
): MessageBubbleData {
  const { chat_id: chatId, id: messageId } = initialMessage;
  const [changed, setChanged] = useState<{ from: Td.message; to: Td.message }>();
  useTelegramUpdate(MESSAGE_CHANGES, { chatId, messageId }, (update) =>
    setChanged((last) => ({
      from: initialMessage,
      to: changeMessage(last?.from === initialMessage ? last.to : initialMessage, update),
    })),
  );
  const message = changed?.from === initialMessage ? changed.to : initialMessage;

  const [readUpTo, setReadUpTo] = useState(0);
  const isRead = initialIsRead || messageId <= readUpTo;
  useTelegramUpdate('updateChatReadOutbox', message.is_outgoing && !isRead ? { chatId } : null, (update) =>
    setReadUpTo(update.last_read_outbox_message_id),
  );

  return {
    message,
    user: useSenderUser(message.sender_id),
    ...useReplyMessage(message),
    isRead,
    messageRef: useMessageVisibilityWatch(visibleMessages, place),
  };
}

function useSenderUser(sender: Td.MessageSender): Td.user | null {
  const userId = sender._ === 'messageSenderUser' ? sender.user_id : 0;
  const [loaded, setLoaded] = useState(() => getCachedSenderUser(userId));
  // Unlike `useFollow`, this does not re-render the row when Telegram only confirms the cached user.
  useEffect(() => {
    if (!userId) return;
    const source: FollowSource<Td.user | null> = {
      subscribe: ({ refresh }) => onProjectionChange({ usersChanged: userId }, refresh),
      read: () => fetchSenderUser(userId),
    };
    return follow(source, (user) => user && setLoaded(user)).dispose;
  }, [userId]);
  return (loaded?.id === userId ? loaded : getCachedSenderUser(userId)) ?? null;
}

function useReplyMessage({ reply_to: reply, chat_id: ownChatId }: Td.message) {
  const { message: replyMessage, isMissing: isReplyMissing } = useQuotedMessage(
    reply?._ === 'messageReplyToMessage'
      ? { chat_id: reply.chat_id || ownChatId, id: reply.message_id }
      : null,
  );
  return { replyMessage, isReplyMissing };
}

/** Where a row stands. Seen in a history, a message marks all that is older there as read; seen alone, it marks nothing else. */
export type RowPlace = 'history' | 'comments' | 'alone';

function watchMessages(messages: readonly Td.message[], place: RowPlace): () => void {
  const watches = messages.map((message): Parameters<typeof watchVisibleMessages> => {
    const { chat_id: chatId, id } = message;
    if (place === 'comments') return [chatId, { _: 'messageSourceMessageThreadHistory' }, [id]];
    if (place === 'alone') return [chatId, { _: 'messageSourceOther' }, [id]];
    const topicId = messageForumTopicId(message);
    const source = topicId === undefined ? null : ({ _: 'messageSourceForumTopicHistory' } as const);
    return [chatId, source, [id], topicId];
  });
  for (const watch of watches) watchVisibleMessages(...watch);
  return () => {
    for (const watch of watches) unwatchVisibleMessages(...watch);
  };
}

function useMessageVisibilityWatch(messages: readonly Td.message[], place: RowPlace) {
  const ref = useRef<HTMLDivElement>(null);
  const keys = messages.map(messageKey).join();
  const watch = useEffectEvent(() => watchMessages(messages, place));
  useEffect(() => {
    const row = ref.current;
    if (!keys || !row || typeof IntersectionObserver === 'undefined') return;
    let unwatch: (() => void) | undefined;
    const observer = new IntersectionObserver(
      (entries) => {
        unwatch?.();
        unwatch = entries.at(-1)?.isIntersecting ? onceUncovered(row, watch) : undefined;
      },
      { threshold: SIGHT.share, scrollMargin: `0px 0px ${-SIGHT.belowEndPx}px` },
    );
    observer.observe(row);
    return () => {
      observer.disconnect();
      unwatch?.();
    };
  }, [keys]);
  return ref;
}
