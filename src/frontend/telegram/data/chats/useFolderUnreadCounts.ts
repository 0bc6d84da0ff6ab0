import { useEffect, useState } from 'react';
import type { ChatCategory, ListUnreadCounts } from '../../../../shared/telegram-records';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow } from '../../../foundation/kit';
import { onProjectionChange } from '../updates/projectionChanges';

/** Numbers of unread chats. */
interface FolderUnreadCounts {
  /** By folder id. */
  folders: Record<number, number>;
  /** Telegram counts the main list only as a whole, so all except `all` and `unread` are 0. */
  categories: Record<ChatCategory | 'contacts' | 'non_contacts' | 'archived' | 'folder', number>;
}

function countsOf(rows: readonly ListUnreadCounts[]): FolderUnreadCounts {
  const main = rows.find((row) => row.listKind === 'main')?.unreadCount ?? 0;
  const folderRows = rows.filter((row) => row.listKind === 'folder');
  return {
    folders: Object.fromEntries(folderRows.map((row) => [row.folderId, row.unreadCount])),
    categories: {
      all: main,
      unread: main,
      direct_messages: 0,
      group_chats: 0,
      channels: 0,
      bots: 0,
      contacts: 0,
      non_contacts: 0,
      archived: 0,
      folder: 0,
    },
  };
}

/**
 * The unread counts of the main list and of every folder, kept current; a changed list of ids reloads them.
 */
export function useFolderUnreadCounts(folderIds: readonly number[] = []): FolderUnreadCounts {
  const [counts, setCounts] = useState(() => countsOf([]));
  const folderList = folderIds.join();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new folder has a count before any count changes.
  useEffect(
    () =>
      follow(
        {
          subscribe: ({ refresh }) => onProjectionChange({ unreadCountsChanged: true }, refresh),
          read: async () => countsOf((await chatProjectionClient.getUnreadCounts()).items),
        },
        (next) => setCounts((last) => (JSON.stringify(last) === JSON.stringify(next) ? last : next)),
      ).dispose,
    [folderList],
  );
  return counts;
}
