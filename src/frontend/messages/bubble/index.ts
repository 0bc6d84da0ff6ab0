/** The frame around a message's content, and the contexts that connect it to the surrounding screen. */
export {
  type AlbumContent,
  albumAsMessage,
  albumCaptionMessage,
  albumIdOf,
  albumPartAt,
  albumPartProps,
  isAlbumContent,
  leadingPart,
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
export { ListTimestamp, MessageTimestamp, TimeLine } from './MessageTimestamp';
export { chosenEmojiReactions, hasReactions, toggleReaction } from './reactions';
export { senderKey, useSenderColor, useSenderName } from './senders';
