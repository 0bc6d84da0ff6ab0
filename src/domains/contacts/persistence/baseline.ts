/** A baseline is staged page by page and replaces the visible contacts in one transaction at its end. */
import { type Db, prepared, transaction } from '../../../services/sqlite';
import { codedError } from '../../../shared/coded-error';
import type { ContactProjectionBundle } from '../../../shared/contact-records';
import { deleteCachesOfMissingContacts } from './caches';
import { afterBaseline, atBaselineStart, contactStates } from './projection-state';
import { ofWorkspace } from './rows';

export interface ContactBaseline {
  /** Drops what earlier baselines have staged and raises the projection's epoch. */
  beginBaseline(viewerId: string, organizationId: string): void;
  /** Fails when a bundle was computed under another policy than the snapshot. */
  stagePage(
    snapshotId: string,
    viewerId: string,
    organizationId: string,
    policyRevision: string,
    bundles: readonly ContactProjectionBundle[],
  ): void;
  finishBaseline(
    snapshotId: string,
    viewerId: string,
    organizationId: string,
    cursor: string | null,
    policyRevision: string,
  ): void;
}

const MIXED_SNAPSHOT = 'CONTACT_POLICY_REVISION_MIXED_SNAPSHOT';

const stage = 'workspace_contact_snapshot_stage';
const ofSnapshot =
  'viewer_id = @viewerId AND organization_id = @organizationId AND snapshot_id = @snapshotId';

/** A member of the staged bundle as an SQL value, and as JSON. */
const value = (path: string) => `payload_json ->> '$.${path}'`;
const json = (path: string) => `payload_json -> '$.${path}'`;
const core = (member: string) => value(`sharedCore.${member}`);
const isObject = (path: string) => `json_type(payload_json, '$.${path}') IS 'object'`;
const firstOf = (...values: string[]) => `COALESCE(${values.join(', ')})`;

const lifecycleRev = core('lifecycleRev');
const hasOwnEntry = isObject('viewerOverlay.viewerAccess');

/** Fills a table from the stage; `columns` gives the expression of each column beside the contact's key. */
function fillSql(table: string, columns: Record<string, string>, { join = '', where = 'TRUE' } = {}): string {
  return `INSERT INTO ${table} (viewer_id, organization_id, contact_id, ${Object.keys(columns).join(', ')})
    SELECT viewer_id, organization_id, contact_id, ${Object.values(columns).join(', ')}
    FROM ${stage} ${join} WHERE ${ofSnapshot} AND ${where}`;
}

