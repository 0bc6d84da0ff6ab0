/*
 * Finds the thread behind a channel post, loads its comments and keeps that list current while the
 * component is mounted. The hook first reads the thread and the chat that holds it; an effect then
 * starts a feed, which subscribes to that chat's updates, reads the newest comments and passes
 * each new list back through a callback. The first read and the older pages go through the same
 * paging loop. When a gap in the chat's updates ends, the effect stops the feed and starts a new
 * one.
 */
import { useEffect, useRef, useState } from 'react';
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
  useTelegramUpdate,
} from '../../telegram/data';
import { applyCommentUpdate, COMMENT_UPDATES, type CommentUpdate } from './comments';

export interface ChannelPost {
  chatId: number;
  messageId: number;
}

export interface Discussion {
  thread: Td.messageThreadInfo;
  /** The channel's linked group, which contains the comments. */
  chat: Td.chat;
  /** Oldest first. */
  comments: readonly Td.message[];
}

const COMMENTS_PER_PAGE = 100;

/** A post's thread with its newest comments, kept up to date. The component must be keyed by the post. */
export function useDiscussion({ chatId, messageId }: ChannelPost): {
  discussion: Discussion | null;
  loadError: string | null;
  loadOlder(): void;
} {
  // The requests run in sequence because the chat to fetch is named by the thread's `chat_id`, not
  // by the post's `chatId`.
  const { value: place, error: placeError } = useFollow(`${chatId}:${messageId}`, {
    async read() {
      const thread = await invokeGetMessageThread(chatId, messageId);
      return { thread, chat: await invokeOrThrow('getChat', { chat_id: thread.chat_id }) };
    },
  });
  const isShown = usePersistentViewActive();
  useChatWatch(chatId, { enabled: isShown });
  useChatWatch(place?.chat.id, { enabled: isShown, isPart: true });

  const [comments, setComments] = useState<readonly Td.message[] | null>(null);
  const [commentsError, setCommentsError] = useState<unknown>();
  // A ref, so that `loadOlder` reaches the current feed without a render. It is null until the
  // thread is known.
  const feed = useRef<CommentFeed>(null);
  const gaps = useEndedGaps(place?.chat.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a gap, the comments are read again.
  useEffect(() => {
    if (!place) return;
    // A restart leaves the shown comments in place until the new feed publishes. Its first list
    // then replaces them whole, including older pages loaded before.
    feed.current = followComments({ chatId, messageId }, place.thread, setComments, setCommentsError);
    return feed.current.stop;
  }, [chatId, messageId, place, gaps]);

  const error = placeError ?? commentsError;
  useEffect(() => {
    if (error) logFailure('Failed to load thread:', error);
  }, [error]);

  return {
    discussion: place && comments ? { ...place, comments } : null,
    loadError: error ? errorMessageOr(error, 'Unable to load this discussion.') : null,
    loadOlder: () => feed.current?.loadOlder(),
  };
}

/**
 * How often Telegram has found a chat's last message again, as after a long sleep: it has not reported the messages that
 * came meanwhile.
 */
function useEndedGaps(chatId: number | undefined): number {
  const [count, setCount] = useState(0);
  const hasGap = useRef(false);
  // An update without a last message opens a gap, and the next one with a message closes it and
  // raises the count. Null followed by a message takes the count from 0 to 1; two messages in a
  // row leave it alone.
  useTelegramUpdate('updateChatLastMessage', chatId ? { chatId } : null, ({ last_message }) => {
    if (last_message && hasGap.current) setCount(count + 1);
    hasGap.current = !last_message;
  });
  return count;
}

interface CommentFeed {
  loadOlder(): void;
  stop(): void;
}

/** Updates that arrive while comments are loading are applied afterwards. */
function followComments(
  post: ChannelPost,
  thread: Td.messageThreadInfo,
  onComments: (comments: readonly Td.message[]) => void,
  onError: (error: unknown) => void,
): CommentFeed {
  // Null until the first read ends, which is different from an empty list: it makes updates wait,
  // and it decides how a failed read is handled.
  let comments: readonly Td.message[] | null = null;
  let isReading = false;
  let hasMore = true;
  let missed: CommentUpdate[] = [];

  function publish(next: readonly Td.message[]) {
    comments = next;
    onComments(comments);
  }

  const unsubscribe = onTelegramUpdate(COMMENT_UPDATES, { chatId: thread.chat_id }, (update) => {
    // Recorded even when it is applied at once. The page being read may still contain a message
    // that this update deletes, so `read` applies it again to the joined list.
    missed.push(update);
    if (comments) publish(applyCommentUpdate(comments, update, thread));
  });

  async function read() {
    // One read at a time: a second one would empty `missed` under the first and ask for the same
    // page.
    if (isReading || !hasMore) return;
    isReading = true;
    missed = [];
    try {
      // The list is oldest first, so its first id marks where older comments begin. 0 asks for the
      // newest.
      const older = await readComments(post, thread, comments?.[0]?.id ?? 0);
      // A short page does not end the thread, an empty one does: after pages of 100 and 37, one
      // more read is needed to find the end.
      hasMore = older.length > 0;
      const whole = [...older, ...(comments ?? [])];
      publish(
        missed.reduce<readonly Td.message[]>(
          (list, update) => applyCommentUpdate(list, update, thread),
          whole,
        ),
      );
    } catch (error) {
      // Once comments are shown, a failure is just logged and `hasMore` stays true, so a later
      // call tries again. On the first read, a refusal by Telegram counts as a thread without
      // comments, and other errors go to the caller.
      if (comments) logFailure('Failed to load older comments:', error);
      else if (error instanceof TelegramRefusal) publish([]);
      else onError(error);
    }
    isReading = false;
  }
  // Starts after the subscription, so that a comment arriving during the read is not lost.
  void read();

  return {
    loadOlder: () => void read(),
    stop: unsubscribe,
  };
}

/** The last comments before a message, or of all, oldest first. Telegram may return fewer than requested. */
async function readComments(
  post: ChannelPost,
  thread: Td.messageThreadInfo,
  before: number,
): Promise<Td.message[]> {
  const newestFirst: Td.message[] = [];
  while (newestFirst.length < COMMENTS_PER_PAGE) {
    // Each round continues from the oldest message so far and asks for the rest: if the first page
    // brings 60, the next asks for 40. Messages with an id not below `from` are dropped, since a
    // page that repeated its starting message would otherwise keep the loop going.
    const from = newestFirst.at(-1)?.id ?? before;
    const limit = COMMENTS_PER_PAGE - newestFirst.length;
    const page = await invokeGetMessageThreadHistory(post.chatId, post.messageId, from, 0, limit);
    const older = page.messages.filter((message) => message !== null && (!from || message.id < from));
    if (older.length === 0) break;
    newestFirst.push(...(older as Td.message[]));
  }
  // Excludes the group's copy of the post itself.
  const postIds = [thread.message_thread_id, ...thread.messages.map(({ id }) => id)];
  // The post's copies are removed after counting, so a full read can return slightly fewer than
  // 100 comments.
  return newestFirst.filter(({ id }) => !postIds.includes(id)).reverse();
}
