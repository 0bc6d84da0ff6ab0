/*
 * Turns contact rows into records by adding their labels, subgroup and people with access. The ids
 * of all rows go as one JSON array into three queries, whose results are collected in a map by
 * contact; the records are then built in the order of the given rows. Reading can also write: when
 * an assigned label has no name, a repair of the label state is requested.
 */
import { type Db, prepared } from '../../../services/sqlite';
import type {
  ContactAttributeOption,
  ContactAttributeType,
  ContactRecord,
} from '../../../shared/contact-records';
import { type AccessRow, accessSelectSql, decodeAccessRows } from './access-store';
import { attributeStates, type ContactProjectionState, contactStates } from './projection-state';
import { type ContactChildren, type ContactRow, contactFromRow, ofWorkspace } from './rows';

/** An assignment with its label; the label's columns are null when it is not stored. */
interface AssignmentRow {
  contactId: string;
  id: string;
  type: ContactAttributeType;
  name: string | null;
  normalizedName: string | null;
  status: ContactAttributeOption['status'] | null;
  rev: string | null;
  createdAt: string | null;
  updatedAt: string | null;
}

/**
 * Takes viewer, organization and the JSON array of ids, in that order; `select` below binds them
 * the same way for each query.
 */
const ofContacts = `${ofWorkspace} AND contact_id IN (SELECT value FROM json_each(?))`;

/**
 * The LEFT JOIN keeps assignments whose label isn't stored. For those `deleted` is NULL, which `IS
 * NOT 1` lets through, whereas `deleted = 0` would drop them; labels marked as deleted are left
 * out. Labels without a name sort last.
 */
const assignmentsSql = `
  SELECT contact_id AS contactId, option_id AS id, type, name, normalized_name AS normalizedName, status, rev,
    created_at AS createdAt, updated_at AS updatedAt
  FROM workspace_contact_attribute_assignments
    LEFT JOIN contact_attribute_options USING (viewer_id, organization_id, type, option_id)
  WHERE ${ofContacts} AND deleted IS NOT 1
  ORDER BY contact_id, type, normalized_name NULLS LAST, option_id`;
const subgroupsSql = `
  SELECT contact_id AS contactId, subgroup_id AS subgroupId, rev AS subgroupRev
  FROM workspace_contact_subgroups WHERE ${ofContacts}`;
/** Only lists that were verified under the current rights: a viewer who has lost the right sees none. */
const peopleSql = `${accessSelectSql} WHERE ${ofContacts} AND EXISTS (
    SELECT 1 FROM workspace_contact_access_state list
      JOIN workspace_contacts USING (viewer_id, organization_id, contact_id, access_rev)
      JOIN contact_projection_state copy
        ON (copy.viewer_id, copy.organization_id, copy.policy_revision)
          = (list.viewer_id, list.organization_id, list.policy_revision)
    WHERE list.initialized = 1 AND (list.viewer_id, list.organization_id, list.contact_id)
      = (person.viewer_id, person.organization_id, person.contact_id))
  ORDER BY contact_id, telegram_user_id`;

/** Makes records of rows of `contactSelectSql`, in a fixed number of queries however many they are. */
export function hydrateContacts(
  db: Db,
  viewerId: string,
  organizationId: string,
  rows: readonly ContactRow[],
): ContactRecord[] {
  if (rows.length === 0) return [];
  // Gets an entry for each row before the queries run. They return only these contacts, so the
  // lookups with `!` below find one, and a contact without children keeps empty lists and nulls.
  const children = new Map<string, Required<ContactChildren>>();
  for (const { contact_id } of rows) {
    children.set(contact_id, {
      companies: [],
      positions: [],
      includedPeople: [],
      subgroupId: null,
      subgroupRev: null,
    });
  }
  const ids = JSON.stringify([...children.keys()]);
  const select = <Row>(sql: string) => prepared<Row>(db, sql).all(viewerId, organizationId, ids);

  const assignments = select<AssignmentRow>(assignmentsSql);
  for (const row of assignments) {
    const list = row.type === 'company' ? 'companies' : 'positions';
    // Rows arrive sorted by name within each contact and type, so pushing them keeps that order.
    children.get(row.contactId)![list].push(assignedOption(row, organizationId));
  }
  // Asked once for the whole batch, however many labels are missing; an empty name counts as
  // missing too.
  flagMissingAttributeReference(
    db,
    viewerId,
    organizationId,
    assignments.some(({ name }) => !name),
  );
  for (const row of select<{ contactId: string; subgroupId: string; subgroupRev: string }>(subgroupsSql)) {
    const child = children.get(row.contactId)!;
    child.subgroupId = row.subgroupId;
    child.subgroupRev = row.subgroupRev;
  }
  for (const entry of decodeAccessRows(select<AccessRow>(peopleSql))) {
    children.get(entry.contactId)!.includedPeople.push(entry);
  }

  // Read once, so all records of the batch are judged by the same state.
  const state = contactStates.read(db, viewerId, organizationId);
  return rows.map((row) => {
    const record = contactFromRow(row, children.get(row.contact_id));
    record.capabilityFreshness = freshnessOf(row, state);
    return record;
  });
}

/** Requests a reload of the labels when a contact names one that is not stored. */
function flagMissingAttributeReference(
  db: Db,
  viewerId: string,
  organizationId: string,
  isMissing: boolean,
): void {
  if (isMissing)
    attributeStates.requestRepair(db, viewerId, organizationId, 'CONTACT_ATTRIBUTE_REFERENCE_MISSING');
}

/**
 * Stands in for a label that isn't stored, so the contact still shows that something is assigned.
 * The empty revision and the archived status are fallbacks, not stored values; times that are null
 * are left out.
 */
function assignedOption(row: AssignmentRow, organizationId: string): ContactAttributeOption {
  const option: ContactAttributeOption = {
    id: row.id,
    organizationId,
    type: row.type,
    name: row.name ?? 'Label unavailable',
    status: row.status ?? 'archived',
    rev: row.rev ?? '',
  };
  if (row.normalizedName !== null) option.normalizedName = row.normalizedName;
  if (row.createdAt !== null) option.createdAt = row.createdAt;
  if (row.updatedAt !== null) option.updatedAt = row.updatedAt;
  return option;
}

/** After a failed refresh the last known rights stay, marked unconfirmed: unknown is not none. */
function freshnessOf(row: ContactRow, state?: ContactProjectionState): ContactRecord['capabilityFreshness'] {
  if (!state || state.status === 'UNINITIALIZED') return 'missing';
  if (state.status !== 'SYNCED') return 'refreshing';
  // Rights computed under another policy than the copy's don't count: with the state at policy B,
  // a row still at A is reported as missing even though the copy is synced.
  return state.policy_revision === row.policy_revision ? 'fresh' : 'missing';
}
