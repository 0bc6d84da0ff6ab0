import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { MessageMenuTrigger } from '../actions';
import type { RowChat } from '../bubble';
import type { InlineKeyboardState } from './InlineKeyboardMarkup';
import { MessageContentView } from './MessageContentView';
import { RowBoundary } from './RowBoundary';
import { useMessageBubbleData } from './useMessageBubbleData';

export interface MessageRowProps {
  /** The row follows the message's changes from here on. */
  initialMessage: Td.message;
  isMyMessage: boolean;
  isRead: boolean;
  /** The first of a run of one sender's messages; true by default. */
  isFirstInGroup?: boolean;
  chat: RowChat;
  /** Left out where nothing can be answered. */
  setSelectedReplyMessage?: (message: Td.message) => void;
  onJumpToMessage?: (message: Td.message) => void;
  onAvatarClick?: (user: Td.user) => void;
  onMentionClick?: (userId: number) => void;
  /** Without it, a bot's buttons are left out. */
  inlineKeyboardState?: InlineKeyboardState;
}

/** One message with its menu; it belongs inside a `MessageContextMenuManager`. */
export const MessageRow = memo(function MessageRow({
  initialMessage,
  isRead,
  setSelectedReplyMessage,
  ...row
}: MessageRowProps) {
  const { messageRef, ...live } = useMessageBubbleData(initialMessage, isRead);
  return (
    <MessageMenuTrigger ref={messageRef} message={live.message} chat={row.chat}>
      <RowBoundary message={live.message}>
        <MessageContentView {...row} {...live} onReply={setSelectedReplyMessage} />
      </RowBoundary>
    </MessageMenuTrigger>
  );
});
