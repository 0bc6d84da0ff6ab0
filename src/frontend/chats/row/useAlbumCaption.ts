import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { messageTextOrCaption } from '../../telegram/content';
import { invokeOrThrow } from '../../telegram/data';

const ALBUM_KINDS: ReadonlySet<string | undefined> = new Set<Td.MessageContent['_']>([
  'messagePhoto',
  'messageVideo',
  'messageDocument',
  'messageAudio',
]);
const MAX_ALBUM_SIZE = 10;

/**
 * The caption of the album that ends a chat, if another part than the last has it. The stored line of a chat has it only if
 * all parts have come while the program was running.
 */
export function useAlbumCaption({ id: chatId, last_message: last }: Td.chat): string | undefined {
  const mayHaveCaption = last && ALBUM_KINDS.has(last.content?._) && !messageTextOrCaption(last);
  const { value } = useFollow(mayHaveCaption ? `${chatId} ${last.id}` : null, {
    read: () => readCaption(chatId, last!.id),
  });
  return value;
}

async function readCaption(chatId: number, lastId: number): Promise<string> {
  const { media_album_id: albumId } = await invokeOrThrow('getMessage', {
    chat_id: chatId,
    message_id: lastId,
  });
  if (!albumId || albumId === '0') return '';
  const { messages } = await window.zulvo.chats.history.getPage({ chatId, limit: MAX_ALBUM_SIZE });
  const captions = messages
    .filter((part) => part.media_album_id === albumId)
    .map((part) => messageTextOrCaption(part));
  return captions.find(Boolean) ?? '';
}
