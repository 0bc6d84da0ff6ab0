/** The hashes that the backend computes too: no rule of them may change without a new hash version. */
import { createHash } from 'node:crypto';
import { sha256 } from '../../../platform/sha256';
import { canonicalJson } from '../../../shared/canonical-json';
import type { ContactRecord } from '../../../shared/contact-records';
import type { ContactListCursor } from '../../../shared/contact-requests';
import { compareForHash, sortInSlices, TimeSlicer } from '../../../sync';
import type { ListDigest } from '../persistence/access-store';
import type { AttributeOptionRow } from '../persistence/attribute-repository';
import type { ContactListReads } from '../persistence/list-reads';

/**
 * The audit of the contacts compares this with the version the backend names, and objects if they
 * differ.
 */
export const contactIntegrityHashVersion = 8;
/**
 * Affects only how the records are read. The lines are sorted afterwards, so another size gives
 * the same root.
 */
const LOCAL_PAGE_SIZE = 200;

/** The hash of the bundle that the record was made of. Every member is written, a missing one as null. */
function contactIntegrityHash(record: ContactRecord, viewerId: string): string {
  const { id, organizationId, subgroupId, viewerAccessPath } = record;
  // Lists of ids are sorted, so ['b', 'a'] and ['a', 'b'] hash alike; toSorted copies, which
  // leaves the record as it was. Missing first and last names count as empty text and missing
  // knownByUserIds as an empty list. The assignment's id is composed: contact c1 in subgroup s2
  // gives c1:s2.
  const bundle = {
    policyRevision: record.policyRevision,
    sharedCore: {
      id,
      organizationId,
      telegramUserId: record.telegramUserId,
      name: record.name,
      firstName: record.firstName ?? '',
      lastName: record.lastName ?? '',
      knownByUserIds: record.knownByUserIds?.toSorted() ?? [],
      username: record.username,
      telegramAccountState: record.telegramAccountState,
      lifecycleRev: record.lifecycleRev,
      sharedRev: record.sharedRev,
      visibilityMode: record.visibilityMode,
      accessCount: record.accessCount,
      accessRev: record.accessRev,
      recordOwnerId: record.recordOwnerId,
      companyOptionIds: record.companyOptionIds.toSorted(),
      positionOptionIds: record.positionOptionIds.toSorted(),
      subgroupAssignment: subgroupId
        ? {
            id: `${id}:${subgroupId}`,
            organizationId,
            contactId: id,
            subgroupId,
            rev: record.subgroupRev ?? null,
          }
        : null,
      sharedNotesRev: record.sharedNotesRev,
      createdAt: record.createdAt,
      updatedAt: record.updatedAt,
      rev: record.rev,
    },
    viewerOverlay: {
      contactId: id,
      viewerId,
      viewerAccess: record.viewerAccess,
      privateNotesRev: record.privateNotesRev,
      overlayRev: record.overlayRev,
      viewerAccessGranted: viewerAccessPath.granted,
      viewerAccessRev: viewerAccessPath.rev,
    },
    capabilities: record.viewerCapabilities,
    workspaceAccess: record.workspaceAccess,
    viewerAccess: viewerAccessPath,
  };
  return sha256(canonicalJson(bundle));
}

/** The count and root of all stored contacts, computed in slices so that the program stays responsive. */
export async function localContactRootHash(
  contacts: Pick<ContactListReads, 'listItems'>,
  viewerId: string,
  organizationId: string,
): Promise<ListDigest> {
  // One slicer serves reading, sorting and hashing, so all three share the same time budget.
  const slicer = new TimeSlicer();
  // Only the id and the finished line are kept, not the whole record, until all pages are read.
  const lines: { id: string; text: string }[] = [];
  let cursor: ContactListCursor | null = null;
  do {
    const page = contacts.listItems({ viewerId, organizationId, limit: LOCAL_PAGE_SIZE, cursor });
    for (const record of page.items) {
      const { id, sharedRev } = record;
      // The id and revision stand beside the hash, and the closing line break separates the
      // contacts in the root.
      lines.push({ id, text: `${id}\0${sharedRev}\0${contactIntegrityHash(record, viewerId)}\n` });
      if (slicer.isDue) await slicer.pause();
    }
    // A null cursor marks the last page. With no contacts the loop runs once and the count is 0.
    cursor = page.nextCursor;
  } while (cursor);

  const root = createHash('sha256');
  // The pages come in the order of the list, but the root needs one that both sides share, so the
  // lines are sorted by id with the comparison made for hashes.
  for (const { text } of await sortInSlices(lines, (a, b) => compareForHash(a.id, b.id), slicer)) {
    root.update(text);
    if (slicer.isDue) await slicer.pause();
  }
  return { count: lines.length, rootHash: root.digest('hex') };
}

export function attributeOptionsHash(rows: readonly AttributeOptionRow[]): string {
  // The order of the fields is part of the hash. Join writes null as empty text, so a null name
  // and an empty one give the same line.
  const lineOf = (row: AttributeOptionRow) =>
    [row.type, row.option_id, row.name, row.normalized_name, row.status, row.rev, row.deleted].join('\0');
  // Rows are hashed in the order given, so the caller must supply the agreed one. The break stands
  // only between rows, while the lines of the contacts each end in one.
  return sha256(rows.map(lineOf).join('\n'));
}
