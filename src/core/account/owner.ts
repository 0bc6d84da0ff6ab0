import type { Db } from '../../services/sqlite';
import { codedError } from '../../shared/coded-error';
import { accountTelegramTables, accountWorkspaceTables } from './tables';

/** The text under a key of `app_meta`; an empty text counts as absent. */
export function readMeta(db: Db, key: string): string | null {
  const row = db.prepare('SELECT v FROM app_meta WHERE k = ?').get(key) as { v: string } | undefined;
  return row?.v || null;
}

export function writeMeta(db: Db, key: string, value: string): void {
  db.prepare('INSERT INTO app_meta (k, v) VALUES (?, ?) ON CONFLICT (k) DO UPDATE SET v = excluded.v').run(
    key,
    value,
  );
}

export function deleteMeta(db: Db, key: string): void {
  db.prepare('DELETE FROM app_meta WHERE k = ?').run(key);
}

export const readAccountOwnerSubject = (db: Db) => readMeta(db, 'account_owner_sub');
export const readAccountOwnerTelegramId = (db: Db) => readMeta(db, 'account_owner_telegram_id');
const writeAccountOwnerSubject = (db: Db, subject: string) => writeMeta(db, 'account_owner_sub', subject);
const writeAccountOwnerTelegramId = (db: Db, id: string) => writeMeta(db, 'account_owner_telegram_id', id);

/** Stores the profile's owner, or fails when the profile belongs to somebody else. */
export function bindAccountOwner(db: Db, subject: string, telegramUserId: string): void {
  db.transaction(() => {
    const storedSubject = readAccountOwnerSubject(db);
    const storedTelegramId = readAccountOwnerTelegramId(db);
    if ((storedSubject ?? subject) !== subject || (storedTelegramId ?? telegramUserId) !== telegramUserId) {
      throw codedError('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
    }
    writeAccountOwnerSubject(db, subject);
    writeAccountOwnerTelegramId(db, telegramUserId);
    writeMeta(db, 'account_owner_state', 'verified');
  })();
}

/** Whether any table of the account holds a row. */
export function hasAccountData(db: Db): boolean {
  const exists = db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?");
  return [...accountWorkspaceTables, ...accountTelegramTables].some(
    (table) =>
      exists.get(table) !== undefined && db.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() !== undefined,
  );
}

/** Notes that a profile from before owners were stored holds somebody's data. */
export function markLegacyOwnerUnverified(db: Db): void {
  if (!hasAccountData(db) || readAccountOwnerSubject(db) || readAccountOwnerTelegramId(db)) return;
  db.prepare(
    "INSERT OR IGNORE INTO app_meta (k, v) VALUES ('account_owner_state', 'legacy-unverified')",
  ).run();
}
