import type * as Td from 'tdlib-types';
import { foldText } from '../../../shared/fold';
import type {
  ChatSearchItem,
  TelegramEntitySearchItem,
  UserSearchItem,
} from '../../../shared/telegram-records';
import { chatOfSummary } from '../catalog';

export interface SearchSections {
  /** The matches among the chats of the shown list, in its order. */
  localChats: readonly Td.chat[];
  chatResults: readonly ChatSearchItem[];
  peopleResults: readonly UserSearchItem[];
}

/** Until there are results, these are the loaded chats whose titles hold the text. */
export function splitSearchResults(
  chats: readonly Td.chat[],
  text: string,
  results?: readonly TelegramEntitySearchItem[] | null,
): SearchSections {
  if (!results) {
    const typed = foldText(text.trim());
    const localChats = chats.filter(({ title }) => foldText(title).includes(typed));
    return { localChats, chatResults: [], peopleResults: [] };
  }
  const found = new Map(
    results.flatMap((item) => (item.entityType === 'chat' ? [[Number(item.chatId), item]] : [])),
  );
  // The results are kept current; a loaded chat out of the list's view is not.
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
