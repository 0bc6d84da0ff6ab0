/*
 * Answers reads of the stored contacts of one viewer in one workspace: filtered pages, single
 * contacts, counts, and which Telegram users are contacts already. For a page, filterOf turns the
 * request into one WHERE text with its named values; listPage uses it for the total and listItems
 * for the rows, so both speak of the same contacts. The rows then pass through hydrateContacts, as
 * those of get do. The cursor alone tells where a page begins, so no position is held between
 * calls.
 */
import { type Db, prepared, readPage } from '../../../services/sqlite';
import { clamp } from '../../../shared/clamp';
import type { ContactRecord } from '../../../shared/contact-records';
import type {
  ContactListCursor,
  ContactListPage,
  ContactPresence,
  ContactStats,
  SubgroupContactCount,
} from '../../../shared/contact-requests';
import { foldText } from '../../../shared/fold';
import { hydrateContacts } from './hydrate';
import { attributeStates, contactStates, summarizeState } from './projection-state';
import { type ContactKey, type ContactRow, contactSelectSql, ofContact, ofWorkspace } from './rows';

const DEFAULT_PAGE_SIZE = 60;
const MAX_PAGE_SIZE = 200;

export interface ContactPageRequest {
  viewerId: string;
  organizationId: string;
  /** "%" and "_" in it are wildcards. */
  search?: string | null;
  subgroupId?: string | null;
  limit?: number | null;
  cursor?: ContactListCursor | null;
}

/** Contacts that were deleted or are hidden have no row, so these reads need no condition of their own for them. */
export interface ContactListReads {
  /** In the order of the normalized names. */
  listPage(request: ContactPageRequest): ContactListPage;
  /** The same without the total count, for callers that read every page. */
  listItems(request: ContactPageRequest): Pick<ContactListPage, 'items' | 'nextCursor'>;
  get(...key: ContactKey): ContactRecord | null;
  stats(viewerId: string, organizationId: string): ContactStats;
  subgroupCounts(viewerId: string, organizationId: string): SubgroupContactCount[];
  /** One entry for each contact that is one of these Telegram users. */
  importPresence(
    viewerId: string,
    organizationId: string,
    telegramUserIds: readonly string[],
  ): ContactPresence[];
}

/** The `ContactPresenceStatus` that the column `viewer_access_json` stands for. */
export const presenceStatusSql = `CASE
  WHEN viewer_access_json IS NULL OR NOT json_valid(viewer_access_json) THEN 'workspace_visible'
  WHEN viewer_access_json ->> 'isRecordOwner' = 1 THEN 'record_owner'
  WHEN viewer_access_json ->> 'hasImportedAccess' = 1 THEN 'imported_by_me'
  WHEN viewer_access_json ->> 'hasGrantedAccess' = 1 THEN 'granted_to_me'
  ELSE 'workspace_visible' END`;

/** The default for no number; any other brought between 1 and the largest page. */
export function pageSizeOf(limit: number | null | undefined, defaultSize: number): number {
  // NaN has the type number and would come out of the rounding as NaN, so it gets the default too.
  if (typeof limit !== 'number' || Number.isNaN(limit)) return defaultSize;
  // A limit of 0 becomes 1, 2.9 becomes 2 and 500 becomes 200.
  return clamp(Math.floor(limit), 1, MAX_PAGE_SIZE);
}

/**
 * Refers to the outer row as `contact`, so the query around it must give workspace_contacts that
 * alias. It ends inside its WHERE, which lets filterOf append the subgroup.
 */
const subgroupOfContact = `SELECT 1 FROM workspace_contact_subgroups placed
  WHERE (placed.viewer_id, placed.organization_id, placed.contact_id)
    = (contact.viewer_id, contact.organization_id, contact.contact_id)`;

/**
 * An absent filter adds no condition, and its entry in `values` then goes unused.
 */
function filterOf({ viewerId, organizationId, search, subgroupId }: ContactPageRequest) {
  const text = foldText((search ?? '').trim());
  const conditions = ['contact.viewer_id = @viewerId AND contact.organization_id = @organizationId'];
  // LIKE ignores the case of ASCII letters, which are all that a username has.
  if (text) conditions.push("(contact.folded_name LIKE @pattern OR '@' || contact.username LIKE @pattern)");
  if (subgroupId) conditions.push(`EXISTS (${subgroupOfContact} AND placed.subgroup_id = @subgroupId)`);
  return {
    where: conditions.join(' AND '),
    values: { viewerId, organizationId, subgroupId, pattern: `%${text}%` },
  };
}

