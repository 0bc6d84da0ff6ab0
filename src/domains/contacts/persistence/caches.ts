/*
 * Tells whether a contact is stored, and deletes rows kept per contact, either for one contact or
 * for those a workspace no longer has.
 */
import { contactCacheTables } from '../../../core/account';
import { type Db, prepared } from '../../../services/sqlite';
import { type ContactKey, ofContact, ofWorkspace } from './rows';

export function holdsContact(db: Db, key: ContactKey): boolean {
  return prepared(db, `SELECT 1 FROM workspace_contacts WHERE ${ofContact}`).get(...key) !== undefined;
}

export function deleteRowsOfContact(db: Db, tables: readonly string[], key: ContactKey): void {
  for (const table of tables) prepared(db, `DELETE FROM ${table} WHERE ${ofContact}`).run(...key);
}

/**
 * Contacts have to be removed before this runs, as it looks for ids missing from
 * workspace_contacts.
 */
export function deleteCachesOfMissingContacts(db: Db, viewerId: string, organizationId: string): void {
  for (const table of contactCacheTables) {
    prepared(
      db,
      `DELETE FROM ${table} WHERE ${ofWorkspace}
         AND contact_id NOT IN (SELECT contact_id FROM workspace_contacts WHERE ${ofWorkspace})`,
    ).run(viewerId, organizationId, viewerId, organizationId);
  }
}
