/*
 * Turns the content of a replied-to message into one line of text, by looking up a wording
 * function under the content's `_` tag.
 */
import type * as Td from 'tdlib-types';
import { pollPreviewText } from '../../telegram/content';

type Wordings = { [Content in Td.MessageContent as Content['_']]?: (content: Content) => string };

const WORDINGS: Wordings = {
  messageText: ({ text }) => text.text,
  // `||` rather than `??`, so that an empty caption also gives way to the next choice.
  messagePhoto: ({ caption }) => caption?.text || 'Photo',
  messageVideo: ({ caption }) => caption?.text || 'Video',
  messageDocument: ({ caption, document }) => caption?.text || document?.file_name || 'Document',
  messageAudio: ({ caption, audio }) => caption?.text || audio?.title || 'Audio',
  messageVoiceNote: ({ caption }) => caption?.text || 'Voice message',
  messageVideoNote: () => 'Video message',
  messageSticker: ({ sticker }) => `${sticker?.emoji ?? ''} Sticker`,
  messageAnimation: ({ caption }) => caption?.text || 'GIF',
  messagePoll: ({ poll }) => pollPreviewText(poll),
};

/** The one line that stands for a replied-to message. */
export function replyPreviewText(content: Td.MessageContent): string {
  // The cast is sound because the key and the argument come from the same content.
  const word = WORDINGS[content._] as ((content: Td.MessageContent) => string) | undefined;
  return word?.(content) ?? 'Unsupported message type';
}
