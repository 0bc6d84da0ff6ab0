import type { Statement } from 'better-sqlite3';
import { LruMap } from '../../shared/lru-map';
import type { Db } from './connection';

/** More than the program has fixed texts; what a request assembles may push older ones out. */
const statementsPerConnection = 400;

const statements = new WeakMap<Db, LruMap<string, Statement>>();

/**
 * The statement of this text, compiled once a connection. Whoever calls `pluck` or `raw` on it does so for every
 * use of the same text.
 */
export function prepared<Row = unknown>(db: Db, sql: string): Statement<unknown[], Row> {
  let ofConnection = statements.get(db);
  if (!ofConnection) {
    ofConnection = new LruMap(statementsPerConnection);
    statements.set(db, ofConnection);
  }
  let statement = ofConnection.get(sql);
  if (!statement) {
    statement = db.prepare(sql);
    ofConnection.set(sql, statement);
  }
  return statement as Statement<unknown[], Row>;
}
