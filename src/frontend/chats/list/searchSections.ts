import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import type {
  ChatSearchItem,
  TelegramEntitySearchItem,
  UserSearchItem,
} from '../../../shared/telegram-records';
import { chatOfSummary } from '../catalog';

export interface SearchSections {
  /** The matching chats of the visible list, in its order. */
  localChats: readonly Td.chat[];
  chatResults: readonly ChatSearchItem[];
  peopleResults: readonly UserSearchItem[];
}

/** Before there are results, `localChats` are the loaded chats whose titles contain the text. */
export function splitSearchResults(
  chats: readonly Td.chat[],
  text: string,
  results?: readonly TelegramEntitySearchItem[] | null,
): SearchSections {
  if (!results) {
    const matches = nameMatcher(text);
    const localChats = chats.filter(({ title }) => matches(title));
    return { localChats, chatResults: [], peopleResults: [] };
  }
  const found = new Map(
    results.flatMap((item) => (item.entityType === 'chat' ? [[Number(item.chatId), item]] : [])),
  );
  // Uses the results' data, since loaded chats out of view may be outdated.
  const localChats = chats.flatMap(({ id }) => {
    const item = found.get(id);
    return found.delete(id) && item ? chatOfSummary(item.chat) : [];
  });
  return {
    localChats,
    chatResults: [...found.values()],
    peopleResults: results.filter((item) => item.entityType === 'user'),
  };
}
