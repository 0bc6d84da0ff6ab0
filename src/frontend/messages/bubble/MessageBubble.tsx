import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { useAppearanceStore } from '../../telegram/preferences';
import { ForwardedFromHeader } from './ForwardedFromHeader';
import styles from './MessageBubble.module.css';
import { MessageSenderHeader } from './MessageSenderHeader';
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
  /** The sender, once loaded; null if the sender is a chat. */
  user: Td.user | null;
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
  /** A picture on its own: no sender line, and a frame only if something else stands above it. */
  isBare?: boolean;
}

export function MessageBubble(props: MessageBubbleProps) {
  const { message, album, isMyMessage, isRead, quote, width, isBare = false } = props;
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const isFramed = bubbleMode && (!isBare || Boolean(message.forward_info || quote));

  return (
    <div
      className={classNames(
        styles.bubble,
        isBare && styles.bare,
        isFramed && (isMyMessage ? styles.sent : styles.received),
      )}
      style={width ? { width: isFramed ? `calc(${width}px + 2 * var(--bubble-inset))` : width } : undefined}
    >
      {bubbleMode && !isBare && !isMyMessage && <MessageSenderHeader {...props} />}
      <ForwardedFromHeader message={message} />
      {quote}
      {props.children}
      <MessageTail message={message} album={album}>
        {bubbleMode && !props.hideTimestamp && (
          <TimeLine
            message={message}
            album={album}
            isRead={isRead}
            isMyMessage={isMyMessage}
            place={isBare ? 'tag' : undefined}
          />
        )}
      </MessageTail>
    </div>
  );
}
