import type * as Td from 'tdlib-types';
import { formattedTextOfMessage } from '../media';

/** The part of a message that its text is read from. */
export type MessageWithContent = { content?: Td.MessageContent | null } | null | undefined;

const CAPTIONED_TYPES: ReadonlySet<string> = new Set([
  'messagePhoto',
  'messageVideo',
  'messageAudio',
  'messageDocument',
  'messageVoiceNote',
  'messageAnimation',
  'messageLocation',
  'messageContact',
  'messageVenue',
]);

/** The text or caption of content that can be copied. */
export function formattedTextOrCaption(message: MessageWithContent): Td.formattedText | undefined {
  const type = message?.content?._ ?? '';
  return type === 'messageText' || CAPTIONED_TYPES.has(type) ? formattedTextOfMessage(message) : undefined;
}

export function messageTextOrCaption(message: MessageWithContent): string {
  return formattedTextOrCaption(message)?.text ?? '';
}

/** The initial text of the editor when the message is edited. */
export function editableMessageText(message: MessageWithContent): string {
  return messageTextOrCaption(message);
}
