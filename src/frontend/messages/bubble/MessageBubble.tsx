import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { formatCount } from '../../foundation/format';
import { Comment } from '../../foundation/icons';
import { classNames } from '../../foundation/ui';
import { useAppearanceStore } from '../../telegram/preferences';
import { UploadProgressBar } from '../../telegram/sending';
import { useOpenThread } from './contexts';
import { ForwardedFromHeader } from './ForwardedFromHeader';
import styles from './MessageBubble.module.css';
import { MessageSenderHeader } from './MessageSenderHeader';
import { TimeLine } from './MessageTimestamp';
import { ReactionChips } from './ReactionChips';
import { hasReactions } from './reactions';

/** The props shared by all layouts of a message. */
export interface BubbleInputs {
  message: Td.message;
  /** The messages of the album that `message` represents, oldest first. */
  album?: readonly Td.message[];
  isMyMessage: boolean;
  /** Whether the recipient has read an outgoing message. */
  isRead: boolean;
  /** The sender, once loaded; null if the sender is a chat. */
  user: Td.user | null;
  /** Omit it where replying is not possible. */
  onReply?: (message: Td.message) => void;
}

interface MessageBubbleProps extends BubbleInputs {
  children: ReactNode;
  /** The content includes the time. */
  hideTimestamp?: boolean;
  /** The width of the content in pixels, if it is set by a picture and not by the text. */
  width?: number;
  /** A picture on its own: no sender line, and no frame unless it was forwarded. */
  isBare?: boolean;
}

export function MessageBubble(props: MessageBubbleProps) {
  const { message, album = [message], isMyMessage, isRead, user, onReply, width, isBare = false } = props;
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const showsTime = bubbleMode && !props.hideTimestamp;
  const isFramed = bubbleMode && (!isBare || Boolean(message.forward_info));
  const replies = message.is_channel_post ? message.interaction_info?.reply_info : undefined;

  return (
    <div
      className={classNames(styles.bubble, isFramed && (isMyMessage ? styles.sent : styles.received))}
      style={width ? { width: isFramed ? `calc(${width}px + 2 * var(--bubble-inset))` : width } : undefined}
    >
      {bubbleMode && !isBare && !isMyMessage && (
        <MessageSenderHeader message={message} user={user} onReply={onReply} />
      )}
      <ForwardedFromHeader message={message} />
      {props.children}
      {(showsTime || hasReactions(message)) && (
        <div className={styles.footer}>
          <ReactionChips message={message} />
          {showsTime && (
            <TimeLine
              message={message}
              album={album}
              isRead={isRead}
              isMyMessage={isMyMessage}
              place={isBare ? 'tag' : undefined}
            />
          )}
        </div>
      )}
      {message.sending_state && <UploadProgressBar messages={album} />}
      {replies && <CommentButton message={message} count={replies.reply_count} />}
    </div>
  );
}

function CommentButton({ message, count }: { message: Td.message; count: number }) {
  const openThread = useOpenThread();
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
