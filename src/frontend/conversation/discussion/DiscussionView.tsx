/*
 * Shows the discussion of one channel post: a header with the comment count, the post with its
 * comments, and the field to write another. `useDiscussion` supplies the thread and the comments,
 * and until it does, a loading or error state takes the place of the list. The comment field is
 * rendered in either case and receives the thread once there is one. Telegram updates are used
 * here for the count, for announcing new comments and for scrolling to the user's own; the list
 * itself comes from the hook.
 */
import { useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { formatCount } from '../../foundation/format';
import { ArrowDown, ArrowLeft } from '../../foundation/icons';
import { useUserStore } from '../../foundation/stores';
import { EmptyState, IconButton, useEscape, useFocusSuccession } from '../../foundation/ui';
import { MessageContextMenuManager } from '../../messages/actions';
import { messageRows, moveFocusByKey, useFollowedEnd, useSpokenMessages } from '../../messages/list';
import { MessageRow } from '../../messages/row';
import { useTelegramUpdate } from '../../telegram/data';
import { MessageTime } from '../../telegram/media';
import { focusMessageFieldSoon } from '../composer';
import { CommentField } from './CommentField';
import { discussedPost, isInThread, threadMessagePreview } from './comments';
import styles from './DiscussionView.module.css';
import { type ChannelPost, type Discussion, useDiscussion } from './useDiscussion';

/**
 * Zero has its own wording. The caller also passes 0 when neither an update nor the thread gives a
 * count, so an unknown count reads the same as none.
 */
function commentCountText(count: number): string {
  if (count === 0) return 'No comments yet';
  return formatCount(count, 'Comment');
}

/** Must be keyed by the post. */
export function DiscussionView({ post, onClose }: { post: ChannelPost; onClose(): void }) {
  const { discussion, loadError, loadOlder } = useDiscussion(post);
  // Undefined until an update brings a count, and again if an update comes without reply info; the
  // header then falls back to the count loaded with the thread. This state belongs to one post, so
  // without a new key the next post would show the count of the previous one.
  const [count, setCount] = useState<number>();
  useTelegramUpdate(
    'updateMessageInteractionInfo',
    { chatId: post.chatId },
    ({ message_id, interaction_info }) => {
      if (message_id === post.messageId) setCount(interaction_info?.reply_info?.reply_count);
    },
  );
  useEscape(onClose);
  return (
    <section className={styles.view} aria-label="Discussion">
      <div className={styles.header}>
        <IconButton size="sm" aria-label="Back" onClick={onClose}>
          <ArrowLeft />
        </IconButton>
        <h2>Discussion</h2>
        {discussion && (
          <span>{commentCountText(count ?? discussion.thread.reply_info?.reply_count ?? 0)}</span>
        )}
      </div>
      {discussion ? (
        <Comments {...discussion} onNearStart={loadOlder} />
      ) : (
        <EmptyState tone={loadError ? 'error' : 'loading'} title={loadError || 'Loading discussion...'} />
      )}
      <CommentField post={post} thread={discussion?.thread} />
    </section>
  );
}

/**
 * Mounted only once the discussion has loaded, so the list can start at its end with the first
 * comments already in place.
 */
function Comments({ thread, chat, comments, onNearStart }: Discussion & { onNearStart(): void }) {
  // Converted because `isMyMessage` below compares with `===` against the numeric `user_id` of the
  // sender; an id held as a string would never match.
  const myId = Number(useUserStore((state) => state.user_id));
  const rootPost = discussedPost(thread);
  // The keys equal the `data-row` attributes rendered below, which is how `showFrom` finds a row.
  // Memoized so that the array changes only when `comments` does, not when `isAtBottom` is
  // toggled.
  const rows = useMemo(() => comments.map(({ id }) => ({ key: String(id) })), [comments]);
  const last = comments.at(-1);
  const [isAtBottom, setAtBottom] = useState(true);
  const scroll = useFollowedEnd({
    rows,
    startsAtEnd: true,
    followsEnd: true,
    isOpening: false,
    // Refers to `scroll` while it is still being assigned, which works only because the function
    // is called later and not during `useFollowedEnd` itself. For an index past the end, the
    // selector looks for a row named "undefined", finds none and nothing scrolls.
    showFrom: (index) =>
      scroll.scrollerRef.current?.querySelector(`[data-row="${rows[index]?.key}"]`)?.scrollIntoView(),
    onNearStart,
    onAtBottomChange: setAtBottom,
  });
  useFocusSuccession(scroll.scrollerRef, messageRows);
  const speak = useSpokenMessages();
  useTelegramUpdate('updateNewMessage', { chatId: thread.chat_id }, ({ message }) => {
    // The filter covers the whole chat, which can hold the comments of many posts; without this
    // check, comments on another post would be announced here.
    if (!isInThread(message, thread)) return;
    // The list has `aria-live` off, so a new comment is announced by this call. Only a message
    // still being sent, which is the user's own, then brings the list to its end, even if the user
    // had scrolled up.
    speak(message);
    // The list contains the new comment in the next frame.
    if (message.sending_state?._ === 'messageSendingStatePending') requestAnimationFrame(scroll.scrollToEnd);
  });

  return (
    // Without handlers, since comments cannot be replied to or edited here.
    <MessageContextMenuManager onSelectionDeleted={focusMessageFieldSoon}>
      <div className={styles.stage}>
        <div
          ref={scroll.scrollerRef}
          className={styles.comments}
          role="log"
          aria-label="Comments"
          // New comments are announced one by one; older ones, loaded while scrolling, are not.
          aria-live="off"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls the list once it has the focus.
          tabIndex={0}
          onKeyDown={(event) =>
            moveFocusByKey(
              event,
              rows.map(({ key }) => key),
            )
          }
          onScroll={scroll.onScroll}
        >
          <div ref={scroll.contentRef}>
            {rootPost && <RootPost message={rootPost} />}
            <p className={styles.banner}>Discussion started</p>
            {comments.length === 0 && (
              <EmptyState compact title="No comments yet. Be the first to comment!" />
            )}
            {comments.map((comment) => (
              <div key={comment.id} data-row={comment.id}>
                <MessageRow
                  initialMessage={comment}
                  chat={chat}
                  place="comments"
                  isRead
                  isMyMessage={
                    comment.sender_id._ === 'messageSenderUser' && comment.sender_id.user_id === myId
                  }
                  isTabStop={comment === last}
                />
              </div>
            ))}
          </div>
        </div>
        {!isAtBottom && (
          <IconButton
            size="sm"
            className={styles.toBottom}
            aria-label="Scroll to bottom"
            onClick={scroll.scrollToEnd}
          >
            <ArrowDown />
          </IconButton>
        )}
      </div>
    </MessageContextMenuManager>
  );
}

function RootPost({ message }: { message: Td.message }) {
  // Missing interaction info counts as zero views, and the footer then leaves the number out.
  const views = message.interaction_info?.view_count ?? 0;
  return (
    <article className={styles.post}>
      <p dir="auto">{threadMessagePreview(message)}</p>
      <footer>
        {views > 0 && <span>👁 {views}</span>}
        <span>
          <MessageTime date={message.date} />
        </span>
      </footer>
    </article>
  );
}
