/*
 * Looks among the chats that Telegram's search returns for a title for one whose last message is
 * still the user's own creation notice, so that a repeated attempt can go on with it.
 */
import type * as Td from 'tdlib-types';
import { isSameToTelegram } from '../../../shared/telegram-text';
import { invokeOrThrow, toTelegramTime } from '../../telegram/data';

const SEARCH_LIMIT = 50;
const creationNotices: ReadonlyArray<Td.MessageContent['_']> = [
  'messageBasicGroupChatCreate',
  'messageSupergroupChatCreate',
];

/** Finds an empty chat with this title that the user has created since then; null if there is none. */
export async function findCreatedChat(title: string, sinceMs: number): Promise<number | null> {
  // Message dates are whole seconds, so 5,900 ms is rounded down to 5; rounding up would miss a
  // chat made within that same second.
  const since = await toTelegramTime(Math.floor(sinceMs / 1000));
  const { chat_ids } = await invokeOrThrow('searchChats', { query: title, limit: SEARCH_LIMIT });
  const chats = await Promise.all(chat_ids.map((chat_id) => invokeOrThrow('getChat', { chat_id })));
  const isOwnCreation = ({ content, date, is_outgoing, is_channel_post }: Td.message) =>
    creationNotices.includes(content._) && (is_outgoing || is_channel_post) && date >= since;
  const found = chats.find(
    (chat) => isSameToTelegram(chat.title, title) && chat.last_message && isOwnCreation(chat.last_message),
  );
  return found?.id ?? null;
}
