import type { ChatListKey } from '../../../shared/telegram-records';
import { chatListFromKey } from '../../telegram/content';
import { setPinnedChatsOfList } from '../../telegram/data';
import { readPinnedChatIds } from '../catalog';

export function movePin(pinnedIds: readonly number[], from: number, to: number): number[] {
  const moved = [...pinnedIds];
  moved.splice(to, 0, ...moved.splice(from, 1));
  return moved;
}

/** How many places the pin at `index` moves while the one at `from` is dragged over `to`. */
export function pinDisplacement(index: number, from: number, to: number): number {
  if (index === from) return to - from;
  if (from < index && index <= to) return -1;
  return to <= index && index < from ? 1 : 0;
}

/** Puts the visible pins, in their new order, into the positions that they occupy among all pins. */
export function permutePins(allIds: readonly number[], shownIds: readonly number[]): number[] {
  const queue = shownIds.filter((id) => allIds.includes(id));
  return allIds.map((id) => (shownIds.includes(id) ? (queue.shift() ?? id) : id));
}

/** Telegram replaces all pins of a list at once, so those hidden by a category must be sent too. */
export async function reorderPinnedChats(listKey: ChatListKey, shownIds: readonly number[]): Promise<void> {
  const allIds = await readPinnedChatIds(listKey);
  if (allIds.length > 1) await setPinnedChatsOfList(chatListFromKey(listKey), permutePins(allIds, shownIds));
}
