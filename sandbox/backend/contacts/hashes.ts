/** The backend's side of the contact hashes. It shares no code with the program, so that each checks the other. */
import { createHash } from 'node:crypto';
import type { Label } from './records';

export const CONTACT_HASH_VERSION = 8;
export const NOTES_HASH_VERSION = 1;

const english = new Intl.Collator('en');

const hash = (text: string) => createHash('sha256').update(text, 'utf8').digest('hex');

/**
 * Compares UTF-16 code units whatever the locale, and gives 0 for equal strings so that `||` can
 * go on to a second key.
 */
export const byCodeUnits = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/**
 * The replacer also runs on nested values, so the keys of objects at any depth are sorted and the
 * order in which they were added does not affect the hash. Arrays keep their order.
 */
function sortedJson(value: unknown): string {
  return JSON.stringify(value, (_key, member: unknown) =>
    member && typeof member === 'object' && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([one], [other]) => byCodeUnits(one, other)))
      : member,
  );
}

interface HashedBundle {
  sharedCore: {
    id: string;
    sharedRev: string;
    firstName: string | null;
    lastName: string | null;
    knownByUserIds: readonly string[];
    companyOptionIds: readonly string[];
    positionOptionIds: readonly string[];
  };
}

/**
 * Ids are ordered by English collation here but by code units in `labelsRoot`: `b` comes before
 * `C` here and after it there.
 */
export function contactsRoot(bundles: readonly HashedBundle[]): string {
  const lines = bundles
    .toSorted((one, other) => english.compare(one.sharedCore.id, other.sharedCore.id))
    .map((bundle) => {
      const core = bundle.sharedCore;
      // Missing names count as empty, and the id lists are sorted in copies, so their order in the
      // bundle does not change the hash.
      const sharedCore = {
        ...core,
        firstName: core.firstName ?? '',
        lastName: core.lastName ?? '',
        knownByUserIds: core.knownByUserIds.toSorted(),
        companyOptionIds: core.companyOptionIds.toSorted(),
        positionOptionIds: core.positionOptionIds.toSorted(),
      };
      return `${core.id}\0${core.sharedRev}\0${hash(sortedJson({ ...bundle, sharedCore }))}\n`;
    });
  return hash(lines.join(''));
}

export function labelsRoot(labels: readonly Label[]): string {
  const lines = labels
    .toSorted((one, other) => byCodeUnits(one.type, other.type) || byCodeUnits(one.id, other.id))
    .map((label) =>
      [label.type, label.id, label.name, label.normalizedName, label.status, label.rev, +label.deleted].join(
        '\0',
      ),
    );
  return hash(lines.join('\n'));
}

export function notesHash(notes: readonly object[]): string {
  return hash(sortedJson(notes));
}

const hashedEntryFields = [
  'id',
  'organizationId',
  'contactId',
  'telegramUserId',
  'isRecordOwner',
  'hasImportedAccess',
  'hasGrantedAccess',
  'telegramState',
  'blockedAt',
  'rev',
] as const;

/**
 * Entries are hashed in the order given and fields in the order of `hashedEntryFields`, so
 * reordering either changes the result. Null and undefined become empty text, but false is hashed
 * as `false`.
 */
export function accessRoot(entries: readonly Record<(typeof hashedEntryFields)[number], unknown>[]): string {
  return hash(
    entries.map((entry) => hashedEntryFields.map((field) => entry[field] ?? '').join('\0')).join('\n'),
  );
}
