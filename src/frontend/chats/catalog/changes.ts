import type { TdChangeSet } from '../../../shared/events';
import type { ChatListFilters, ChatListKey } from '../../../shared/telegram-records';

/** Two change sets as one: the union of their ids, and every flag that either has. */
export function mergeChangeSets(held: TdChangeSet, next: TdChangeSet): TdChangeSet {
  const merged: Record<string, string[] | boolean | undefined> = { ...held };
  for (const [field, value] of Object.entries(next)) {
    const before = merged[field];
    merged[field] = Array.isArray(before) ? [...new Set([...before, ...value])] : before || value;
  }
  return merged as unknown as TdChangeSet;
}

/** Whether a change may have added, removed or moved rows of a list. */
export function changesRows(change: TdChangeSet, listKey: ChatListKey, filters: ChatListFilters): boolean {
  const { category = 'all', workspaceId } = filters;
  if (change.listsChanged.includes(listKey)) return true;
  if (change.chatsChanged.length > 0 && (workspaceId || category !== 'all')) return true;
  if (category === 'bots') return change.usersChanged.length > 0;
  return (
    category === 'unread' &&
    (change.unreadCountsChanged ||
      change.forumTopicsChanged.length > 0 ||
      change.supergroupsChanged.length > 0)
  );
}

/** The chats whose rows a change may concern. A private chat has the id of its user. */
export function chatsNamedBy(change: TdChangeSet, { category }: ChatListFilters): string[] {
  return [
    ...change.chatsChanged,
    ...change.forumTopicsChanged,
    ...(category === 'bots' ? change.usersChanged : []),
  ];
}
