// The local database and the few helpers that every repository shares.
//
// Values that SQLite and JavaScript see differently:
// - A number is bound as a floating-point value: put into a TEXT column it becomes "3.0". Bind Telegram ids as text.
// - 64-bit values (chat orders) are bound as BigInt, read as `CAST(… AS TEXT)` and compared only in SQL.
// - Booleans cannot be bound: write `Number(flag)`, read with `flag`.
// - SQLite's own `lower` and LIKE know only ASCII: names are searched and sorted by `fold(column)`.

export { type Db, durably, eraseDeletedRows, releaseMemory, transaction } from './connection';
export {
  closeDatabase,
  getDb,
  isCorruptDatabaseError,
  openDatabase,
  removeQuarantinedDatabases,
  requestDatabaseRebuild,
  runQuickCheck,
} from './database';
export { clampLimit, containsPattern, escapeLike, flag, readPage } from './query';
export { contactsSchemaPath, schemaFilePath } from './schema';
export { prepared } from './statements';
export { visibleContactsSql } from './visible-contacts';
