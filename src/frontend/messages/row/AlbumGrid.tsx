import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { sameFields, sameItems } from '../../../shared/equality';
import { MessageMenuTrigger } from '../actions';
import { AlbumBubble, albumCaptionMessage } from '../content';
import type { MessageRowProps } from './MessageRow';
import { RowBoundary } from './RowBoundary';
import { RowLayout } from './RowLayout';
import { useMessageBubbleData } from './useMessageBubbleData';

export interface AlbumGridProps extends Omit<MessageRowProps, 'initialMessage' | 'inlineKeyboardState'> {
  /** Oldest first; never empty. */
  messages: readonly Td.message[];
}

/** The photos and videos of one album as one row, with one menu. */
export const AlbumGrid = memo(
  function AlbumGrid({ messages, isRead, setSelectedReplyMessage, ...row }: AlbumGridProps) {
    const { messageRef, ...live } = useMessageBubbleData(messages.at(-1) as Td.message, isRead, messages);
    const editTarget = albumCaptionMessage(messages) ?? messages[0] ?? live.message;
    return (
      <MessageMenuTrigger
        ref={messageRef}
        message={live.message}
        chat={row.chat}
        album={{ messages, editTarget }}
      >
        <RowBoundary message={live.message}>
          <RowLayout {...row} {...live}>
            <AlbumBubble {...row} {...live} messages={messages} onReply={setSelectedReplyMessage} />
          </RowLayout>
        </RowBoundary>
      </MessageMenuTrigger>
    );
  },
  // The list groups anew whenever any message changes.
  ({ messages: before, ...rest }, { messages: after, ...next }) =>
    sameItems(before, after) && sameFields(rest, next, Object.keys(next) as Array<keyof typeof next>),
);
