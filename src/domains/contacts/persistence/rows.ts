/** The rows of a contact's projection, and how the backend's parts become rows and rows become records. */
import {
  type ContactAccessEntry,
  type ContactAttributeOption,
  type ContactCapabilities,
  type ContactProjectionBundle,
  type ContactRecord,
  type ContactSharedCore,
  type ContactViewerOverlay,
  type ContactVisibility,
  defaultContactCapabilities,
} from '../../../shared/contact-records';
import { foldText, normalizeName } from '../../../shared/fold';

/** Conditions whose parameters are the viewer and the workspace, and for one contact its id after them. */
export const ofWorkspace = 'viewer_id = ? AND organization_id = ?';
export const ofContact = `${ofWorkspace} AND contact_id = ?`;

/** The viewer, the workspace and the contact: the key of every row of a contact. */
export type ContactKey = [viewerId: string, organizationId: string, contactId: string];

/** The head of an insert that takes each column from the named parameter of the same name. */
export function insertSql(table: string, columns: readonly string[]): string {
  return `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`;
}

/** An insert that overwrites the row of the same key when `guard` holds. */
export function upsertSql(
  table: string,
  keys: readonly string[],
  columns: readonly string[],
  guard: string,
): string {
  return `${insertSql(table, [...keys, ...columns])} ON CONFLICT (${keys.join(', ')})
    DO UPDATE SET ${columns.map((name) => `${name} = excluded.${name}`).join(', ')} WHERE ${guard}`;
}

/** Parses a stored JSON text; returns the fallback when it is missing, damaged or null. */
export function parseJsonOr<Value>(text: string | null | undefined, fallback: Value): Value {
  if (!text) return fallback;
  try {
    return (JSON.parse(text) as Value | null) ?? fallback;
  } catch {
    return fallback; // a damaged column must not hide the whole list; the audit finds it
  }
}

export function jsonOrNull(value: object | null | undefined): string | null {
  return value ? JSON.stringify(value) : null;
}

/** The basis of every read of contacts; callers add their conditions and order. */
export const contactSelectSql = `
  SELECT contact.*, overlay.viewer_access_json, overlay.private_notes_rev, overlay.overlay_rev,
    paths.workspace_granted, paths.workspace_rev, paths.viewer_granted, paths.viewer_rev
  FROM workspace_contacts contact
    LEFT JOIN workspace_contact_viewer_overlays overlay USING (viewer_id, organization_id, contact_id)
    LEFT JOIN workspace_contact_access_paths paths USING (viewer_id, organization_id, contact_id)`;

/** A row of `workspace_contacts`. */
export interface ContactCoreRow {
  viewer_id: string;
  organization_id: string;
  contact_id: string;
  telegram_user_id: string;
  name: string;
  normalized_name: string;
  folded_name: string;
  profile_json: string | null;
  username: string | null;
  telegram_account_state: string;
  lifecycle_rev: string;
  shared_rev: string;
  visibility_mode: ContactVisibility;
  access_count: number;
  access_rev: string;
  record_owner_id: string;
  policy_revision: string;
  capabilities_json: string | null;
  shared_notes_rev: string | null;
  created_at: string;
  updated_at: string;
  rev: string;
  cached_at_ms: number;
}

/** A row of `contactSelectSql`. */
export interface ContactRow extends ContactCoreRow {
  viewer_access_json: string | null;
  private_notes_rev: string | null;
  overlay_rev: string | null;
  workspace_granted: number | null;
  workspace_rev: string | null;
  viewer_granted: number | null;
  viewer_rev: string | null;
}

export function contactToRow(
  viewerId: string,
  core: ContactSharedCore,
  capabilities: ContactCapabilities,
  policyRevision: string,
): ContactCoreRow {
  const { firstName, lastName, knownByUserIds } = core;
  return {
    viewer_id: viewerId,
    organization_id: core.organizationId,
    contact_id: core.id,
    telegram_user_id: core.telegramUserId,
    name: core.name,
    normalized_name: normalizeName(core.name),
    folded_name: foldText(core.name),
    profile_json: JSON.stringify({ firstName, lastName, knownByUserIds }),
    username: core.username ?? null,
    telegram_account_state: core.telegramAccountState,
    lifecycle_rev: core.lifecycleRev,
    shared_rev: core.sharedRev,
    visibility_mode: core.visibilityMode,
    access_count: core.accessCount,
    access_rev: core.accessRev,
    record_owner_id: core.recordOwnerId,
    policy_revision: policyRevision,
    capabilities_json: JSON.stringify(capabilities),
    shared_notes_rev: core.sharedNotesRev,
    created_at: core.createdAt,
    updated_at: core.updatedAt,
    rev: core.rev,
    cached_at_ms: Date.now(),
  };
}

