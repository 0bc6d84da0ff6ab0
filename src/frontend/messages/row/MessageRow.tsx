import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { MessageMenuTrigger } from '../actions';
import type { RowChat } from '../bubble';
import type { InlineKeyboardState } from './InlineKeyboardMarkup';
import { MessageContentView } from './MessageContentView';
import { RowBoundary } from './RowBoundary';
import { type RowPlace, useMessageBubbleData } from './useMessageBubbleData';

export interface MessageRowProps {
  /** The initial message; the row follows its changes. */
  initialMessage: Td.message;
  isMyMessage: boolean;
  isRead: boolean;
  /** The first of consecutive messages by one sender; true by default. */
  isFirstInGroup?: boolean;
  /** Whether Tab reaches the message itself, not only the controls in it. */
  isTabStop?: boolean;
  chat: RowChat;
  /** By default in the history of its chat. */
  place?: RowPlace;
  /** Omit it where replying is not possible. */
  setSelectedReplyMessage?: (message: Td.message) => void;
  onJumpToMessage?: (message: Td.message) => void;
  onAvatarClick?: (user: Td.user) => void;
  onMentionClick?: (userId: number) => void;
  /** Omit it to hide a bot's buttons. */
  inlineKeyboardState?: InlineKeyboardState;
}

/** A message with its menu; must be inside a `MessageContextMenuManager`. */
export const MessageRow = memo(function MessageRow({
  initialMessage,
  isRead,
  setSelectedReplyMessage,
  isTabStop,
  place,
  ...row
}: MessageRowProps) {
  const { messageRef, ...live } = useMessageBubbleData(initialMessage, isRead, { place });
  return (
    <MessageMenuTrigger ref={messageRef} message={live.message} chat={row.chat} isTabStop={isTabStop}>
      <RowBoundary message={live.message}>
        <MessageContentView {...row} {...live} onReply={setSelectedReplyMessage} />
      </RowBoundary>
    </MessageMenuTrigger>
  );
});