/** In an order that the foreign keys allow. */
const fillStatements = [
  fillSql('workspace_contact_lifecycle', {
    status: "'active'",
    lifecycle_rev: lifecycleRev,
    updated_at_ms: '@now',
  }),
  fillSql('workspace_contact_access_paths', {
    workspace_granted: firstOf(value('workspaceAccess.granted'), `${core('visibilityMode')} IS 'workspace'`),
    workspace_rev: firstOf(value('workspaceAccess.rev'), lifecycleRev),
    viewer_granted: firstOf(value('viewerAccess.granted'), hasOwnEntry),
    viewer_rev: firstOf(value('viewerAccess.rev'), value('viewerOverlay.viewerAccessRev'), lifecycleRev),
  }),
  fillSql('workspace_contacts', {
    telegram_user_id: core('telegramUserId'),
    name: core('name'),
    normalized_name: `normalize_name(${core('name')})`,
    profile_json: `json_object('firstName', ${json('sharedCore.firstName')}, 'lastName', ${json('sharedCore.lastName')},
      'knownByUserIds', ${json('sharedCore.knownByUserIds')})`,
    username: core('username'),
    telegram_account_state: core('telegramAccountState'),
    lifecycle_rev: lifecycleRev,
    shared_rev: core('sharedRev'),
    visibility_mode: core('visibilityMode'),
    access_count: core('accessCount'),
    access_rev: core('accessRev'),
    record_owner_id: core('recordOwnerId'),
    policy_revision: value('policyRevision'),
    capabilities_json: value('capabilities'),
    shared_notes_rev: core('sharedNotesRev'),
    created_at: core('createdAt'),
    updated_at: core('updatedAt'),
    rev: core('rev'),
    cached_at_ms: '@now',
  }),
  fillSql('workspace_contact_viewer_overlays', {
    viewer_access_json: value('viewerOverlay.viewerAccess'),
    private_notes_rev: value('viewerOverlay.privateNotesRev'),
    overlay_rev: firstOf(value('viewerOverlay.overlayRev'), lifecycleRev),
    viewer_access_granted: firstOf(value('viewerOverlay.viewerAccessGranted'), hasOwnEntry),
    viewer_access_rev: firstOf(value('viewerOverlay.viewerAccessRev'), lifecycleRev),
  }),
  fillSql(
    'workspace_contact_subgroups',
    { subgroup_id: core('subgroupAssignment.subgroupId'), rev: core('subgroupAssignment.rev') },
    { where: isObject('sharedCore.subgroupAssignment') },
  ),
  ...['company', 'position'].map((type) =>
    fillSql(
      'workspace_contact_attribute_assignments',
      { type: `'${type}'`, option_id: 'label.value' },
      {
        join: `JOIN json_each(payload_json, '$.sharedCore.${type}OptionIds') label`,
        where: 'label.value NOTNULL',
      },
    ),
  ),
];

export function createContactBaseline(getDb: () => Db): ContactBaseline {
  return {
    beginBaseline(viewerId, organizationId) {
      const db = getDb();
      transaction(db, () => {
        contactStates.ensure(db, viewerId, organizationId);
        prepared(db, `DELETE FROM ${stage} WHERE ${ofWorkspace}`).run(viewerId, organizationId);
        contactStates.update(
          db,
          viewerId,
          organizationId,
          `${atBaselineStart}, projection_epoch = projection_epoch + 1`,
        );
      });
    },

    stagePage(snapshotId, viewerId, organizationId, policyRevision, bundles) {
      if (bundles.some((bundle) => bundle.policyRevision !== policyRevision))
        throw codedError(MIXED_SNAPSHOT);
      const db = getDb();
      const insert = prepared(
        db,
        `INSERT OR REPLACE INTO ${stage} (snapshot_id, viewer_id, organization_id, contact_id, payload_json)
         VALUES (?, ?, ?, ?, ?)`,
      );
      transaction(db, () => {
        for (const bundle of bundles) {
          insert.run(snapshotId, viewerId, organizationId, bundle.sharedCore.id, JSON.stringify(bundle));
        }
      });
    },

    finishBaseline(snapshotId, viewerId, organizationId, cursor, policyRevision) {
      const db = getDb();
      const values = { snapshotId, viewerId, organizationId, cursor, policyRevision, now: Date.now() };
      transaction(db, () => {
        const otherPolicy = prepared(
          db,
          `SELECT 1 FROM ${stage} WHERE ${ofSnapshot} AND ${value('policyRevision')} IS NOT @policyRevision`,
        );
        if (otherPolicy.get(values)) throw codedError(MIXED_SNAPSHOT);
        prepared(db, `DELETE FROM workspace_contact_lifecycle WHERE ${ofWorkspace}`).run(
          viewerId,
          organizationId,
        );
        for (const sql of fillStatements) prepared(db, sql).run(values);
        deleteCachesOfMissingContacts(db, viewerId, organizationId);
        prepared(db, `DELETE FROM ${stage} WHERE ${ofSnapshot}`).run(values);
        const assignments = `${afterBaseline}, policy_revision = @policyRevision, retry_at_ms = NULL`;
        contactStates.update(db, viewerId, organizationId, assignments, values);
      });
    },
  };
}