export function overlayToRow(viewerId: string, organizationId: string, overlay: ContactViewerOverlay) {
  return {
    viewer_id: viewerId,
    organization_id: organizationId,
    contact_id: overlay.contactId,
    viewer_access_json: jsonOrNull(overlay.viewerAccess),
    private_notes_rev: overlay.privateNotesRev,
    overlay_rev: overlay.overlayRev ?? overlay.viewerAccessRev ?? '',
    viewer_access_granted: Number(overlay.viewerAccessGranted !== false),
    viewer_access_rev: overlay.viewerAccessRev ?? overlay.overlayRev,
  };
}

/** The parts of a record from tables that `contactSelectSql` doesn't read. */
export interface ContactChildren {
  companies?: ContactAttributeOption[];
  positions?: ContactAttributeOption[];
  includedPeople?: ContactAccessEntry[];
  subgroupId?: string | null;
  subgroupRev?: string | null;
}

type StoredProfile = Pick<ContactRecord, 'firstName' | 'lastName' | 'knownByUserIds'>;

export function contactFromRow(row: ContactRow, children: ContactChildren = {}): ContactRecord {
  const { companies = [], positions = [], includedPeople, subgroupId = null, subgroupRev = null } = children;
  const viewerAccess = parseJsonOr<ContactAccessEntry | null>(row.viewer_access_json, null);
  return {
    id: row.contact_id,
    organizationId: row.organization_id,
    telegramUserId: row.telegram_user_id,
    name: row.name,
    username: row.username,
    telegramAccountState: row.telegram_account_state,
    lifecycleRev: row.lifecycle_rev,
    sharedRev: row.shared_rev,
    workspaceAccess: { granted: Boolean(row.workspace_granted), rev: row.workspace_rev ?? row.lifecycle_rev },
    viewerAccessPath: { granted: Boolean(row.viewer_granted), rev: row.viewer_rev ?? row.lifecycle_rev },
    overlayRev: row.overlay_rev,
    visibilityMode: row.visibility_mode,
    accessCount: row.access_count,
    accessRev: row.access_rev,
    recordOwnerId: row.record_owner_id,
    policyRevision: row.policy_revision,
    capabilityFreshness: 'missing',
    viewerAccess,
    companyOptionIds: companies.map(({ id }) => id),
    positionOptionIds: positions.map(({ id }) => id),
    companies,
    positions,
    sharedNotesRev: row.shared_notes_rev,
    privateNotesRev: row.private_notes_rev,
    subgroupId,
    subgroupRev,
    includedPeople: includedPeople?.length ? includedPeople : viewerAccess ? [viewerAccess] : [],
    viewerCapabilities: parseJsonOr(row.capabilities_json, defaultContactCapabilities),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    rev: row.rev,
    ...parseJsonOr<StoredProfile>(row.profile_json, {}),
  };
}

/** The record of a contact that the projection does not hold; its labels stay unresolved. */
export function contactFromBundle(bundle: ContactProjectionBundle): ContactRecord {
  const { sharedCore, viewerOverlay } = bundle;
  const viewerAccess = viewerOverlay.viewerAccess ?? null;
  return normalizeContactShape({
    ...sharedCore,
    companies: [],
    positions: [],
    subgroupId: sharedCore.subgroupAssignment?.subgroupId ?? null,
    viewerAccess,
    viewerAccessPath: bundle.viewerAccess,
    workspaceAccess: bundle.workspaceAccess,
    overlayRev: viewerOverlay.overlayRev,
    privateNotesRev: viewerOverlay.privateNotesRev,
    includedPeople: viewerAccess ? [viewerAccess] : [],
    viewerCapabilities: bundle.capabilities,
    policyRevision: bundle.policyRevision,
    capabilityFreshness: 'fresh',
  });
}

const listFields = [
  'companyOptionIds',
  'positionOptionIds',
  'companies',
  'positions',
  'includedPeople',
] as const;
const textFields = ['subgroupId', 'sharedNotesRev', 'privateNotesRev'] as const;

/** Makes missing lists empty and missing texts null; returns the same record if none is missing. */
function normalizeContactShape(record: ContactRecord): ContactRecord {
  const corrections: Partial<ContactRecord> = {};
  for (const field of listFields) if (!Array.isArray(record[field])) corrections[field] = [];
  for (const field of textFields) {
    if (record[field] !== null && typeof record[field] !== 'string') corrections[field] = null;
  }
  return Object.keys(corrections).length === 0 ? record : { ...record, ...corrections };
}
