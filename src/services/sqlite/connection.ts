import Database from 'better-sqlite3';
import { foldText, normalizeName } from '../../shared/fold';

/** An open connection; every statement on it runs synchronously. */
export type Db = Database.Database;

/** How much of the file is read through memory mapping, in bytes; the rest is read as usual. */
const MAPPED_BYTES = 2 ** 30;

/** Opens a file, which SQLite makes when it is missing, or a database in memory (":memory:"). */
export function openConnection(path: string, options?: Database.Options): Db {
  const db = new Database(path, options);
  // Large accounts outgrow SQLite's own cache by far. Mapped, a walk over all chats takes a third of the time.
  db.pragma(`mmap_size = ${MAPPED_BYTES}`);
  // "Direct only" keeps the function out of indexes and columns, where it would lock other tools out of the file.
  db.function('fold', { deterministic: true, directOnly: true }, (value: unknown) =>
    value === null ? null : foldText(String(value)),
  );
  db.function('normalize_name', { deterministic: true, directOnly: true }, (value: unknown) =>
    normalizeName(String(value ?? '')),
  );
  return db;
}

/** Lets go of the cached and mapped pages; the system's own cache serves them when they are read again. */
export function releaseMemory(db: Db): void {
  db.pragma('shrink_memory');
  db.pragma('mmap_size = 0');
  db.pragma(`mmap_size = ${MAPPED_BYTES}`);
}

export function applyConnectionPragmas(db: Db): void {
  db.pragma('journal_mode = WAL');
  db.pragma('synchronous = NORMAL');
  db.pragma('foreign_keys = ON');
}

/**
 * Runs the function in a transaction and returns its result; an error rolls back and is thrown to the caller.
 * Inside another transaction it becomes a savepoint of that one. The function must not be asynchronous.
 */
export function transaction<T>(db: Db, fn: () => T): T {
  return db.transaction(fn)();
}

/**
 * Runs the function so that what it commits is on the disk when it returns; otherwise a power cut may undo the last
 * commits, which is acceptable only for a cache. SQLite refuses this inside a transaction.
 */
export function durably<T>(db: Db, fn: () => T): T {
  db.pragma('synchronous = FULL');
  try {
    return fn();
  } finally {
    db.pragma('synchronous = NORMAL');
  }
}

/**
 * Deleted rows stay readable in free pages and in the write-ahead log; this rewrites the file without them.
 */
export function eraseDeletedRows(db: Db): void {
  db.exec('VACUUM');
  db.pragma('wal_checkpoint(TRUNCATE)');
}
