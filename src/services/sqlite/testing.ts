import { fileURLToPath } from 'node:url';
import { applyConnectionPragmas, type Db, openConnection } from './connection';
import { ensureSchema, type SchemaSource } from './schema';

/** The schema files of the source tree. */
export const testSchemaSource: SchemaSource = {
  schemaFile: fileURLToPath(new URL('./schema.sql', import.meta.url)),
  contactsSchemaFile: fileURLToPath(
    new URL('../../domains/contacts/persistence/contacts-schema.sql', import.meta.url),
  ),
  beforeReset: () => {},
};

/** An empty database with the whole schema and the program's settings, in memory unless it is given a file. */
export function openTestDatabase(path = ':memory:'): Db {
  const db = openConnection(path);
  applyConnectionPragmas(db);
  ensureSchema(db, testSchemaSource);
  return db;
}
