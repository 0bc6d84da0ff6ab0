import { fileURLToPath } from 'node:url';
import { type Db, openConnection } from './connection';
import { ensureSchema, type SchemaSource } from './schema';

/** The schema files of the source tree. */
export const testSchemaSource: SchemaSource = {
  schemaFile: fileURLToPath(new URL('./schema.sql', import.meta.url)),
  contactsSchemaFile: fileURLToPath(
    new URL('../../domains/contacts/persistence/contacts-schema.sql', import.meta.url),
  ),
  beforeReset: () => {},
};

/** An empty database in memory with the whole schema, foreign keys enforced as in the program. */
export function openTestDatabase(): Db {
  const db = openConnection(':memory:');
  db.pragma('foreign_keys = ON');
  ensureSchema(db, testSchemaSource);
  return db;
}