export function createContactListReads(getDb: () => Db): ContactListReads {
  const listItems: ContactListReads['listItems'] = (request) => {
    const db = getDb();
    const { where, values } = filterOf(request);
    const { cursor } = request;
    // Resumes behind the last contact of the previous page. Names may be equal, so the id breaks
    // the tie: after ('ann', 'c1') comes ('ann', 'c2'), which a comparison of names alone would
    // skip. The pair must match the ORDER BY.
    const after = cursor ? 'AND (contact.normalized_name, contact.contact_id) > (@sortName, @contactId)' : '';
    const { rows, hasMore } = readPage(pageSizeOf(request.limit, DEFAULT_PAGE_SIZE), (rowCount) =>
      prepared<ContactRow>(
        db,
        `${contactSelectSql} WHERE ${where} ${after}
         ORDER BY contact.normalized_name, contact.contact_id LIMIT @rowCount`,
      ).all({ ...values, sortName: cursor?.sortName, contactId: cursor?.contactId, rowCount }),
    );
    // The cursor names the last contact of this page, and only when more follow; null tells the
    // caller to stop.
    const last = hasMore ? rows.at(-1) : undefined;
    return {
      items: hydrateContacts(db, request.viewerId, request.organizationId, rows),
      nextCursor: last ? { sortName: last.normalized_name, contactId: last.contact_id } : null,
    };
  };

  return {
    listItems,

    listPage(request) {
      const db = getDb();
      const { where, values } = filterOf(request);
      // Counts without the cursor and the limit, so the total does not shrink from page to page.
      // COUNT gives a row even when nothing matches, hence the `!`.
      const { total } = prepared<{ total: number }>(
        db,
        `SELECT COUNT(*) AS total FROM workspace_contacts contact WHERE ${where}`,
      ).get(values)!;
      const state = contactStates.read(db, request.viewerId, request.organizationId);
      const summary = summarizeState(state);
      // The contacts are loaded only once their labels are.
      const labels = attributeStates.read(db, request.viewerId, request.organizationId);
      // A failure of the contacts comes before one of the labels. In the result it has to follow
      // `summary`, whose own errorCode would otherwise win.
      const errorCode = summary.errorCode ?? labels?.last_error_code ?? null;
      return { ...listItems(request), total, ...summary, errorCode };
    },

    get(viewerId, organizationId, contactId) {
      const db = getDb();
      const select = prepared<ContactRow>(db, `${contactSelectSql} WHERE ${ofContact}`);
      const rows = select.all(viewerId, organizationId, contactId);
      return hydrateContacts(db, viewerId, organizationId, rows)[0] ?? null;
    },

    // With four contacts, one of them in a subgroup, this gives total 4 and unassigned 3.
    stats: (viewerId, organizationId) =>
      prepared<ContactStats>(
        getDb(),
        `SELECT COUNT(*) AS total, COUNT(*) FILTER (WHERE NOT EXISTS (${subgroupOfContact})) AS unassigned
         FROM workspace_contacts contact WHERE ${ofWorkspace}`,
      ).get(viewerId, organizationId)!,

    // A subgroup without contacts has no entry here, not a count of 0.
    subgroupCounts: (viewerId, organizationId) =>
      prepared<SubgroupContactCount>(
        getDb(),
        `SELECT subgroup_id AS subgroupId, COUNT(*) AS count FROM workspace_contact_subgroups
         WHERE ${ofWorkspace} GROUP BY subgroup_id`,
      ).all(viewerId, organizationId),

    // The LEFT JOIN keeps contacts that have no overlay row. The ids go in as one JSON array, so
    // the same statement serves lists of different lengths; an id that is no contact is left out.
    importPresence(viewerId, organizationId, telegramUserIds) {
      if (telegramUserIds.length === 0) return [];
      return prepared<ContactPresence>(
        getDb(),
        `SELECT telegram_user_id AS telegramUserId, ${presenceStatusSql} AS status
         FROM workspace_contacts
           LEFT JOIN workspace_contact_viewer_overlays USING (viewer_id, organization_id, contact_id)
         WHERE ${ofWorkspace} AND telegram_user_id IN (SELECT value FROM json_each(?))`,
      ).all(viewerId, organizationId, JSON.stringify(telegramUserIds.map(String)));
    },
  };
}
