import { type Db, prepared } from '../../services/sqlite';

/** The SQL expression of every field of a record. */
export type ColumnsOf<RecordType> = { [Field in keyof RecordType]-?: string };

/**
 * Selects the columns into records. Rows with dozens of columns are read as plain lists and named here, which takes
 * half the time of the driver's own objects.
 */
export function readRecords<RecordType extends object>(
  db: Db,
  columns: ColumnsOf<RecordType>,
  from: string,
  parameters: readonly unknown[],
): RecordType[] {
  const fields = Object.keys(columns);
  const statement = prepared<unknown[]>(db, `SELECT ${Object.values(columns).join(', ')} ${from}`);
  return statement
    .raw()
    .all(...parameters)
    .map((values) => {
      const record: Record<string, unknown> = {};
      for (let index = 0; index < fields.length; index++) record[fields[index] as string] = values[index];
      return record as RecordType;
    });
}
