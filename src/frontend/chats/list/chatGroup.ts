import type * as Td from 'tdlib-types';
import type { UserSearchItem } from '../../../shared/telegram-records';
import { keepOrder } from '../../foundation/ui';

export type ChatGroupRow = Td.chat | UserSearchItem;

/** One section of the list. */
export interface ChatGroup {
  /** The section's index by default. */
  id?: string;
  /** Without a title, no header is shown. */
  title: string;
  chats: readonly Td.chat[];
  /** The rows, if the section contains people as well as chats. */
  rows?: readonly ChatGroupRow[];
  /** The total number of rows, loaded or not. */
  totalCount?: number;
  isLoading?: boolean;
  error?: string;
  hasMore?: boolean;
  onLoadMore?: () => Promise<void>;
  /** Whether its pinned chats can be reordered. */
  draggablePinned?: boolean;
}

/** A group with its position in the list. Item indexes run over all sections and do not count headers. */
export interface Section {
  key: string;
  group: ChatGroup;
  isCollapsed: boolean;
  rows: readonly ChatGroupRow[];
  firstIndex: number;
  /** The number of rows, plus one if there is a status row. */
  itemCount: number;
}

export interface ItemRange {
  startIndex: number;
  endIndex: number;
}

/** The next page is loaded this many rows before the end. */
export const LOAD_AHEAD_ROWS = 10;

export const isPerson = (row: ChatGroupRow): row is UserSearchItem => 'entityType' in row;

const rowsOf = ({ rows, chats }: ChatGroup): readonly ChatGroupRow[] => rows ?? chats;

const rowKey = (row: ChatGroupRow) => (isPerson(row) ? `person-${row.userId}` : `chat-${row.id}`);
export const groupKey = ({ id, title }: ChatGroup) => id ?? title;

/** The group with its rows in the order in which they were shown. */
export function keepRowOrder(before: ChatGroup, now: ChatGroup): ChatGroup {
  const rows = keepOrder(rowsOf(before), rowsOf(now), rowKey);
  if (rows === rowsOf(now)) return now;
  return { ...now, rows, chats: rows.flatMap((row) => (isPerson(row) ? [] : row)) };
}

export function layOutSections(groups: readonly ChatGroup[], collapsedKeys?: ReadonlySet<string>): Section[] {
  let nextIndex = 0;
  return groups.map((group, index) => {
    const key = group.id ?? String(index);
    const isCollapsed = collapsedKeys?.has(key) ?? false;
    const rows = isCollapsed ? [] : rowsOf(group);
    const hasStatus = group.onLoadMore && (group.hasMore || group.isLoading || group.error);
    const itemCount = Math.max(1, rows.length + (hasStatus ? 1 : 0));
    const firstIndex = nextIndex;
    nextIndex += itemCount;
    return { key, group, isCollapsed, rows, firstIndex, itemCount };
  });
}

export function locateGroupedItem(counts: readonly number[], index: number) {
  let [groupIdx, indexInGroup] = [0, index];
  for (const count of counts) {
    if (indexInGroup < count) break;
    indexInGroup -= count;
    groupIdx++;
  }
  return { groupIdx, indexInGroup };
}

/** `index` also counts the headers, if there are any. */
export function itemKey(sections: readonly Section[], index: number, hasHeaders: boolean): string {
  const headerCount = hasHeaders ? 1 : 0;
  const { groupIdx, indexInGroup } = locateGroupedItem(
    sections.map(({ itemCount }) => itemCount + headerCount),
    index,
  );
  const section = sections[groupIdx];
  if (!section) return `pending-${index}`;
  if (indexInGroup < headerCount) return `header-${section.key}`;
  const row = section.rows[indexInGroup - headerCount];
  if (!row) return `status-${section.key}`;
  return `${section.key}-${rowKey(row)}`;
}

export function chatIdsInRange(sections: readonly Section[], { startIndex, endIndex }: ItemRange): number[] {
  return sections
    .flatMap(({ rows, firstIndex }) =>
      rows.slice(Math.max(0, startIndex - firstIndex), Math.max(0, endIndex + 1 - firstIndex)),
    )
    .flatMap((row) => (isPerson(row) ? [] : row.id));
}

/** Whether the view is near the end of a section's loaded rows, and there are more. */
export function wantsNextPage(
  { group, isCollapsed, rows, firstIndex, itemCount }: Section,
  range: ItemRange,
): boolean {
  if (isCollapsed || !group.hasMore || group.isLoading || group.error) return false;
  return (
    range.startIndex < firstIndex + itemCount &&
    range.endIndex >= firstIndex + Math.max(0, rows.length - LOAD_AHEAD_ROWS)
  );
}
