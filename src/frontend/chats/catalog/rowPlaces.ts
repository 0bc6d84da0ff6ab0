// The loaded rows are the top of a list, down to its cursor. They stay so when only the changed chats are read again.

import { firstWhere } from '../../../shared/bisect';
import { sliceInto } from '../../../shared/slices';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatSummary,
} from '../../../shared/telegram-records';
import { chatProjectionClient, MAX_PAGE_ROWS } from '../../foundation/clients';

/** Where a chat stands in one list. */
export type RowPlace = ChatListCursor;

export function placeOf({ chatId, positions }: ChatSummary, listKey: ChatListKey): RowPlace {
  const position = positions.find((each) => each.listKey === listKey);
  return {
    isPinned: position?.isPinned ?? 0,
    orderKey: position?.pinOrderKey ?? position?.orderKey ?? '0',
    chatId,
  };
}

/** The order of the mirror's lists. Orders have 64 bits, more than a number holds. */
function comesBefore(a: RowPlace, b: RowPlace): boolean {
  const lead =
    a.isPinned - b.isPinned || BigInt(a.orderKey) - BigInt(b.orderKey) || BigInt(a.chatId) - BigInt(b.chatId);
  return lead > 0;
}

function countRowsBefore(rows: readonly RowPlace[], place: RowPlace): number {
  return firstWhere(rows, (row) => !comesBefore(row, place));
}

/** A chat that comes twice has moved between two reads; it keeps its first place until that change is announced. */
export function appendRows(rows: readonly RowPlace[], next: readonly RowPlace[]): RowPlace[] {
  const seen = new Set<string>();
  return [...rows, ...next].filter(({ chatId }) => !seen.has(chatId) && seen.add(chatId));
}

/** Takes the changed chats out and puts those that are `listed` back in. What lies beyond `end` is a later page's. */
export function replaceRows(
  rows: readonly RowPlace[],
  changedIds: ReadonlySet<string>,
  listed: readonly RowPlace[],
  end: ChatListCursor | null,
): RowPlace[] {
  const placed = rows.filter(({ chatId }) => !changedIds.has(chatId));
  for (const place of listed)
    if (!end || !comesBefore(end, place)) placed.splice(countRowsBefore(placed, place), 0, place);
  return placed;
}

/** Those of the chats that the list holds under its filters. */
export async function readListedChats(
  listKey: ChatListKey,
  filters: ChatListFilters,
  chatIds: readonly string[],
): Promise<ChatSummary[]> {
  const pages = sliceInto(chatIds, MAX_PAGE_ROWS).map((among) =>
    chatProjectionClient.listChats({ listKey, filters, among, limit: among.length }),
  );
  return (await Promise.all(pages)).flatMap(({ items }) => items);
}
