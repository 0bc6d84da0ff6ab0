import { type Db, prepared, transaction } from '../../services/sqlite';
import type { ChatFolderSummary } from '../../shared/telegram-records';
import type { Loose, Td } from './td';
import { upsertInto } from './writes';

/** The account's chat folders, in the order of the tabs. */
export interface FoldersRepository {
  /** Replaces the whole list of folders; without a list nothing changes. `now` is in milliseconds. */
  upsertFolders(folders: readonly Loose<Td.chatFolderInfo>[] | undefined, now: number): void;
  listFolders(): ChatFolderSummary[];
  /** Forgets one folder here; Telegram is not asked. */
  deleteFolder(folderId: number): void;
}

export function createFoldersRepository(db: Db): FoldersRepository {
  const write = upsertInto(
    db,
    'td_folders',
    ['folder_id'],
    ['title', 'icon_name', 'order_index', 'updated_at'],
  );
  const keepOnly = prepared(
    db,
    'DELETE FROM td_folders WHERE folder_id NOT IN (SELECT value FROM json_each(?))',
  );
  const readAll = prepared<ChatFolderSummary>(
    db,
    `SELECT folder_id AS folderId, COALESCE(title, '') AS title, icon_name AS iconName, order_index AS orderIndex
     FROM td_folders ORDER BY COALESCE(order_index, 0), folder_id`,
  );
  const remove = prepared(db, 'DELETE FROM td_folders WHERE folder_id = ?');

  return {
    upsertFolders(folders, now) {
      if (!folders) return;
      transaction(db, () => {
        for (const [index, folder] of folders.entries()) {
          if (folder.id === undefined) continue;
          write({
            folder_id: folder.id,
            title: folderTitle(folder.name),
            icon_name: folder.icon?.name ?? null,
            order_index: index,
            updated_at: now,
          });
        }
        keepOnly.run(JSON.stringify(folders.flatMap(({ id }) => id ?? [])));
      });
    },
    listFolders: () => readAll.all(),
    deleteFolder(folderId) {
      remove.run(folderId);
    },
  };
}

/** A folder's name is a formatted text, or its plain text. */
function folderTitle(name: Loose<Td.chatFolderName> | undefined): string | null {
  const text: unknown = name?.text;
  return typeof text === 'string' ? text : ((text as Loose<Td.formattedText> | undefined)?.text ?? null);
}
