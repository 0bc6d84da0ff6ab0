// Photos and videos that were sent together: one row, with one status and one menu.
import type * as Td from 'tdlib-types';
import { resolveMessageId } from '../../telegram/data';
import { messageDeliveryStatus } from '../../telegram/sending';

export type AlbumContent = Td.messagePhoto | Td.messageVideo;

export const isAlbumContent = (content: Td.MessageContent): content is AlbumContent =>
  content._ === 'messagePhoto' || content._ === 'messageVideo';

/** The same for all messages of an album; undefined for a single message. */
export function albumIdOf({ media_album_id: id, content }: Td.message): string | undefined {
  return isAlbumContent(content) && id && id !== '0' ? id : undefined;
}

/** The first message with a caption, which is shown as the caption of the whole album. */
export function albumCaptionMessage(messages: readonly Td.message[]): Td.message | undefined {
  return messages.find(({ content }) => isAlbumContent(content) && content.caption?.text);
}

/** The part that stands for the album where only one can be shown or changed. */
export const leadingPart = (messages: readonly Td.message[]): Td.message =>
  (albumCaptionMessage(messages) ?? messages[0]) as Td.message;

/** The album as its newest message: edited or pinned if any part is, sent when all parts are, without reactions. */
export function albumAsMessage(messages: readonly Td.message[]): Td.message {
  const newest = messages.at(-1) as Td.message;
  const status = messageDeliveryStatus(messages, false);
  const info = newest.interaction_info;
  return {
    ...newest,
    edit_date: Math.max(...messages.map((message) => message.edit_date)),
    is_pinned: messages.some((message) => message.is_pinned),
    sending_state: messages.find((message) => messageDeliveryStatus(message, false) === status)
      ?.sending_state,
    interaction_info: info && { ...info, reactions: undefined },
  };
}

const PART = 'data-album-part';

/** Marks the element that shows one message of an album, by the id that it keeps when it is sent. */
export const albumPartProps = (id: number) => ({ [PART]: id });

/** The album's message that an event is about: the picture under the pointer, or the one with the caption. */
export function albumPartAt(target: EventTarget | null, messages: readonly Td.message[]): Td.message {
  const element = target instanceof Element ? target.closest(`[${PART}]`) : null;
  const id = Number(element?.getAttribute(PART));
  return messages.find((message) => resolveMessageId(message) === id) ?? leadingPart(messages);
}
