/** Renders each kind of content: texts, pictures, sound, files, polls and places. */
export { AlbumBubble } from './AlbumBubble';
export type { ContentInputs, ContentOf, ContentType } from './contentProps';
export { type BubbleContentType, MessageContent, UnsupportedMessage } from './MessageContent';
