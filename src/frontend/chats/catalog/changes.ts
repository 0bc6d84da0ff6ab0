import type { TdChangeSet } from '../../../shared/events';
import type { ChatCategory, ChatListKey } from '../../../shared/telegram-records';

/** Whether a change may have added, removed or moved rows of a list. */
export function changesRows(
  change: TdChangeSet,
  listKey: ChatListKey,
  category: ChatCategory = 'all',
): boolean {
  if (change.listsChanged.includes(listKey)) return true;
  if (change.chatsChanged.length > 0 && category !== 'all') return true;
  if (category === 'bots') return change.usersChanged.length > 0;
  return (
    category === 'unread' &&
    (change.unreadCountsChanged ||
      change.forumTopicsChanged.length > 0 ||
      change.supergroupsChanged.length > 0)
  );
}

/** The chats whose rows may be affected by a change. A private chat has the same id as its user. */
export function chatsNamedBy(change: TdChangeSet, category?: ChatCategory): string[] {
  return [
    ...change.chatsChanged,
    ...change.forumTopicsChanged,
    ...(category === 'bots' ? change.usersChanged : []),
  ];
}
