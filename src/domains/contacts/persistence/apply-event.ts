/**
 * Applies one change of one contact. Events arrive twice and out of order, so every row is written only when the
 * incoming revision is not lower than the stored one.
 */
import { contactCacheTables } from '../../../core/account';
import { type Db, prepared } from '../../../services/sqlite';
import { codedError } from '../../../shared/coded-error';
import {
  type ContactAccessPath,
  type ContactProjectionBundle,
  type ContactProjectionEvent,
  type ContactSharedCore,
  type ContactViewerOverlay,
  defaultContactCapabilities,
} from '../../../shared/contact-records';
import { deleteRowsOfContact } from './caches';
import {
  type ContactCoreRow,
  type ContactKey,
  contactToRow,
  ofContact,
  overlayToRow,
  parseJsonOr,
  upsertSql,
} from './rows';

const MAX_LABELS_PER_TYPE = 10;

const keyColumns = ['viewer_id', 'organization_id', 'contact_id'];

/**
 * Both revisions must be at least the stored ones: a newer core under an older policy is refused,
 * and so is the reverse. Equal ones pass, so a repeated event just writes the same row again.
 */
const contactCoreUpsertSql = upsertSql(
  'workspace_contacts',
  keyColumns,
  [
    'telegram_user_id',
    'name',
    'normalized_name',
    'folded_name',
    'profile_json',
    'username',
    'telegram_account_state',
    'lifecycle_rev',
    'shared_rev',
    'visibility_mode',
    'access_count',
    'access_rev',
    'record_owner_id',
    'policy_revision',
    'capabilities_json',
    'shared_notes_rev',
    'created_at',
    'updated_at',
    'rev',
    'cached_at_ms',
  ] satisfies (keyof ContactCoreRow)[],
  'excluded.shared_rev >= shared_rev AND excluded.policy_revision >= policy_revision',
);

/**
 * The overlay has a revision of its own and can advance while the core stays the same.
 */
const overlayUpsertSql = upsertSql(
  'workspace_contact_viewer_overlays',
  keyColumns,
  ['viewer_access_json', 'private_notes_rev', 'overlay_rev', 'viewer_access_granted', 'viewer_access_rev'],
  'excluded.overlay_rev >= overlay_rev',
);

const childTables = ['workspace_contact_subgroups', 'workspace_contact_attribute_assignments'];
/** The tables with the contact's data; the others only keep revisions, to recognise late events. */
const contentTables = ['workspace_contacts', ...childTables, ...contactCacheTables];

const labelKinds = [
  { type: 'company', field: 'companyOptionIds', limitCode: 'CONTACT_COMPANY_ASSIGNMENT_LIMIT_EXCEEDED' },
  { type: 'position', field: 'positionOptionIds', limitCode: 'CONTACT_POSITION_ASSIGNMENT_LIMIT_EXCEEDED' },
] as const;

/** Must run inside a transaction. Returns false when the event was ignored. */
export function applyEvent(
  db: Db,
  viewerId: string,
  organizationId: string,
  event: ContactProjectionEvent,
  live = false,
): boolean {
  const key: ContactKey = [viewerId, organizationId, event.contactId];
  // Without a kind, 'REMOVE' means deletion and any other operation an update of the shared core.
  const kind = event.eventKind ?? (event.op === 'REMOVE' ? 'CONTACT_DELETE' : 'SHARED_CORE_UPSERT');
  if (kind === 'CONTACT_DELETE') return writeTombstone(db, key, event.rev);

  const { bundle, sharedCore, viewerOverlay, rev } = event;
  // Comes before every other write, so that a late event leaves nothing behind for a deleted
  // contact. The lifecycle revision is taken from the bundle, else from the core, else from the
  // event itself.
  if (!keepActive(db, key, bundle?.sharedCore.lifecycleRev ?? sharedCore?.lifecycleRev ?? rev)) return false;
  if (bundle) writeBundle(db, key, bundle);
  else if (sharedCore) writeBareCore(db, key, sharedCore, event);

  // A missing `granted` counts as withdrawn; the value is used only by the two kinds below.
  const grant = { granted: Boolean(event.granted), rev };
  if (kind === 'WORKSPACE_ACCESS_SET') writeAccessPath(db, key, 'workspace', grant);
  if (kind === 'VIEWER_ACCESS_SET') writeAccessPath(db, key, 'viewer', grant);
  // A clearing event never stores an overlay here, even if it carries one. For the remaining kinds
  // a carried overlay is written at this point only when the event is live or is an overlay
  // update.
  if (kind === 'VIEWER_OVERLAY_CLEAR') clearOverlay(db, key, rev);
  else if (viewerOverlay && (live || kind === 'VIEWER_OVERLAY_UPSERT')) writeOverlay(db, key, viewerOverlay);
  // Must stay last, because it judges by the access paths as the writes above left them.
  removeInvisibleCore(db, key);
  return true;
}

