/*
 * Keeps the fetched notes and timeline of a contact in SQLite and decides whether the notes may
 * still be served. replaceNotes checks a payload with isIntact and against the current policy,
 * then writes the notes and their state row in one transaction. readNotes puts the payload
 * together again, and inspectNotes repeats the check on it before comparing revisions, so a note
 * altered in the table is noticed. Timeline entries carry no hash; they are stored as they come
 * and listed by their time.
 */
import { sha256 } from '../../../platform/sha256';
import { type Db, prepared, transaction } from '../../../services/sqlite';
import { canonicalJson } from '../../../shared/canonical-json';
import { codedError } from '../../../shared/coded-error';
import type {
  ContactNote,
  ContactNotesPayload,
  ContactNotesState,
  ContactTimelineEntry,
} from '../../../shared/contact-records';
import { deleteRowsOfContact, holdsContact } from './caches';
import { isContactProjectionSynced } from './projection-state';
import { type ContactKey, ofContact, parseJsonOr } from './rows';

const NOTES_HASH_VERSION = 1;
const DEFAULT_TIMELINE_LIMIT = 50;

export type NotesRevisions = Pick<ContactNotesPayload, 'sharedNotesRev' | 'privateNotesRev'>;

/** The notes and the timeline of each contact, as far as they have been fetched. */
export interface ContactNotesStore {
  /** Null unless the projection is in step under the policy that they were fetched under. */
  readNotes(...key: ContactKey): ContactNotesPayload | null;
  /** The stored notes, verified and compared with the revisions that the contact names. */
  inspectNotes(...args: [...ContactKey, expected: NotesRevisions]): ContactNotesState;
  /** Fails for notes that do not match their hash or belong to another policy. */
  replaceNotes(...args: [...ContactKey, payload: ContactNotesPayload]): void;
  /**
   * Adds to what is stored: an entry with the same key is replaced, the others stay.
   */
  cacheTimeline(...args: [...ContactKey, entries: readonly ContactTimelineEntry[]]): void;
  /** Newest first. */
  readTimeline(...args: [...ContactKey, limit?: number]): ContactTimelineEntry[];
}

export function contactNotesHash(items: readonly ContactNote[]): string {
  return sha256(canonicalJson(items));
}

/**
 * Such strings have one length and sort as plain text in the order of their time, which lets
 * areNotesAtLeast compare revisions with >=.
 */
function isUlidOrNull(value: unknown): boolean {
  return value === null || (typeof value === 'string' && /^[0-9A-HJKMNP-TV-Z]{26}$/.test(value));
}

/** True when neither revision of the notes is older than the expected one; null is older than any. */
export function areNotesAtLeast(notes: NotesRevisions, expected: NotesRevisions): boolean {
  const isAtLeast = (rev: string | null, wanted: string | null) =>
    wanted === null || (rev !== null && rev >= wanted);
  return (
    isAtLeast(notes.sharedNotesRev, expected.sharedNotesRev) &&
    isAtLeast(notes.privateNotesRev, expected.privateNotesRev)
  );
}

/**
 * Used on a payload that arrives and on one that is read back. The counts must agree with the
 * items: one shared note announced as two fails even when the hash is right.
 */
function isIntact(payload: ContactNotesPayload): boolean {
  const count = (visibility: string) => payload.items.filter((note) => note.visibility === visibility).length;
  return (
    payload.hashVersion === NOTES_HASH_VERSION &&
    isUlidOrNull(payload.sharedNotesRev) &&
    isUlidOrNull(payload.privateNotesRev) &&
    count('shared') === payload.sharedCount &&
    count('only_me') === payload.privateCount &&
    contactNotesHash(payload.items) === payload.integrityHash
  );
}

function readNotes(db: Db, key: ContactKey): ContactNotesPayload | null {
  const [viewerId, organizationId] = key;
  const state = prepared<Omit<ContactNotesPayload, 'items'>>(
    db,
    `SELECT policy_revision AS policyRevision, shared_count AS sharedCount, private_count AS privateCount,
       shared_notes_rev AS sharedNotesRev, private_notes_rev AS privateNotesRev, integrity_hash AS integrityHash,
       hash_version AS hashVersion
     FROM workspace_contact_note_state WHERE ${ofContact}`,
  ).get(...key);
  if (!state || !holdsContact(db, key)) return null;
  if (!isContactProjectionSynced(db, viewerId, organizationId, state.policyRevision)) return null;
  // The hash is taken over this list, so the columns, their names and the order must give back
  // what replaceNotes was handed, or isIntact fails.
  const rows = prepared<Omit<ContactNote, 'capabilities'> & { capabilities: string | null }>(
    db,
    `SELECT note_id AS id, author_telegram_user_id AS authorTelegramUserId, body, visibility,
       created_at AS createdAt, updated_at AS updatedAt, rev, capabilities_json AS capabilities
     FROM workspace_contact_notes WHERE ${ofContact} ORDER BY created_at DESC, note_id DESC`,
  ).all(...key);
  // Rights that cannot be parsed become none, so such a note is neither editable nor deletable.
  const items = rows.map((row) => ({
    ...row,
    capabilities: parseJsonOr(row.capabilities, { canEdit: false, canDelete: false }),
  }));
  return { ...state, items };
}

