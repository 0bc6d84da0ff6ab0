import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { applyConnectionPragmas, type Db, openConnection } from './connection';
import { ensureSchema, type SchemaSource } from './schema';

// Not `new URL(…)`, which a test of the page would take for the address of an asset.
const here = dirname(fileURLToPath(import.meta.url));

/** The schema files of the source tree. */
export const testSchemaSource: SchemaSource = {
  schemaFile: join(here, 'schema.sql'),
  contactsSchemaFile: join(here, '../../domains/contacts/persistence/contacts-schema.sql'),
  beforeReset: () => {},
};

/** An empty database with the whole schema and the program's settings, in memory unless it is given a file. */
export function openTestDatabase(path = ':memory:'): Db {
  const db = openConnection(path);
  applyConnectionPragmas(db);
  ensureSchema(db, testSchemaSource);
  return db;
}
