import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../../platform/files';
import { errorMessage } from '../../shared/error-text';
import { logEvent, logFailure } from '../../shared/log-record';
import { applyConnectionPragmas, type Db, openConnection } from './connection';
import { copyPreserved, ensureSchema, type SchemaSource } from './schema';

const databaseName = 'zulvo.sqlite';
const rebuildMarkerSuffix = '.rebuild-required';
const quarantineMark = '.corrupt-';

/** Longest reason that is written down with a quarantined database, in characters. */
const MAX_REASON_LENGTH = 1_000;

export interface DatabaseOptions extends SchemaSource {
  profileFolder: string;
  /** Called when nothing could be read of a damaged database, so that unfinished operations are gone. */
  onLoss?(): void;
}

interface OpenDatabase {
  db: Db;
  path: string;
}

/** The program's one connection. Other modules get it through `getDb`; only `closeDatabase` closes it. */
let currentDatabase: OpenDatabase | null = null;

/**
 * Opens the profile's database, brings it to the current schema and returns its path. The database is a cache:
 * a corrupt file is moved aside and replaced by one that has only what a cache reset keeps. Any other error is thrown.
 */
export function openDatabase(options: DatabaseOptions): string {
  mkdirSync(options.profileFolder, { recursive: true });
  const path = join(options.profileFolder, databaseName);
  console.log('SQLite path:', path);

  const onLoss = options.onLoss ?? (() => {});
  honourRebuildRequest(path, onLoss);
  const db = openHealthy(path, onLoss);
  try {
    ensureSchema(db, options);
  } catch (error) {
    db.close();
    throw error;
  }
  currentDatabase = { db, path };
  return path;
}

export function getDb(): Db {
  if (!currentDatabase) throw new Error('DB not initialized');
  return currentDatabase.db;
}

/** Folds the write-ahead log into the file and closes it; a second call does nothing. */
export function closeDatabase(): void {
  if (!currentDatabase) return;
  const { db } = currentDatabase;
  currentDatabase = null;
  try {
    db.pragma('wal_checkpoint(FULL)');
  } catch (error) {
    // Nothing is lost: SQLite reads the log again at the next start.
    console.warn('[db] WAL checkpoint before close failed', error);
    logFailure('sqlite.checkpoint_failed', error);
  }
  db.close();
}

/** SQLite's quick check, one text a finding; a healthy database returns the one line "ok". */
export function runQuickCheck(db: Db = getDb()): string[] {
  const rows = db.pragma('quick_check') as Record<string, unknown>[];
  return rows.map((row) => String(Object.values(row)[0] ?? 'unknown'));
}

/** Has the database replaced by an empty one at the next start. */
export function requestDatabaseRebuild(reason: string): void {
  if (!currentDatabase) throw new Error('DB not initialized');
  writeFileAtomicSync(
    currentDatabase.path + rebuildMarkerSuffix,
    JSON.stringify({ reason, requestedAtMs: Date.now() }),
  );
}

export function isCorruptDatabaseError(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  const upperCode = String(code ?? '').toUpperCase();
  const lowerMessage = String(message ?? '').toLowerCase();
  return (
    upperCode === 'SQLITE_CORRUPT' ||
    upperCode === 'SQLITE_NOTADB' ||
    lowerMessage.includes('database disk image is malformed') ||
    lowerMessage.includes('file is not a database')
  );
}

/** Moves the database and its write-ahead files aside, where nothing reads them again, and returns their new paths. */
function quarantineDatabaseFiles(path: string, reason: string, nowMs = Date.now()): string[] {
  const moved = [path, `${path}-wal`, `${path}-shm`]
    .filter((file) => existsSync(file))
    .map((file) => {
      const quarantined = `${file}${quarantineMark}${nowMs}`;
      renameSync(file, quarantined);
      return quarantined;
    });
  console.error(`[db] quarantined corrupt database reason=${reason} files=${moved.join(',')}`);
  logEvent('error', 'sqlite.quarantined');
  return moved;
}

/** Deletes the databases that were moved aside: they still hold their account's data. */
export function removeQuarantinedDatabases(profileFolder: string): void {
  for (const name of readdirSync(profileFolder)) {
    if (name.startsWith(databaseName) && name.includes(quarantineMark)) rmSync(join(profileFolder, name));
  }
}

/**
 * Returns what a cache reset keeps, as the content of a new file, or null when it cannot be read. The damaged file is
 * read where it lies, since its last changes are in the write-ahead log beside it, and is not written to.
 */
function readPreserved(path: string): Buffer | null {
  let damaged: Db | null = null;
  const db = openConnection(':memory:');
  try {
    damaged = openConnection(path, { readonly: true });
    copyPreserved(damaged, db);
    return db.serialize();
  } catch (error) {
    logFailure('sqlite.operations_lost', error);
    return null;
  } finally {
    damaged?.close();
    db.close();
  }
}

/** Moves the damaged database aside and puts a new one in its place, with what could be read of the operations. */
function replaceDatabase(path: string, reason: string, onLoss: () => void): void {
  const preserved = readPreserved(path);
  const replacement = `${path}${quarantineMark}replacement`;
  if (preserved) writeFileAtomicSync(replacement, preserved); // first, since the disk may be full
  quarantineDatabaseFiles(path, reason);
  if (preserved) renameSync(replacement, path);
  else onLoss();
}

function honourRebuildRequest(path: string, onLoss: () => void): void {
  const marker = path + rebuildMarkerSuffix;
  if (!existsSync(marker)) return;
  const reason = readFileSync(marker, 'utf8').slice(0, MAX_REASON_LENGTH);
  replaceDatabase(path, `requested:${reason}`, onLoss);
  rmSync(marker);
}

/** Opens the file, or a new one in its place when it is corrupt; the new one is not checked again. */
function openHealthy(path: string, onLoss: () => void): Db {
  let db: Db | null = null;
  let corruption: string;
  try {
    db = openConnection(path);
    applyConnectionPragmas(db);
    const findings = runQuickCheck(db);
    if (findings.length === 1 && findings[0]?.toLowerCase() === 'ok') return db;
    corruption = findings.join('; ');
  } catch (error) {
    if (!isCorruptDatabaseError(error)) {
      db?.close();
      throw error;
    }
    corruption = errorMessage(error);
  }

  try {
    db?.close();
  } catch {
    // The connection to a corrupt file may refuse to close cleanly; the file is given up anyway.
  }
  replaceDatabase(path, corruption.slice(0, MAX_REASON_LENGTH), onLoss);

  const replacement = openConnection(path);
  try {
    applyConnectionPragmas(replacement);
  } catch (error) {
    replacement.close();
    throw error;
  }
  return replacement;
}
