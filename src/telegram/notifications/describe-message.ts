/*
 * Chooses the text of a message's notification and tells service events from written messages. The
 * type name of the content picks a function from a table, which prefers the message's own words,
 * where it uses them, to a fixed label. Content without an entry, or with an empty result, gets
 * the general text.
 */
import { plainFileName } from '../../shared/attachment-kinds';
import { type Loose, type Td, typeName } from '../mirror';

/**
 * Maps each content's type name to its shape, so that the key of a describer also types its
 * parameter.
 */
type Contents = { [Content in Td.MessageContent as Content['_']]: Loose<Content> };
type Describers = { [Kind in keyof Contents]?: (content: Contents[Kind]) => string };

const unknownContent = 'New message';

const textOf = (text: Loose<Td.formattedText> | undefined) => trimmed(text?.text);
/**
 * Text of nothing but spaces becomes empty, which lets the `||` chains below move on to their next
 * choice.
 */
const trimmed = (text: string | undefined) => text?.trim() ?? '';

const describers: Describers = {
  messageText: ({ text }) => textOf(text),
  messagePhoto: ({ caption }) => textOf(caption) || 'Photo',
  messageVideo: ({ caption }) => textOf(caption) || 'Video',
  messageAnimation: ({ caption }) => textOf(caption) || 'GIF',
  messageDocument: ({ caption, document }) =>
    textOf(caption) || trimmed(plainFileName(document?.file_name)) || 'Document',
  messageAudio: ({ caption, audio }) => textOf(caption) || trimmed(audio?.title) || 'Audio',
  messageVoiceNote: ({ caption }) => textOf(caption) || 'Voice message',
  messageVideoNote: () => 'Video message',
  // Without an emoji the template starts with a space, which the trim removes.
  messageSticker: ({ sticker }) => `${sticker?.emoji ?? ''} Sticker`.trim(),
  messageContact: () => 'Contact',
  messageLocation: () => 'Location',
  messagePoll: ({ poll }) => textOf(poll?.question) || 'Poll',
};

/**
 * Matches beginnings only: `messageChat` covers `messageChatChangeTitle` and whatever else starts
 * that way.
 */
const serviceContents =
  /^message(Chat|BasicGroupChat|SupergroupChat|ForumTopic|VideoChat|InviteVideoChat|PinMessage|ScreenshotTaken|GameScore|ContactRegistered|CustomServiceAction|BotWriteAccess|ProximityAlert)/;

/** Whether the message reports an event in the chat and was not written by anybody. */
export const isServiceMessage = ({ content }: Loose<Td.message>): boolean =>
  serviceContents.test(typeName(content) ?? '');

/** The text of a message's notification. */
export function describeMessageForNotification({ content }: Loose<Td.message>): string {
  const kind = typeName(content);
  // Only the table's own keys count; a plain lookup would also find inherited names such as
  // `toString`.
  if (!content || !kind || !Object.hasOwn(describers, kind)) return unknownContent;
  const describe = describers[kind as keyof Describers] as (content: object) => string;
  return describe(content) || unknownContent;
}
