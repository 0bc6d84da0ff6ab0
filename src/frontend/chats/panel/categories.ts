/*
 * Names the views of the chat list and translates a selected view into the two values that a query
 * needs: the list to read and the category to filter it by. `listKeyOf` and `mirrorCategoryOf`
 * belong together, since the archive and folders are expressed by the list key and not by the
 * category.
 */
import type { ChatListKey, ChatCategory as MirrorCategory } from '../../../shared/telegram-records';

export const CHAT_CATEGORY_LABELS = {
  all: 'All Chats',
  direct_messages: 'Direct Messages',
  group_chats: 'Group Chats',
  channels: 'Channels',
  bots: 'Bots',
  unread: 'Unread',
  contacts: 'Contacts',
  non_contacts: 'Non-Contacts',
  archived: 'Archived',
} as const;

export type ChatCategory = keyof typeof CHAT_CATEGORY_LABELS;
/** `folder` while a folder is selected in the rail. */
export type SelectedCategory = ChatCategory | 'folder';
export type Classification = 'all' | 'internal' | 'external';

/**
 * A folder wins over the category: folder 5 gives `folder:5` even with `archived`. Without a
 * folder, `archived` gives `archive` and the rest give `main`. The test is against null, so a
 * folder id of 0 still counts as a folder.
 */
export function listKeyOf(folderId: number | null, category: SelectedCategory): ChatListKey {
  if (folderId !== null) return `folder:${folderId}`;
  return category === 'archived' ? 'archive' : 'main';
}

/**
 * For example, `archived` becomes `all` within the `archive` list, while `unread` stays `unread`.
 */
export function mirrorCategoryOf(category: SelectedCategory): MirrorCategory {
  const narrowsNothing =
    category === 'archived' ||
    category === 'folder' ||
    category === 'contacts' ||
    category === 'non_contacts';
  return narrowsNothing ? 'all' : category;
}
