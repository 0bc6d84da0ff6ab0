import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { useAppearanceStore } from '../../telegram/preferences';
import { ForwardedFromHeader } from './ForwardedFromHeader';
import styles from './MessageBubble.module.css';
import { MessageTail } from './MessageTail';
import { TimeLine } from './MessageTimestamp';

/** The props shared by all layouts of a message. */
export interface BubbleInputs {
  message: Td.message;
  /** The messages of the album that `message` represents, oldest first. */
  album?: readonly Td.message[];
  isMyMessage: boolean;
  /** Whether the recipient has read an outgoing message. */
  isRead: boolean;
  /** Omit it where replying is not possible. */
  onReply?: (message: Td.message) => void;
  /** The message that this one replies to, as it is shown above the content. */
  quote?: ReactNode;
}

interface MessageBubbleProps extends BubbleInputs {
  children: ReactNode;
  /** The content includes the time. */
  hideTimestamp?: boolean;
  /** The width of the content in pixels, if it is set by a picture and not by the text. */
  width?: number;
  /** A picture on its own, which has a frame only if something else stands above it. */
  isBare?: boolean;
}

export function MessageBubble(props: MessageBubbleProps) {
  const { message, album, isMyMessage, isRead, onReply, quote, width, isBare = false } = props;
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const isFramed = bubbleMode && (!isBare || Boolean(message.forward_info || quote));

  return (
    <div
      className={classNames(styles.bubble, isFramed && (isMyMessage ? styles.sent : styles.received))}
      style={width ? { width: isFramed ? `calc(${width}px + 2 * var(--bubble-inset))` : width } : undefined}
    >
      <ForwardedFromHeader message={message} />
      {quote}
      {props.children}
      {bubbleMode && (
        <MessageTail message={message} album={album}>
          {!props.hideTimestamp && (
            <TimeLine
              message={message}
              album={album}
              isRead={isRead}
              isMyMessage={isMyMessage}
              place={isBare ? 'tag' : undefined}
            />
          )}
        </MessageTail>
      )}
      {bubbleMode && !isBare && !isMyMessage && onReply && (
        <button type="button" className={styles.replyButton} onClick={() => onReply(message)}>
          Reply
        </button>
      )}
    </div>
  );
}
