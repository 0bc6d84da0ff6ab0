/*
 * Stores the people who have access to a contact, and hands the list out only while it is provably
 * complete and current. Pages are first collected in a stage table under a snapshot id, where
 * readers don't see them. Finishing compares count, hash and revisions with what was announced,
 * then swaps the list in one transaction. Reading repeats the checks against the stored digest,
 * and any doubt gives null instead of a partial list. The caller clears the stage after every
 * attempt.
 */
import { sha256 } from '../../../platform/sha256';
import { type Db, prepared, transaction } from '../../../services/sqlite';
import { codedError } from '../../../shared/coded-error';
import type { ContactAccessEntry } from '../../../shared/contact-records';
import { deleteRowsOfContact, holdsContact } from './caches';
import { isContactProjectionSynced } from './projection-state';
import { type ContactKey, jsonOrNull, ofContact, parseJsonOr } from './rows';

/** The number of a list's entries and the hash over them. */
export interface ListDigest {
  count: number;
  rootHash: string;
}

/** What the backend announces of a contact's included people before it sends them. */
export interface AccessSnapshot extends ListDigest {
  snapshotId: string;
  /**
   * Must equal the contact's stored `access_rev` at the commit, or the list belongs to another
   * state of the contact.
   */
  accessRevision: string;
  /**
   * Checked against the workspace's projection, both when the list is finished and on every read.
   */
  policyRevision: string;
}

/** The included people of each contact, as far as they have been fetched. */
export interface ContactAccessStore {
  /** Null unless a verified list of this access revision is stored. */
  readAccess(...args: [...ContactKey, accessRev: string]): ContactAccessEntry[] | null;
  /** Called after every fetch, successful or not. */
  clearAccessStage(snapshotId: string): void;
  /**
   * May be called once per page; the rows gather under the snapshot id until they are committed or
   * cleared.
   */
  stageAccessPage(snapshotId: string, ...args: [...ContactKey, entries: readonly ContactAccessEntry[]]): void;
  /** Replaces the stored list by the staged one; fails unless that is what was announced and is still current. */
  finishAccessSnapshot(announced: AccessSnapshot, ...args: [...ContactKey, received: ListDigest]): void;
}

/**
 * SQLite has no boolean type: these fields are stored as 0 or 1 and converted on the way in and
 * out.
 */
type Flag = 'isRecordOwner' | 'hasImportedAccess' | 'hasGrantedAccess';
export type AccessRow = Omit<ContactAccessEntry, Flag | 'capabilities'> &
  Record<Flag, number> & { capabilities: string | null };

/**
 * The aliases are the field names of `ContactAccessEntry`, so that `decodeAccessRows` can spread a
 * row and convert only the flags and capabilities. Callers append their own condition.
 */
export const accessSelectSql = `
  SELECT access_id AS id, organization_id AS organizationId, contact_id AS contactId,
    telegram_user_id AS telegramUserId, is_record_owner AS isRecordOwner, has_imported_access AS hasImportedAccess,
    has_granted_access AS hasGrantedAccess, imported_at AS importedAt, granted_at AS grantedAt,
    granted_by_user_id AS grantedByUserId, telegram_state AS telegramState, blocked_at AS blockedAt, rev,
    capabilities_json AS capabilities
  FROM workspace_contact_user_access person`;

/**
 * The order matters: `stageAccessPage` lists its values in it, with the three key columns first,
 * and the commit uses the same list on both sides of the copy.
 */
const entryColumns = `viewer_id, organization_id, contact_id, access_id, telegram_user_id, is_record_owner,
  has_imported_access, has_granted_access, imported_at, granted_at, granted_by_user_id, telegram_state, blocked_at,
  rev, capabilities_json`;

export function decodeAccessRows(rows: readonly AccessRow[]): ContactAccessEntry[] {
  return rows.map((row) => ({
    ...row,
    isRecordOwner: Boolean(row.isRecordOwner),
    hasImportedAccess: Boolean(row.hasImportedAccess),
    hasGrantedAccess: Boolean(row.hasGrantedAccess),
    capabilities: parseJsonOr(row.capabilities, null),
  }));
}

/** What the root hash covers of one entry. */
export function includedPersonLine(entry: ContactAccessEntry): string {
  // Fields, order and separators must stay as they are, since the hash is compared with one that
  // was announced. A null `blockedAt` counts as an empty text, and flags become 'true' or 'false'.
  // Import and grant times, the granting user and the capabilities are not covered.
  return [
    entry.id,
    entry.organizationId,
    entry.contactId,
    entry.telegramUserId,
    Boolean(entry.isRecordOwner),
    Boolean(entry.hasImportedAccess),
    Boolean(entry.hasGrantedAccess),
    entry.telegramState,
    entry.blockedAt ?? '',
    entry.rev,
  ].join('\0');
}

export function includedPeopleRootHash(entries: readonly ContactAccessEntry[]): string {
  // Ids are compared as texts, so '10' comes before '9'. Sorting here makes the hash independent
  // of the order in which entries arrive, and `toSorted` leaves the caller's array alone.
  const sorted = entries.toSorted(
    (a, b) => Number(a.telegramUserId > b.telegramUserId) - Number(a.telegramUserId < b.telegramUserId),
  );
  return sha256(sorted.map(includedPersonLine).join('\n'));
}

