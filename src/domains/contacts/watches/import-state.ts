/*
 * Puts together the state of importing into one workspace from the local database and the
 * presentation of that workspace. Access is settled first, because the right to import and the
 * query for candidates depend on it. The results then decide which single error, if any, is shown.
 * It writes nothing itself and keeps no state between calls except through the `presences` that
 * the caller passes in.
 */
import { type Db, prepared } from '../../../services/sqlite';
import type { ContactProjectionStatus } from '../../../shared/contact-records';
import type { PeopleReadiness } from '../../../shared/people-directory';
import type { WorkspacePresentationSnapshot } from '../../../shared/workspace-records';
import { readOrgSyncState } from '../../../sync';
import { queryImportCandidates } from '../people/import-candidates';
import { contactStates } from '../persistence/projection-state';
import type { ContactImportState } from './import-watcher';

type Access = ContactImportState['access'];

/**
 * Reads whether the viewer can import into the workspace, given how completely Telegram's people are loaded.
 * `presences` is that of `queryImportCandidates`.
 */
export function readContactImportState(
  db: Db,
  organizationId: string,
  presentation: WorkspacePresentationSnapshot,
  peopleReadiness: PeopleReadiness,
  presences: Map<string, string>,
): ContactImportState {
  const { viewerId, membershipProjectionReady } = presentation;
  const access = accessOf(db, organizationId, presentation);
  const canImport = access === 'allowed' && presentation.capabilities.canOnboardChats;
  // Only the readiness and the revision of the answer are used, so one candidate is enough.
  // Without the right to import, or before the memberships are projected, nothing is queried and
  // the readiness below stays 'loading'.
  const candidates =
    membershipProjectionReady && canImport
      ? queryImportCandidates(db, viewerId, { organizationId, limit: 1 }, peopleReadiness, presences)
      : null;
  const readiness = candidates?.readiness ?? 'loading';
  const projection = contactStates.read(db, viewerId, organizationId);
  const isCatchingUp = readOrgSyncState(db, organizationId)?.status === 'CATCHING_UP';
  return {
    organizationId,
    viewerId,
    access,
    canImport,
    hasLocalSnapshot: Boolean(projection?.initialized),
    readiness,
    refreshing: access !== 'denied' && (readiness === 'loading' || isCatchingUp),
    candidateRevision: candidates?.readiness === 'ready' ? candidates.revision : null,
    error: errorOf(access, readiness, projection?.status),
  };
}

/**
 * A stored row that speaks against the viewer outweighs any role: a removed member with a leftover
 * `myRole` is denied. A missing row proves nothing, so the role decides then, and without one the
 * answer stays 'unresolved' until the memberships are projected.
 */
function accessOf(db: Db, organizationId: string, presentation: WorkspacePresentationSnapshot): Access {
  // `IS NOT` also holds for NULL, so an empty status counts as not active, where `<>` would skip
  // the row.
  const isShutOut = prepared(
    db,
    `SELECT 1 FROM memberships
     WHERE organizationId = @organizationId AND entityType = 'organization' AND entityId = @organizationId
       AND telegramUserId = @viewerId AND (status IS NOT 'active' OR invitationStatus IS NOT 'accepted')
     UNION ALL SELECT 1 FROM organizations WHERE id = @organizationId AND status IS NOT 'active'`,
  ).get({ organizationId, viewerId: presentation.viewerId });
  if (isShutOut) return 'denied';
  if (presentation.myRole) return 'allowed';
  return presentation.membershipProjectionReady ? 'denied' : 'unresolved';
}

/**
 * The order is the priority. A projection that is being repaired or first loaded hides the
 * messages below it: 'REPAIRING' with 'partial' gives null, while 'DEGRADED' with 'partial'
 * reports incomplete data.
 */
function errorOf(
  access: Access,
  readiness: PeopleReadiness,
  status?: ContactProjectionStatus,
): string | null {
  if (access === 'denied') return 'You no longer have access to import contacts into this workspace.';
  if (status === 'REPAIRING' || status === 'BASELINE_LOADING') return null;
  if (readiness === 'partial') return 'Contact import data is incomplete. Please retry.';
  return status === 'DEGRADED' ? 'Contact refresh failed. Showing cached contacts.' : null;
}
