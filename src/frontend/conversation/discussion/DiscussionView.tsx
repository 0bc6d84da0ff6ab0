import { type UIEvent, useEffect, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { formatCount } from '../../foundation/format';
import { ArrowLeft } from '../../foundation/icons';
import { useUserStore } from '../../foundation/stores';
import { Alert, IconButton } from '../../foundation/ui';
import { MessageContextMenuManager } from '../../messages/actions';
import { MessageRow } from '../../messages/row';
import { formatMessageTime } from '../../telegram/media';
import { CommentField } from './CommentField';
import { threadMessagePreview } from './comments';
import styles from './DiscussionView.module.css';
import { type ChannelPost, type Discussion, useDiscussion } from './useDiscussion';

const NEAR_START_PX = 600;

function commentCountText(count: number): string {
  if (count === 0) return 'No comments yet';
  return formatCount(count, 'Comment');
}

/** Key it by the post. */
export function DiscussionView({ post, onClose }: { post: ChannelPost; onClose(): void }) {
  const { discussion, loadError, loadOlder } = useDiscussion(post);
  return (
    <section className={styles.view} aria-label="Discussion">
      <div className={styles.header}>
        <IconButton size="sm" aria-label="Back" onClick={onClose}>
          <ArrowLeft size={18} />
        </IconButton>
        <h2>Discussion</h2>
        {discussion && <span>{commentCountText(discussion.thread.reply_info?.reply_count ?? 0)}</span>}
      </div>
      {discussion ? (
        <Comments {...discussion} onNearStart={loadOlder} />
      ) : (
        <div className={styles.placeholder}>
          {loadError ? <Alert severity="error">{loadError}</Alert> : 'Loading discussion...'}
        </div>
      )}
      <CommentField post={post} thread={discussion?.thread} />
    </section>
  );
}

function Comments({ thread, chat, comments, onNearStart }: Discussion & { onNearStart(): void }) {
  const myId = Number(useUserStore((state) => state.user_id));
  const [rootPost] = thread.messages;
  const end = useRef<HTMLDivElement>(null);
  const lastId = comments.at(-1)?.id;
  useEffect(() => {
    if (lastId) end.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
  }, [lastId]);

  const lastTop = useRef(0);
  function onScroll({ currentTarget: { scrollTop } }: UIEvent) {
    // The first comments are scrolled past on the way to the last.
    if (scrollTop < lastTop.current && scrollTop < NEAR_START_PX) onNearStart();
    lastTop.current = scrollTop;
  }

  return (
    // A comment can be neither answered nor edited here.
    <MessageContextMenuManager>
      <div className={styles.comments} onScroll={onScroll}>
        {rootPost && <RootPost message={rootPost} />}
        <p className={styles.banner}>Discussion started</p>
        {comments.length === 0 && (
          <p className={styles.placeholder}>No comments yet. Be the first to comment!</p>
        )}
        {comments.map((comment) => (
          <MessageRow
            key={comment.id}
            initialMessage={comment}
            chat={chat}
            isRead
            isMyMessage={comment.sender_id._ === 'messageSenderUser' && comment.sender_id.user_id === myId}
          />
        ))}
        <div ref={end} />
      </div>
    </MessageContextMenuManager>
  );
}

function RootPost({ message }: { message: Td.message }) {
  const views = message.interaction_info?.view_count ?? 0;
  return (
    <article className={styles.post}>
      <p dir="auto">{threadMessagePreview(message)}</p>
      <footer>
        {views > 0 && <span>👁 {views}</span>}
        <span>{formatMessageTime(message.date)}</span>
      </footer>
    </article>
  );
}
