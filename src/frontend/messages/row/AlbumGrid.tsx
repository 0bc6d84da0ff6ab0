/*
 * Draws an album as a single row. The last message is followed live and put back into the list,
 * and a combined message made from that list feeds the menu, the boundary and the layout, while
 * the bubble also gets the album itself.
 */
import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { sameFields, sameItems } from '../../../shared/equality';
import { MessageMenuTrigger } from '../actions';
import { albumAsMessage } from '../bubble';
import { AlbumBubble } from '../content';
import type { MessageRowProps } from './MessageRow';
import { RowBoundary } from './RowBoundary';
import { RowLayout } from './RowLayout';
import { useMessageBubbleData } from './useMessageBubbleData';

interface AlbumGridProps extends Omit<MessageRowProps, 'initialMessage' | 'inlineKeyboardState'> {
  /** Oldest first; never empty. */
  messages: readonly Td.message[];
}

/** The photos and videos of one album as one row, with one menu. */
export const AlbumGrid = memo(
  function AlbumGrid({
    messages,
    isRead,
    setSelectedReplyMessage,
    isTabStop,
    place,
    ...row
  }: AlbumGridProps) {
    // The cast relies on the list not being empty, as `at(-1)` would give undefined.
    const { messageRef, ...live } = useMessageBubbleData(messages.at(-1) as Td.message, isRead, {
      visibleMessages: messages,
      place,
    });
    // `with` copies the list, so the prop stays unchanged: 21, 22, 23 becomes 21, 22 and the live
    // 23. On an empty list it would throw.
    const album = messages.with(-1, live.message);
    // `message` stands after `...live` so that the combined message replaces the live last one.
    const inputs = { ...row, ...live, message: albumAsMessage(album), album };
    return (
      <MessageMenuTrigger
        ref={messageRef}
        message={inputs.message}
        chat={row.chat}
        album={album}
        isTabStop={isTabStop}
      >
        <RowBoundary message={inputs.message}>
          <RowLayout {...inputs}>
            <AlbumBubble {...inputs} onReply={setSelectedReplyMessage} />
          </RowLayout>
        </RowBoundary>
      </MessageMenuTrigger>
    );
  },
  // The list creates new groups whenever any message changes, so the messages themselves are compared.
  ({ messages: before, ...rest }, { messages: after, ...next }) =>
    sameItems(before, after) && sameFields(rest, next, Object.keys(next) as Array<keyof typeof next>),
);
