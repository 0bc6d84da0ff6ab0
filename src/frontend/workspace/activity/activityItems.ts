import { isRecord } from '../../../shared/records';
import type { WorkspaceActivityEntry } from '../../../shared/workspace-records';
import type { QuickLinkEvent } from '../../foundation/stores';

/** A record written by any version of the backend: every field may be missing or have another type. */
export type Fields = Record<string, unknown>;

/** One line of the feed. */
export interface ActivityFeedItem {
  /** The item's unique key. */
  cursor: string;
  orgId: string;
  tsMs: number;
  op: string;
  entityType: string;
  entityId: string;
  /** An event, or the fields of a changed record. Local items have none of the last three fields. */
  payload: Fields & {
    activityEvent?: Fields;
    unread?: boolean;
    activityCursor?: string;
    activityPosition?: string;
  };
  fetchedAtMs: number;
}

const snakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/** The first of the named fields that holds text, spelled in camelCase or snake_case. */
export function firstTextField(record: Fields | undefined, ...names: string[]): string | undefined {
  return names
    .flatMap((name) => [record?.[name], record?.[snakeCase(name)]])
    .find((value): value is string => typeof value === 'string' && value.trim() !== '');
}

/** The ids of older records start with the record's kind. */
export const withoutPrefix = (id: string) => id.replace(/^(group_chat|subgroup)#/, '').trim();

/** The id of the record that an item concerns. */
export const recordIdOf = ({ payload, entityId }: ActivityFeedItem) =>
  withoutPrefix(firstTextField(payload, 'id') ?? entityId);

export function itemOfEntry(
  orgId: string,
  { id, tsMs, payload, unread, cursor, position }: WorkspaceActivityEntry,
): ActivityFeedItem {
  const legacyType = firstTextField(payload, 'legacyEntityType');
  const legacyRecord = isRecord(payload.legacyPayload) ? payload.legacyPayload : {};
  return {
    cursor: id,
    orgId,
    tsMs,
    op: firstTextField(payload, 'legacyOp') ?? 'UPSERT',
    entityType: legacyType ?? firstTextField(payload, 'category') ?? '',
    entityId: firstTextField(payload, 'legacyEntityId', 'targetId') ?? id,
    payload: {
      ...(legacyType ? legacyRecord : { activityEvent: payload }),
      unread,
      activityCursor: cursor,
      activityPosition: position,
    },
    fetchedAtMs: 0,
  };
}

export function itemOfQuickLinkEvent(
  orgId: string,
  { id, tsMs, op, displayText, actorName }: QuickLinkEvent,
): ActivityFeedItem {
  return {
    cursor: `local-quick-link-${id}`,
    orgId,
    tsMs,
    op,
    entityType: 'quick_link',
    entityId: id,
    payload: { displayText, actorName },
    fetchedAtMs: tsMs,
  };
}

/** An item that lists several events becomes one item per event; they share its position. */
function expandActivityPayload(items: readonly ActivityFeedItem[]): ActivityFeedItem[] {
  return items.flatMap((item) => {
    const { activity } = item.payload;
    if (!Array.isArray(activity)) return item;
    return activity.filter(isRecord).map((event, index) => ({
      ...item,
      cursor: `${item.cursor}:activity:${index}`,
      entityType: firstTextField(event, 'category') ?? item.entityType,
      entityId: firstTextField(event, 'targetId') ?? item.entityId,
      payload: { ...item.payload, activityEvent: event, sourceCursor: item.cursor },
    }));
  });
}

/** Merges the lists, newest first. When two items have the same cursor, the later one wins. */
export function mergeActivityEntries(
  ...lists: ReadonlyArray<readonly ActivityFeedItem[]>
): ActivityFeedItem[] {
  const byCursor = new Map(expandActivityPayload(lists.flat()).map((item) => [item.cursor, item]));
  return [...byCursor.values()].sort((a, b) => b.tsMs - a.tsMs || b.cursor.localeCompare(a.cursor));
}

export const isUnreadActivityItem = (item: ActivityFeedItem) =>
  item.payload.unread === true && item.entityType !== 'quick_link';

const positionOf = (item: ActivityFeedItem) => BigInt(item.payload.activityPosition ?? 0);

function compareActivityPosition(a: ActivityFeedItem, b: ActivityFeedItem): number {
  return Math.sign(Number(positionOf(a) - positionOf(b)));
}

interface Reading {
  items: readonly ActivityFeedItem[];
  seenCursors: ReadonlySet<string>;
  hasMore: boolean;
  readPosition: string;
}

/** The furthest cursor up to which the feed can be marked read without passing an unread, unseen item. */
export function computeReadThroughCursor({
  items,
  seenCursors,
  hasMore,
  readPosition,
}: Reading): string | null {
  const placed = items
    .filter(({ payload }) => payload.activityCursor && payload.activityPosition)
    .sort(compareActivityPosition);
  const [oldest] = placed;
  if (!oldest || (hasMore && positionOf(oldest) > BigInt(readPosition))) return null;
  const unread = placed.filter(isUnreadActivityItem);
  const firstUnseen = unread.find(({ cursor }) => !seenCursors.has(cursor));
  const passed = firstUnseen
    ? unread.filter((item) => compareActivityPosition(item, firstUnseen) < 0)
    : unread;
  return passed.at(-1)?.payload.activityCursor ?? null;
}
