import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../shared/error-text';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { usePersistentViewActive } from '../../foundation/ui';
import {
  invokeGetMessageThread,
  invokeGetMessageThreadHistory,
  invokeOrThrow,
  onTelegramUpdate,
  TelegramRefusal,
  useChatWatch,
} from '../../telegram/data';
import { applyCommentUpdate, COMMENT_UPDATES, type CommentUpdate } from './comments';

export interface ChannelPost {
  chatId: number;
  messageId: number;
}

export interface Discussion {
  thread: Td.messageThreadInfo;
  /** The channel's linked group, in which the comments live. */
  chat: Td.chat;
  /** Oldest first. */
  comments: readonly Td.message[];
}

const MAX_LOADED_COMMENTS = 100;

/** A post's thread with its newest comments, kept current; for a component that is keyed by the post. */
export function useDiscussion({ chatId, messageId }: ChannelPost): {
  discussion: Discussion | null;
  loadError: string | null;
} {
  const { value: place, error: placeError } = useFollow(`${chatId}:${messageId}`, {
    async read() {
      const thread = await invokeGetMessageThread(chatId, messageId);
      return { thread, chat: await invokeOrThrow('getChat', { chat_id: thread.chat_id }) };
    },
  });
  const isShown = usePersistentViewActive();
  useChatWatch(chatId, isShown, false);
  useChatWatch(place?.chat.id, isShown, false);

  const [comments, setComments] = useState<readonly Td.message[] | null>(null);
  const [commentsError, setCommentsError] = useState<unknown>();
  useEffect(
    () => place && followComments({ chatId, messageId }, place.thread, setComments, setCommentsError),
    [chatId, messageId, place],
  );

  const error = placeError ?? commentsError;
  useEffect(() => {
    if (error) logFailure('Failed to load thread:', error);
  }, [error]);

  return {
    discussion: place && comments ? { ...place, comments } : null,
    loadError: error ? errorMessageOr(error, 'Unable to load this discussion.') : null,
  };
}

/** Returns a function that stops. Updates that come while the comments are being read are applied after them. */
function followComments(
  post: ChannelPost,
  thread: Td.messageThreadInfo,
  onComments: (comments: readonly Td.message[]) => void,
  onError: (error: unknown) => void,
): () => void {
  let comments: readonly Td.message[] | null = null;
  let isStopped = false;
  const waiting: CommentUpdate[] = [];

  function publish(base: readonly Td.message[]) {
    comments = waiting.splice(0).reduce((list, update) => applyCommentUpdate(list, update, thread), base);
    if (!isStopped) onComments(comments);
  }

  const unsubscribe = onTelegramUpdate(COMMENT_UPDATES, { chatId: thread.chat_id }, (update) => {
    waiting.push(update);
    if (comments) publish(comments);
  });
  readComments(post, thread).then(publish, (error) =>
    error instanceof TelegramRefusal ? publish([]) : onError(error),
  );

  return () => {
    isStopped = true;
    unsubscribe();
  };
}

/** The newest comments, oldest first. Telegram answers as few as it likes; only an empty page is the end. */
async function readComments(post: ChannelPost, thread: Td.messageThreadInfo): Promise<Td.message[]> {
  const newestFirst: Td.message[] = [];
  while (newestFirst.length < MAX_LOADED_COMMENTS) {
    const from = newestFirst.at(-1)?.id ?? 0;
    const limit = MAX_LOADED_COMMENTS - newestFirst.length;
    const page = await invokeGetMessageThreadHistory(post.chatId, post.messageId, from, 0, limit);
    const older = page.messages.filter((message) => message !== null && (!from || message.id < from));
    if (older.length === 0) break;
    newestFirst.push(...(older as Td.message[]));
  }
  // The group's copy of the post itself is none of them.
  return newestFirst.filter(({ id }) => id !== thread.message_thread_id).reverse();
}