/** No event brings the contact back afterwards; only a baseline does. */
function writeTombstone(db: Db, key: ContactKey, rev: string): boolean {
  // A deletion with the stored revision or a lower one changes no row, so a repeated event returns
  // false and deletes nothing again. A row without a deletion revision accepts any deletion.
  const { changes } = prepared(
    db,
    `INSERT INTO workspace_contact_lifecycle
       (viewer_id, organization_id, contact_id, status, lifecycle_rev, deletion_rev, updated_at_ms)
     VALUES (?, ?, ?, 'deleted', @rev, @rev, @now)
     ON CONFLICT DO UPDATE SET status = 'deleted', lifecycle_rev = @rev, deletion_rev = @rev, updated_at_ms = @now
       WHERE deletion_rev IS NULL OR deletion_rev < @rev`,
  ).run(...key, { rev, now: Date.now() });
  if (changes === 0) return false;
  // Access paths and overlay can go as well, since the tombstone alone now turns late events away.
  const tables = [...contentTables, 'workspace_contact_access_paths', 'workspace_contact_viewer_overlays'];
  deleteRowsOfContact(db, tables, key);
  return true;
}

/** Returns false for a contact that has a tombstone. */
function keepActive(db: Db, key: ContactKey, rev: string): boolean {
  // A tombstone fails the condition, so no row changes and the result is false. For an active
  // contact the revision only rises: with '7' stored, '5' leaves '7' and still returns true, and
  // the checks of the single tables decide what that older event may write.
  const { changes } = prepared(
    db,
    `INSERT INTO workspace_contact_lifecycle (viewer_id, organization_id, contact_id, status, lifecycle_rev, updated_at_ms)
     VALUES (?, ?, ?, 'active', @rev, @now)
     ON CONFLICT DO UPDATE SET lifecycle_rev = MAX(IFNULL(lifecycle_rev, ''), @rev), updated_at_ms = @now
       WHERE status = 'active'`,
  ).run(...key, { rev, now: Date.now() });
  return changes > 0;
}

function writeBundle(db: Db, key: ContactKey, bundle: ContactProjectionBundle): void {
  const { sharedCore, capabilities, policyRevision } = bundle;
  // The paths are compared by their own revisions, so they can advance even when the core of the
  // bundle is refused below.
  writeAccessPath(db, key, 'workspace', bundle.workspaceAccess);
  writeAccessPath(db, key, 'viewer', bundle.viewerAccess);
  // Subgroup and labels are replaced without a revision check of their own. Going on after a
  // refused core would put older ones beside the newer core.
  if (!writeCore(db, contactToRow(key[0], sharedCore, capabilities, policyRevision))) return;
  writeOverlay(db, key, bundle.viewerOverlay);
  writeSharedChildren(db, key, sharedCore);
}

/** A core that was sent to the whole workspace doesn't include the viewer's rights: the stored ones stay. */
function writeBareCore(
  db: Db,
  key: ContactKey,
  core: ContactSharedCore,
  event: ContactProjectionEvent,
): void {
  // Writing the stored policy revision back satisfies the policy half of the upsert's condition,
  // so the shared revision alone decides. A new contact gets the default capabilities and an empty
  // policy revision, which any bundle can replace.
  const stored = prepared<Pick<ContactCoreRow, 'capabilities_json' | 'policy_revision'>>(
    db,
    `SELECT capabilities_json, policy_revision FROM workspace_contacts WHERE ${ofContact}`,
  ).get(...key);
  const capabilities = parseJsonOr(stored?.capabilities_json, defaultContactCapabilities);
  if (writeCore(db, contactToRow(key[0], core, capabilities, stored?.policy_revision ?? ''))) {
    writeSharedChildren(db, key, core);
  }
  const overlay = event.viewerOverlay;
  if (overlay) writeOverlay(db, key, overlay);
  // Known paths are left to the events that set them. Only for a contact without a path row is
  // access derived: visibility 'workspace' grants the workspace path, and an overlay with viewer
  // access grants the viewer path. Without this step nothing would tell whether the new contact
  // may be kept.
  if (isReachable(db, key) !== undefined) return;
  writeAccessPath(db, key, 'workspace', {
    granted: core.visibilityMode === 'workspace',
    rev: core.lifecycleRev,
  });
  writeAccessPath(db, key, 'viewer', {
    granted: Boolean(overlay?.viewerAccess),
    rev: overlay?.viewerAccessRev ?? event.rev,
  });
}

/** Returns false when the stored core is newer. */
function writeCore(db: Db, row: ContactCoreRow): boolean {
  // No changed row means that the condition of the upsert refused the core.
  return prepared(db, contactCoreUpsertSql).run(row).changes > 0;
}

