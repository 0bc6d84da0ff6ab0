import { type Db, prepared } from '../../services/sqlite';

export type ColumnValue = string | number | bigint | null;

/**
 * Prepares a write of whole columns: it inserts a row that holds only these, or changes them in the row that has
 * the same key. The row is given as a record of all named columns.
 */
export function upsertInto<Key extends string, Column extends string>(
  db: Db,
  table: string,
  keys: readonly Key[],
  columns: readonly Column[],
): (row: Record<Key | Column, ColumnValue>) => void {
  const all = [...keys, ...columns];
  const statement = prepared(
    db,
    `INSERT INTO ${table} (${all.join(', ')}) VALUES (${all.map((column) => `@${column}`).join(', ')})
     ON CONFLICT (${keys.join(', ')}) DO UPDATE SET
       ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
  );
  return (row) => {
    statement.run(row);
  };
}
