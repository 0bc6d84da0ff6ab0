import type { Db } from '../../services/sqlite';
import { accountTelegramTables, accountWorkspaceTables, deleteMeta, readMeta, writeMeta } from '../account';

const RESET_PENDING = 'account_reset_pending';
const RENDERER_RESET_PENDING = 'account_renderer_reset_pending';
const DELETION_PENDING = 'deleted_account_cleanup_pending';
const NATIVE_COMPLETE = 'native-complete';

export const writeResetPending = (db: Db, intent: string) => writeMeta(db, RESET_PENDING, intent);
export const readResetPending = (db: Db) => readMeta(db, RESET_PENDING);
export const clearResetPending = (db: Db) => deleteMeta(db, RESET_PENDING);
export const markRendererResetPending = (db: Db) => writeMeta(db, RENDERER_RESET_PENDING, '1');

/** Whether the page does not know of a finished reset yet; acknowledging clears the marker. */
export function consumeRendererResetPending(db: Db, acknowledge: boolean): boolean {
  return db.transaction(() => {
    const pending = readMeta(db, RENDERER_RESET_PENDING) !== null;
    if (pending && acknowledge) deleteMeta(db, RENDERER_RESET_PENDING);
    return pending;
  })();
}

/** Whether the local clean-up after a deleted account has still to be done or acknowledged. */
export const isDeletionCleanupPending = (db: Db) => readMeta(db, DELETION_PENDING) !== null;
export const isDeletionNativeComplete = (db: Db) => readMeta(db, DELETION_PENDING) === NATIVE_COMPLETE;
export const markDeletionCleanupNativeComplete = (db: Db) => writeMeta(db, DELETION_PENDING, NATIVE_COMPLETE);

export function markDeletionCleanupPending(db: Db): void {
  db.prepare('INSERT OR IGNORE INTO app_meta (k, v) VALUES (?, ?)').run(DELETION_PENDING, '1');
}

/** Forgets a deletion whose clean-up is complete; one that still runs is kept. */
export function clearDeletionCleanupMarker(db: Db): void {
  if (isDeletionNativeComplete(db)) deleteMeta(db, DELETION_PENDING);
}

/** Empties every table of the account and forgets the profile's owner. */
export function purgeLocalAccountTables(db: Db): void {
  const exists = db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?");
  db.transaction(() => {
    for (const table of [...accountWorkspaceTables, ...accountTelegramTables]) {
      if (exists.get(table)) db.prepare(`DELETE FROM ${table}`).run();
    }
    for (const key of [
      'account_owner_sub',
      'account_owner_telegram_id',
      'account_owner_state',
      'contact_viewer_id',
      'workspace_list',
    ]) {
      deleteMeta(db, key);
    }
  })();
}
