import { createStore } from '../../../foundation/stores';
import { useTelegramUpdate } from '../updates/telegramUpdates';

/** By chat, as last reported by Telegram. */
const useOnlineCounts = createStore<{ counts: ReadonlyMap<number, number> }>('cache', () => ({
  counts: new Map(),
}));

/** How many members of a group are online; 0 while that is not known. */
export const useOnlineMemberCount = (chatId: number): number =>
  useOnlineCounts(({ counts }) => counts.get(chatId) ?? 0);

/** Telegram reports the count only while a chat is open, so subscribe before anything shows it. */
export function useOnlineMemberUpdates(chatId: number | null): void {
  useTelegramUpdate('updateChatOnlineMemberCount', chatId === null ? null : { chatId }, (update) =>
    useOnlineCounts.setState(({ counts }) => ({
      counts: new Map(counts).set(update.chat_id, update.online_member_count),
    })),
  );
}
