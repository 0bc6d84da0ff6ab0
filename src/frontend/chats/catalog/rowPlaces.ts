import type { ChatListCursor, ChatListKey, ChatSummary } from '../../../shared/telegram-records';

function placeOf({ chatId, positions }: ChatSummary, listKey: ChatListKey): ChatListCursor {
  const position = positions.find((each) => each.listKey === listKey);
  return {
    isPinned: position?.isPinned ?? 0,
    orderKey: position?.pinOrderKey ?? position?.orderKey ?? '0',
    chatId,
  };
}

/** Orders have 64 bits, too many for a number. As text, they have no sign and no leading zeros. */
const compareOrders = (a: string, b: string) => a.length - b.length || (a < b ? -1 : a > b ? 1 : 0);

/** Negative if `a` comes first in the mirror's lists. */
function comparePlaces(a: ChatListCursor, b: ChatListCursor): number {
  return (
    b.isPinned - a.isPinned || compareOrders(b.orderKey, a.orderKey) || Number(b.chatId) - Number(a.chatId)
  );
}

/** Adds chats to rows in list order, and omits those after `end`, which belong to a later page. */
export function addInOrder(
  rows: readonly ChatSummary[],
  added: readonly ChatSummary[],
  listKey: ChatListKey,
  end: ChatListCursor | null,
): ChatSummary[] {
  const ordered = [...rows];
  for (const chat of added) {
    const place = placeOf(chat, listKey);
    if (end && comparePlaces(place, end) > 0) continue;
    let [low, high] = [0, ordered.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (comparePlaces(placeOf(ordered[middle]!, listKey), place) < 0) low = middle + 1;
      else high = middle;
    }
    ordered.splice(low, 0, chat);
  }
  return ordered;
}
