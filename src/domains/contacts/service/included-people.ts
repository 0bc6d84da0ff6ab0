/*
 * Downloads the list of people with access to one contact and installs it locally only together
 * with a count and hash of what arrived. `fetchIncludedPeople` opens a snapshot at the backend,
 * `stagePages` collects its pages under the snapshot's id, and the finished list is then read back
 * from the store rather than returned from the pages. The stage is shared through the store, so
 * staging, finishing and clearing have to run in that order.
 */
import { createHash } from 'node:crypto';
import { codedError } from '../../../shared/coded-error';
import type { ContactAccessEntry } from '../../../shared/contact-records';
import type { ContactScope } from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import type { SnapshotPage } from '../backend/gateway';
import { type AccessSnapshot, includedPersonLine, type ListDigest } from '../persistence/access-store';
import type { ContactKey } from '../persistence/rows';
import type { ServiceContext } from './context';

const PAGE_SIZE = 500;
const MISMATCH = 'CONTACT_ACCESS_INTEGRITY_MISMATCH';

/** Fetches, verifies and stores the people who have access to a contact now. */
export async function fetchIncludedPeople(
  context: ServiceContext,
  viewerId: string,
  { organizationId, contactId }: ContactScope,
): Promise<ContactAccessEntry[]> {
  const { api, contacts } = context;
  const key: ContactKey = [viewerId, organizationId, contactId];
  try {
    const snapshot = await api.require('includedPeopleStart', { organizationId, contactId });
    try {
      contacts.finishAccessSnapshot(snapshot, ...key, await stagePages(context, key, snapshot));
    } finally {
      // Runs after success and failure alike, so that the pages of an abandoned download do not
      // outlive it.
      contacts.clearAccessStage(snapshot.snapshotId);
    }
    context.announce(organizationId, 'workspace_contact_user_access', 'workspace_contact_access_state');
    // Reads by the snapshot's own revision, which may be newer than the one the caller asked for.
    // A list that is not found counts as empty, which passes below only if the snapshot announced
    // 0 people.
    const people = contacts.readAccess(...key, snapshot.accessRevision) ?? [];
    // If a list were wrongly empty, saving the access dialog would revoke everybody's access.
    if (people.length !== snapshot.count) throw codedError(MISMATCH);
    return people;
  } catch (error) {
    if (/CONTACT_POLICY_REVISION_(CHANGED|MIXED)/i.test(errorMessage(error))) {
      context.startReconcile(organizationId);
    }
    throw error;
  }
}

/** Counts and hashes the entries as they arrive, so that the stage need not be read back. */
async function stagePages(
  { api, contacts }: ServiceContext,
  key: ContactKey,
  { snapshotId, count: announced }: AccessSnapshot,
): Promise<ListDigest> {
  const [, organizationId] = key;
  const digest = createHash('sha256');
  const sentTokens = new Set<string | null>();
  let count = 0;
  let nextToken: string | null = null;
  do {
    // The first request sends null. A token that comes back a second time would make the loop run
    // forever.
    if (sentTokens.has(nextToken)) throw codedError(MISMATCH);
    sentTokens.add(nextToken);
    const variables = { organizationId, snapshotId, nextToken, limit: PAGE_SIZE };
    const page: SnapshotPage<ContactAccessEntry> = await api.require('includedPeoplePage', variables);
    // The line break goes between entries, also across pages, so the hash does not depend on the
    // paging: three entries sent as 2 + 1 hash like three in one page.
    for (const entry of page.items) digest.update((count++ > 0 ? '\n' : '') + includedPersonLine(entry));
    // Checked before the page is staged: with 700 announced, pages of 500 and 201 fail here at
    // 701. Too few entries pass, and show only in the returned count.
    if (count > announced) throw codedError(MISMATCH);
    contacts.stageAccessPage(snapshotId, ...key, page.items);
    nextToken = page.nextToken;
  } while (nextToken);
  return { count, rootHash: digest.digest('hex') };
}