/** In a new row the other path starts at the empty revision, which is lower than any other. */
function writeAccessPath(
  db: Db,
  key: ContactKey,
  path: 'workspace' | 'viewer',
  { granted, rev }: ContactAccessPath,
): void {
  // The path becomes part of the column names, which its type limits to two words. With revision
  // '8' stored as withdrawn, a late grant of '7' is ignored, while another event of '8' or higher
  // is written.
  prepared(
    db,
    `INSERT INTO workspace_contact_access_paths (viewer_id, organization_id, contact_id, ${path}_granted, ${path}_rev)
     VALUES (?, ?, ?, @granted, @rev)
     ON CONFLICT DO UPDATE SET ${path}_granted = @granted, ${path}_rev = @rev WHERE @rev >= ${path}_rev`,
  ).run(...key, { granted: Number(granted), rev });
}

/**
 * The contact id in the row is the overlay's own; only viewer and organization are taken from the
 * key.
 */
function writeOverlay(db: Db, [viewerId, organizationId]: ContactKey, overlay: ContactViewerOverlay): void {
  prepared(db, overlayUpsertSql).run(overlayToRow(viewerId, organizationId, overlay));
}

function clearOverlay(db: Db, key: ContactKey, rev: string): void {
  // The row is emptied, not deleted: its revision has to remain so that an older overlay arriving
  // later is refused. The viewer's access revision never goes down here.
  prepared(
    db,
    `INSERT INTO workspace_contact_viewer_overlays
       (viewer_id, organization_id, contact_id, overlay_rev, viewer_access_granted, viewer_access_rev)
     VALUES (?, ?, ?, @rev, 0, @rev)
     ON CONFLICT DO UPDATE SET viewer_access_json = NULL, private_notes_rev = NULL, overlay_rev = @rev,
       viewer_access_granted = 0, viewer_access_rev = MAX(IFNULL(viewer_access_rev, ''), @rev)
       WHERE @rev >= overlay_rev`,
  ).run(...key, { rev });
}

/** Whether both paths have a revision, as they do for every contact that is shown or was hidden since the baseline. */
export function knowsAccessOf(db: Db, key: ContactKey): boolean {
  // An empty revision marks a path that `writeAccessPath` created only as the other half of a row,
  // so it doesn't count as known.
  const known = `SELECT 1 FROM workspace_contact_access_paths WHERE ${ofContact} AND workspace_rev <> '' AND viewer_rev <> ''`;
  return prepared(db, known).get(...key) !== undefined;
}

/** Whether one of the two paths is granted; undefined while neither is known. */
function isReachable(db: Db, key: ContactKey): boolean | undefined {
  const row = prepared<{ granted: number }>(
    db,
    `SELECT workspace_granted OR viewer_granted AS granted FROM workspace_contact_access_paths WHERE ${ofContact}`,
  ).get(...key);
  // A missing row stays undefined, which callers must keep apart from false.
  return row && Boolean(row.granted);
}

function removeInvisibleCore(db: Db, key: ContactKey): void {
  // Compares with false on purpose: a contact with unknown access stays. If the workspace path is
  // withdrawn while the viewer path is granted, it stays too. Paths, overlay and lifecycle row are
  // kept, so that later events can still be compared with them.
  if (isReachable(db, key) === false) deleteRowsOfContact(db, contentTables, key);
}

function writeSharedChildren(db: Db, key: ContactKey, core: ContactSharedCore): void {
  // Deleting first makes the core's lists replace the stored ones, so a label or subgroup that is
  // no longer sent disappears.
  deleteRowsOfContact(db, childTables, key);
  if (core.subgroupAssignment) {
    prepared(
      db,
      `INSERT INTO workspace_contact_subgroups (viewer_id, organization_id, contact_id, subgroup_id, rev)
       VALUES (?, ?, ?, @subgroupId, @rev)`,
    ).run(...key, core.subgroupAssignment);
  }
  // SQLite computes all assignments from the old row, so `initialized` is judged by the previous
  // access revision. If 'a' is stored and the core brings 'a', the list stays valid; with 'b' it
  // becomes 0, and `readAccess` gives null until a new list is committed.
  prepared(
    db,
    `UPDATE workspace_contact_access_state
     SET initialized = initialized AND access_rev IS @accessRev, access_rev = @accessRev, expected_count = @accessCount
     WHERE ${ofContact}`,
  ).run(...key, core);
  const assign = prepared(
    db,
    `INSERT INTO workspace_contact_attribute_assignments (viewer_id, organization_id, contact_id, type, option_id)
     VALUES (?, ?, ?, ?, ?)`,
  );
  for (const { type, field, limitCode } of labelKinds) {
    // Repeated ids count once: 11 ids with one pair of equals are 10 labels and pass. With 11
    // different ones the error leaves it to the caller's transaction to undo the deletions above.
    const optionIds = new Set(core[field]);
    if (optionIds.size > MAX_LABELS_PER_TYPE) throw codedError(limitCode);
    for (const optionId of optionIds) assign.run(...key, type, optionId);
  }
}
