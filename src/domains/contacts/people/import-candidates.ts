/*
 * Lists the people of the directory who could be added to a workspace, each with a reason if the
 * import is blocked. The stored sync state decides how ready the answer is, and one text with the
 * presence of the workspace's contacts serves twice: as part of the page's revision and as the
 * lookup for each person.
 */
import { type Db, prepared, visibleContactsSql } from '../../../services/sqlite';
import type { ContactPresenceStatus } from '../../../shared/contact-records';
import type {
  ImportCandidate,
  ImportCandidatesQuery,
  PeopleDirectoryPage,
  PeopleReadiness,
} from '../../../shared/people-directory';
import { presenceStatusSql } from '../persistence/list-reads';
import { contactStates } from '../persistence/projection-state';
import { queryPeopleDirectory } from './directory';

/**
 * Only an active membership excludes a person; one with any other status is still listed.
 */
const isNoMember = `NOT EXISTS (
  SELECT 1 FROM memberships
  WHERE organizationId = @workspaceId AND entityType = 'organization' AND entityId = @workspaceId
    AND telegramUserId = person.user_id AND status = 'active')`;

/**
 * The order keeps the text equal for equal data, as a revision needs. The left join keeps contacts
 * for which the viewer has no overlay.
 */
const presenceSql = `
  SELECT json_group_array(json_array(user_id, status) ORDER BY user_id, status) AS text
  FROM (
    SELECT user_id, ${presenceStatusSql} AS status FROM (${visibleContactsSql}) visible
      LEFT JOIN workspace_contact_viewer_overlays overlay
        ON (overlay.viewer_id, overlay.organization_id, overlay.contact_id) = (@viewerId, @workspaceId, visible.contact_id))`;

/**
 * The directory's people who are not in the workspace, and what prevents their import, if anything. `presences` keeps
 * by workspace what its contacts are to the viewer: whoever asks often can pass the same map until a contact changes.
 */
export function queryImportCandidates(
  db: Db,
  viewerId: string,
  query: ImportCandidatesQuery | undefined,
  peopleReadiness: PeopleReadiness,
  presences = new Map<string, string>(),
): PeopleDirectoryPage<ImportCandidate> {
  if (!query?.organizationId) throw new Error('Organization is required');
  const workspaceId = query.organizationId;
  const state = contactStates.read(db, viewerId, workspaceId);
  const isReady = Boolean(state?.initialized) && (state?.status === 'SYNCED' || state?.status === 'DEGRADED');
  const hasFailed = state?.status === 'DEGRADED' || state?.status === 'REPAIRING';
  // An initialized copy that is 'DEGRADED' can still be used; one that isn't gives 'partial', as
  // 'REPAIRING' does. With no stored state the answer is 'loading'.
  const readiness = isReady ? peopleReadiness : hasFailed ? 'partial' : 'loading';

  const text =
    presences.get(workspaceId) ??
    prepared<{ text: string }>(db, presenceSql).get({ viewerId, workspaceId })!.text;
  presences.set(workspaceId, text);
  // `isReady` changes the reasons but not the directory's own text, so it has to be in the
  // revision to end old cursors.
  const page = queryPeopleDirectory(db, viewerId, query, readiness, {
    scope: workspaceId,
    revision: JSON.stringify([text, isReady]),
    predicate: isNoMember,
    params: { workspaceId },
  });
  // If a user occurs twice, the status that sorts last wins.
  const presence = new Map(JSON.parse(text) as [string, ContactPresenceStatus][]);
  const items = page.items.map((person) => {
    const presenceStatus = presence.get(person.telegramUserId) ?? null;
    return {
      ...person,
      presenceStatus,
      disabledReason: disabledReasonOf(isReady, person.isBot, presenceStatus),
    };
  });
  return { ...page, items };
}

function disabledReasonOf(
  isReady: boolean,
  isBot: boolean,
  presence: ContactPresenceStatus | null,
): string | null {
  // Checked first, because until then a missing presence doesn't prove that the person isn't
  // included.
  if (!isReady) return 'Workspace contacts are still syncing';
  if (isBot) return "Bots can't be added as contacts";
  if (presence === 'workspace_visible') return 'Already shared with the workspace';
  return presence ? 'Already included' : null;
}
