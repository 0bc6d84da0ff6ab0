/*
 * Lays out what follows the content of a message, leaving out each part that has nothing to show.
 * The footer appears for a time or for reactions, so a message without either gets no empty line.
 * Upload progress covers the whole album, or the message alone if no album is given.
 */
import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { formatCount } from '../../foundation/format';
import { Comment } from '../../foundation/icons';
import { UploadProgressBar } from '../../telegram/sending';
import { useOpenThread } from './contexts';
import styles from './MessageBubble.module.css';
import { ReactionChips } from './ReactionChips';
import { hasReactions } from './reactions';

interface MessageTailProps {
  message: Td.message;
  album?: readonly Td.message[];
  /** The time, on the same line as the reactions. */
  children?: ReactNode;
}

/** What comes and goes below a message's content: reactions, the progress of an upload, comments. */
export function MessageTail({ message, album = [message], children }: MessageTailProps) {
  // Only channel posts get a comment button; reply information on another message is ignored. A
  // post without any has no button either.
  const replies = message.is_channel_post ? message.interaction_info?.reply_info : undefined;
  return (
    <>
      {(children || hasReactions(message)) && (
        <div className={styles.footer}>
          <ReactionChips message={message} />
          {children}
        </div>
      )}
      {message.sending_state && <UploadProgressBar messages={album} />}
      {replies && <CommentButton message={message} count={replies.reply_count} />}
    </>
  );
}

/**
 * A count of 0 still gives a button, which then invites the first comment.
 */
function CommentButton({ message, count }: { message: Td.message; count: number }) {
  const openThread = useOpenThread();
  // Without a way to open threads in the context, the button would do nothing, so it is left out.
  if (!openThread) return null;
  return (
    <button
      type="button"
      className={styles.commentButton}
      onClick={() => openThread({ chatId: message.chat_id, messageId: message.id })}
    >
      <Comment size={16} />
      {count > 0 ? formatCount(count, 'Comment') : 'Leave a Comment'}
    </button>
  );
}
