import { createHash } from 'node:crypto';
import type { EntityType, WorkspaceRecord } from './records';

/** The version of the rules below; a client with another version must not compare its hashes with these. */
export const INTEGRITY_HASH_VERSION = 2;

/** One record as it enters the root hash. */
export interface HashedEntity {
  entityType: EntityType;
  entityId: string;
  rev: string;
  integrityHash: string;
  record: WorkspaceRecord;
}

/** Fields that differ between clients or change without a new revision, and are therefore not hashed. */
const unhashedFields = new Set([
  '__typename',
  'avatarImage',
  'avatarImageUrl',
  'invitationStatus',
  'invitedByTelegramId',
  'invitedAt',
  'invitationNote',
]);

/** English uses the root collation unchanged; the machine's own language might not. */
const collator = new Intl.Collator('en');

// Records are immutable, so their hashes can be cached.
const hashes = new WeakMap<WorkspaceRecord, string>();

/** The records with their hashes, in the order of the root hash; removed ones must be left out. */
export function hashedEntities(records: WorkspaceRecord[]): HashedEntity[] {
  const entities = records.map((record): HashedEntity => {
    const { entityType, entityId } = identify(record);
    const integrityHash = hashes.get(record) ?? hashRecord(entityType, entityId, record);
    hashes.set(record, integrityHash);
    return { entityType, entityId, rev: record.rev, integrityHash, record };
  });
  return entities.sort(
    (one, other) =>
      collator.compare(one.entityType, other.entityType) || collator.compare(one.entityId, other.entityId),
  );
}

export function rootHash(entities: HashedEntity[]): string {
  const lines = entities.map(
    ({ entityType, entityId, integrityHash }) => `${entityType}\0${entityId}\0${integrityHash}\n`,
  );
  return sha256(lines.join(''));
}

function identify(record: WorkspaceRecord): { entityType: EntityType; entityId: string } {
  switch (record.__typename) {
    case 'Organization':
      return { entityType: 'organization', entityId: record.id };
    case 'Subgroup':
      return { entityType: 'subgroup', entityId: record.id };
    case 'GroupChat':
      return { entityType: 'group_chat', entityId: record.id };
    case 'Membership': {
      const subgroupId = record.entityType === 'subgroup' ? record.entityId : '';
      const parts = [record.entityType, record.organizationId, subgroupId, record.telegramUserId];
      return { entityType: 'membership', entityId: parts.join(':') };
    }
  }
}

function hashRecord(entityType: EntityType, entityId: string, record: WorkspaceRecord): string {
  const payload = Object.fromEntries(
    Object.entries(record).filter(
      ([field, value]) => !unhashedFields.has(field) && !(field === 'quickLinks' && value === null),
    ),
  );
  return sha256(canonicalJson({ entityId, entityType, payload, rev: record.rev }));
}

/** JSON without blanks, the members of every object in the order of their keys' code units. */
function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const members = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`).join(',')}}`;
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}