function clearStage(db: Db, snapshotId: string): void {
  prepared(db, 'DELETE FROM workspace_contact_access_stage WHERE snapshot_id = ?').run(snapshotId);
}

/**
 * Needs the caller's transaction: the old list is deleted before the new one is checked, and only
 * a rollback brings it back when an error is thrown.
 */
function commitStage(db: Db, key: ContactKey, announced: AccessSnapshot): void {
  // Read inside the transaction, because the contact may have changed or gone while the pages were
  // being fetched.
  const contact = prepared<{ access_rev: string }>(
    db,
    `SELECT access_rev FROM workspace_contacts WHERE ${ofContact}`,
  ).get(...key);
  if (!contact || contact.access_rev !== announced.accessRevision) {
    throw codedError('CONTACT_ACCESS_REVISION_CHANGED');
  }
  deleteRowsOfContact(db, ['workspace_contact_user_access', 'workspace_contact_access_state'], key);
  const copied = prepared(
    db,
    `INSERT INTO workspace_contact_user_access (${entryColumns})
     SELECT ${entryColumns} FROM workspace_contact_access_stage WHERE snapshot_id = ? AND ${ofContact}`,
  ).run(announced.snapshotId, ...key);
  // Staged rows that collide replace each other. If 3 entries were announced and received but two
  // shared a key, only 2 are copied, and the mismatch undoes the swap.
  if (copied.changes !== announced.count) throw codedError('CONTACT_ACCESS_INTEGRITY_MISMATCH');
  // The digest is stored with the list so that `readAccess` can verify it again. `initialized` is
  // 1 until a core with another access revision arrives.
  prepared(
    db,
    `INSERT INTO workspace_contact_access_state (viewer_id, organization_id, contact_id, access_rev,
       policy_revision, expected_count, root_hash, initialized, updated_at_ms)
     VALUES (?, ?, ?, @accessRevision, @policyRevision, @count, @rootHash, 1, @now)`,
  ).run(...key, { ...announced, now: Date.now() });
}

export function createContactAccessStore(getDb: () => Db): ContactAccessStore {
  return {
    readAccess(viewerId, organizationId, contactId, accessRev) {
      const db = getDb();
      const key: ContactKey = [viewerId, organizationId, contactId];
      const state = prepared<ListDigest & { policyRevision: string }>(
        db,
        `SELECT policy_revision AS policyRevision, expected_count AS count, root_hash AS rootHash
         FROM workspace_contact_access_state WHERE ${ofContact} AND initialized = 1 AND access_rev = ?`,
      ).get(...key, accessRev);
      // Null tells the caller that there is no usable list; an empty array is a verified list
      // without people.
      if (!state || !holdsContact(db, key)) return null;
      if (!isContactProjectionSynced(db, viewerId, organizationId, state.policyRevision)) return null;
      const entries = decodeAccessRows(
        prepared<AccessRow>(db, `${accessSelectSql} WHERE ${ofContact} ORDER BY telegram_user_id`).all(
          ...key,
        ),
      );
      // Both are computed again from the rows on each read, so a list that lost or changed a
      // covered field is not returned.
      const isIntact = entries.length === state.count && includedPeopleRootHash(entries) === state.rootHash;
      return isIntact ? entries : null;
    },

    clearAccessStage: (snapshotId) => clearStage(getDb(), snapshotId),

    stageAccessPage(snapshotId, viewerId, organizationId, contactId, entries) {
      const db = getDb();
      // The key columns are filled from the arguments, not from the ids inside the entries.
      const stage = prepared(
        db,
        `INSERT OR REPLACE INTO workspace_contact_access_stage (snapshot_id, ${entryColumns})
         VALUES (?, ?, ?, ?, @id, @telegramUserId, @isRecordOwner, @hasImportedAccess, @hasGrantedAccess,
           @importedAt, @grantedAt, @grantedByUserId, @telegramState, @blockedAt, @rev, @capabilities)`,
      );
      // A page is staged completely or not at all.
      transaction(db, () => {
        for (const entry of entries) {
          stage.run(snapshotId, viewerId, organizationId, contactId, {
            ...entry,
            isRecordOwner: Number(entry.isRecordOwner),
            hasImportedAccess: Number(entry.hasImportedAccess),
            hasGrantedAccess: Number(entry.hasGrantedAccess),
            capabilities: jsonOrNull(entry.capabilities),
          });
        }
      });
    },

    finishAccessSnapshot(announced, viewerId, organizationId, contactId, received) {
      const db = getDb();
      // Compares the digest of what the caller received before any table is touched.
      if (received.count !== announced.count || received.rootHash !== announced.rootHash) {
        throw codedError('CONTACT_ACCESS_INTEGRITY_MISMATCH');
      }
      if (!isContactProjectionSynced(db, viewerId, organizationId, announced.policyRevision)) {
        throw codedError('CONTACT_POLICY_REVISION_CHANGED');
      }
      transaction(db, () => commitStage(db, [viewerId, organizationId, contactId], announced));
    },
  };
}
