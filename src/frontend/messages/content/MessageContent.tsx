/*
 * Picks the component that draws a message's content by the content's type tag, and hands it the
 * inputs, the content and the quote. A type without an entry in the table ends as a line of text
 * that names it. The table also defines BubbleContentType, so a new entry widens that type as
 * well.
 */
import type { ComponentType } from 'react';
import { AnimationMessage } from './AnimationMessage';
import { AudioMessage, VoiceNoteMessage } from './AudioMessages';
import { ContactMessage } from './ContactMessage';
import styles from './content.module.css';
import type { ContentInputs, ContentProps, ContentType } from './contentProps';
import { DocumentMessage } from './DocumentMessage';
import { PhotoMessage } from './PhotoMessage';
import { LocationMessage, VenueMessage } from './PlaceMessages';
import { PollMessage } from './PollMessage';
import { AnimatedEmojiMessage, StickerMessage } from './StickerMessage';
import { TextMessage } from './TextMessage';
import { quoteIn } from './textParts';
import { VideoMessage } from './VideoMessage';
import { VideoNoteMessage } from './VideoNoteMessage';

/**
 * With satisfies, each renderer is checked against the props of its own content type while the
 * exact keys are kept. A plain annotation would lose them, and BubbleContentType would then cover
 * all content types.
 */
const RENDERERS = {
  messageText: TextMessage,
  messagePhoto: PhotoMessage,
  messageVideo: VideoMessage,
  messageAudio: AudioMessage,
  messageSticker: StickerMessage,
  messageAnimatedEmoji: AnimatedEmojiMessage,
  messageAnimation: AnimationMessage,
  messageVoiceNote: VoiceNoteMessage,
  messageDocument: DocumentMessage,
  messageLocation: LocationMessage,
  messageContact: ContactMessage,
  messagePoll: PollMessage,
  messageVideoNote: VideoNoteMessage,
  messageVenue: VenueMessage,
} satisfies { [Type in ContentType]?: ComponentType<ContentProps<Type>> };

/** The contents that are shown in a bubble of their own. */
export type BubbleContentType = keyof typeof RENDERERS;

export function MessageContent(inputs: ContentInputs) {
  const { content } = inputs.message;
  // Widened so that a tag without a renderer can be looked up too and gives undefined.
  const renderers: Partial<Record<ContentType, unknown>> = RENDERERS;
  // The lookup loses the link between tag and props, so the cast restores it. It holds because the
  // key and the content passed below come from the same object.
  const Renderer = renderers[content._] as ComponentType<ContentProps<ContentType>> | undefined;
  if (!Renderer) return <UnsupportedMessage type={content._} />;
  // A video shows none.
  const quote = content._ === 'messageVideo' ? undefined : quoteIn(inputs);
  return <Renderer {...inputs} content={content} quote={quote} />;
}

export function UnsupportedMessage({ type }: { type: string }) {
  return <p className={styles.unsupported}>(Unsupported message type: {type})</p>;
}
