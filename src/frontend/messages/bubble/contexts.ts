import { createContext, use } from 'react';
import type * as Td from 'tdlib-types';

/** The chat data that a message's row and menu need. */
export type RowChat = Pick<Td.chat, 'id' | 'title' | 'type' | 'permissions' | 'has_protected_content'>;

/** Actions on a message of the list. None throws or needs to be awaited. */
export interface MessageActionHandlers {
  /** Absent where replying is not possible, as `onEdit` is where editing is not possible. */
  onReply?(message: Td.message): void;
  onViewInTopic(message: Td.message): void;
  onEdit?(message: Td.message): void;
  /** Pins the message, or unpins a pinned one. */
  onPin(message: Td.message): void;
  onStopPoll(message: Td.message): void;
  onCopyText(message: Td.message): void;
  onCopyUsername(username: string): void;
  onCopyUrl(url: string): void;
  onCopyMessageLink(message: Td.message): void;
  onCopyMedia(message: Td.message): void;
  onSaveAs(message: Td.message): void;
  onForward(messages: readonly Td.message[]): void;
  /**
   * Deletes one message at once, and several after confirmation; for pending ones this cancels the sending.
   */
  onDelete(messages: readonly Td.message[]): void;
  /** Toggles the selection of the messages. */
  onSelect(messages: readonly Td.message[]): void;
  onReport(message: Td.message): void;
  /** Adds or removes the reaction. */
  onReaction(message: Td.message, emoji: string): void;
  /** Opens a user's profile. */
  onOpenUser(userId: number): void;
  /** Whether this is a forum's view of all topics together. */
  isForumAllView: boolean;
  isBotChat: boolean;
}

export const MessageActionsContext = createContext<MessageActionHandlers | null>(null);

export const useOptionalMessageActions = () => use(MessageActionsContext);

export function useMessageActions(): MessageActionHandlers {
  const actions = useOptionalMessageActions();
  if (!actions) throw new Error('useMessageActions must be used within MessageContextMenuManager');
  return actions;
}

/** Opens the comments of a channel post; null where that is not possible. */
export const OpenThreadContext = createContext<
  ((post: { chatId: number; messageId: number }) => void) | null
>(null);

export const useOpenThread = () => use(OpenThreadContext);
