/** The frame around a message's content, and the contexts through which it reaches the screen around it. */
export {
  type MessageActionHandlers,
  MessageActionsContext,
  OpenThreadContext,
  type RowChat,
  useMessageActions,
  useOpenThread,
  useOptionalMessageActions,
} from './contexts';
export { ForwardedFromHeader } from './ForwardedFromHeader';
export { logFailure } from './logFailure';
export { type BubbleInputs, MessageBubble } from './MessageBubble';
export { MessageTimestamp, TimeLine } from './MessageTimestamp';
export { ReactionChips } from './ReactionChips';
export { chosenEmojiReactions, hasReactions, toggleReaction } from './reactions';
export { fullName, senderKey, useSenderColor } from './senders';
