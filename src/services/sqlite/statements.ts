import type { Statement } from 'better-sqlite3';
import { LruMap } from '../../shared/lru-map';
import type { Db } from './connection';

/** More than the program's fixed statements; those assembled for a request may evict older ones. */
const STATEMENTS_PER_CONNECTION = 400;

const statements = new WeakMap<Db, LruMap<string, Statement>>();

/**
 * The statement of this text, compiled once a connection. A call of `pluck` or `raw` on it applies to every
 * use of the same text.
 */
export function prepared<Row = unknown>(db: Db, sql: string): Statement<unknown[], Row> {
  let ofConnection = statements.get(db);
  if (!ofConnection) {
    ofConnection = new LruMap(STATEMENTS_PER_CONNECTION);
    statements.set(db, ofConnection);
  }
  let statement = ofConnection.get(sql);
  if (!statement) {
    statement = db.prepare(sql);
    ofConnection.set(sql, statement);
  }
  return statement as Statement<unknown[], Row>;
}
