/*
 * Chooses the text of a chat's row. The draft or last message gives a preview at once; if that
 * message could be an album part and has no text, the album's other parts are read and the first
 * caption found replaces the text, unless a draft is shown.
 */
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { useDraftAttachments } from '../../foundation/stores';
import { invokeOrThrow, onTelegramUpdate } from '../data';
import { messageTextOrCaption } from './messageText';
import { type ChatRowPreview, draftOrLastMessagePreview } from './previews';

const ALBUM_KINDS: ReadonlySet<string | undefined> = new Set<Td.MessageContent['_']>([
  'messagePhoto',
  'messageVideo',
  'messageDocument',
  'messageAudio',
]);
const MAX_ALBUM_SIZE = 10;

/** What a chat's row shows under its name: the draft, or else the last message. */
export function useChatPreview(chat: Td.chat): ChatRowPreview {
  const preview = draftOrLastMessagePreview(chat, useDraftAttachments(chat.id));
  const caption = useAlbumCaption(chat);
  return caption && !preview.isDraft ? { ...preview, text: caption } : preview;
}

/** The caption of the album that ends a chat, if another part than the last has it. */
function useAlbumCaption({ id: chatId, last_message: last }: Td.chat): string | undefined {
  const mayHaveCaption = last && ALBUM_KINDS.has(last.content?._) && !messageTextOrCaption(last);
  // The key is null unless `last` exists, which is what `last!` in `read` relies on.
  const { value } = useFollow(mayHaveCaption ? `${chatId} ${last.id}` : null, {
    subscribe: ({ refresh }) => onTelegramUpdate('updateMessageContent', { chatId }, refresh),
    read: () => readCaption(chatId, last!.id),
  });
  return value;
}

async function readCaption(chatId: number, lastId: number): Promise<string> {
  const { media_album_id: albumId } = await invokeOrThrow('getMessage', {
    chat_id: chatId,
    message_id: lastId,
  });
  // The id is a string, and '0' is truthy, so the second test is needed for messages outside an
  // album.
  if (!albumId || albumId === '0') return '';
  const { messages } = await window.zulvo.chats.history.getPage({ chatId, limit: MAX_ALBUM_SIZE });
  const captions = messages
    .filter((part) => part.media_album_id === albumId)
    .map((part) => messageTextOrCaption(part));
  // An empty string is falsy, so the row keeps its ordinary preview.
  return captions.find(Boolean) ?? '';
}
