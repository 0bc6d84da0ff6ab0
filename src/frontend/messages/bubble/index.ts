/** The frame around a message's content, and the contexts through which it reaches the screen around it. */
export {
  type AlbumContent,
  albumAsMessage,
  albumCaptionMessage,
  albumIdOf,
  albumPartAt,
  albumPartProps,
  isAlbumContent,
} from './album';
export {
  type MessageActionHandlers,
  MessageActionsContext,
  OpenThreadContext,
  type RowChat,
  useMessageActions,
  useOptionalMessageActions,
} from './contexts';
export { type BubbleInputs, MessageBubble } from './MessageBubble';
export { MessageTimestamp, TimeLine } from './MessageTimestamp';
export { chosenEmojiReactions, hasReactions, toggleReaction } from './reactions';
export { SentAt } from './SentAt';
export { senderKey, useSenderColor, useSenderName } from './senders';
