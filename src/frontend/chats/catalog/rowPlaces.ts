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

/** Sorts chats in list order, and omits those after `end`, which belong to a later page. */
export function arrangeRows(
  chats: readonly ChatSummary[],
  listKey: ChatListKey,
  end: ChatListCursor | null,
): ChatSummary[] {
  return chats
    .map((chat) => ({ chat, place: placeOf(chat, listKey) }))
    .filter(({ place }) => !end || comparePlaces(place, end) <= 0)
    .sort((a, b) => comparePlaces(a.place, b.place))
    .map(({ chat }) => chat);
}