function writeNotes(db: Db, key: ContactKey, { items, ...state }: ContactNotesPayload): void {
  // The old rows go first, so a note that is absent from the new payload does not linger.
  deleteRowsOfContact(db, ['workspace_contact_notes', 'workspace_contact_note_state'], key);
  const insertNote = prepared(
    db,
    `INSERT INTO workspace_contact_notes (viewer_id, organization_id, contact_id, note_id, author_telegram_user_id,
       body, visibility, created_at, updated_at, rev, capabilities_json)
     VALUES (?, ?, ?, @id, @authorTelegramUserId, @body, @visibility, @createdAt, @updatedAt, @rev, @capabilities)`,
  );
  for (const note of items)
    insertNote.run(...key, { ...note, capabilities: JSON.stringify(note.capabilities) });
  // Written for an empty list as well: readNotes takes this row as the sign that the notes were
  // fetched, which tells a contact without notes from one whose notes are unknown.
  prepared(
    db,
    `INSERT INTO workspace_contact_note_state (viewer_id, organization_id, contact_id, shared_notes_rev,
       private_notes_rev, policy_revision, integrity_hash, hash_version, shared_count, private_count, updated_at_ms)
     VALUES (?, ?, ?, @sharedNotesRev, @privateNotesRev, @policyRevision, @integrityHash, @hashVersion,
       @sharedCount, @privateCount, @now)`,
  ).run(...key, { ...state, now: Date.now() });
}

export function createContactNotesStore(getDb: () => Db): ContactNotesStore {
  return {
    readNotes: (...key) => readNotes(getDb(), key),

    // Revisions are compared only once isIntact has confirmed the form of the stored ones. The
    // payload comes along with 'invalid' and 'stale' too, so callers must go by the status.
    inspectNotes(viewerId, organizationId, contactId, expected) {
      const payload = readNotes(getDb(), [viewerId, organizationId, contactId]);
      if (!payload) return { payload, status: 'missing' };
      if (!isIntact(payload)) return { payload, status: 'invalid' };
      if (!areNotesAtLeast(payload, expected)) return { payload, status: 'stale' };
      // At least as new in both directions means equal. Stored revision 2 is fresh against an
      // expected 2 and ahead of an expected 1; against 3 the line above has already answered
      // 'stale'.
      return { payload, status: areNotesAtLeast(expected, payload) ? 'fresh' : 'ahead' };
    },

    replaceNotes(viewerId, organizationId, contactId, payload) {
      const db = getDb();
      // Both checks come before the write, so a refused payload leaves the stored notes as they
      // were.
      if (!isIntact(payload)) throw codedError('CONTACT_NOTES_INTEGRITY_MISMATCH');
      if (!isContactProjectionSynced(db, viewerId, organizationId, payload.policyRevision)) {
        throw codedError('CONTACT_POLICY_REVISION_CHANGED');
      }
      // One transaction, so that a failure between the deletion and the inserts does not lose the
      // old notes.
      transaction(db, () => writeNotes(db, [viewerId, organizationId, contactId], payload));
    },

    cacheTimeline(viewerId, organizationId, contactId, entries) {
      const db = getDb();
      const write = prepared(
        db,
        `INSERT OR REPLACE INTO workspace_contact_timeline
           (viewer_id, organization_id, contact_id, entry_id, kind, payload_json, sort_key, cached_at_ms)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      );
      transaction(db, () => {
        for (const { id, kind, payload } of entries) {
          // Kept beside the JSON so that readTimeline can order and limit the rows in SQL without
          // parsing payloads.
          const sortKey = String(payload.createdAt ?? '');
          write.run(
            viewerId,
            organizationId,
            contactId,
            id,
            kind,
            JSON.stringify(payload),
            sortKey,
            Date.now(),
          );
        }
      });
    },

    readTimeline(viewerId, organizationId, contactId, limit = DEFAULT_TIMELINE_LIMIT) {
      const db = getDb();
      // Rows stored for a contact that is no longer held are not shown.
      if (!holdsContact(db, [viewerId, organizationId, contactId])) return [];
      // entry_id settles the order of entries with the same time, and a payload that cannot be
      // parsed becomes an empty object instead of failing the list.
      return prepared<{ id: string; kind: string; payload: string | null }>(
        db,
        `SELECT entry_id AS id, kind, payload_json AS payload FROM workspace_contact_timeline
         WHERE ${ofContact} ORDER BY sort_key DESC, entry_id DESC LIMIT ?`,
      )
        .all(viewerId, organizationId, contactId, limit)
        .map((row) => ({ ...row, payload: parseJsonOr(row.payload, {}) }));
    },
  };
}
