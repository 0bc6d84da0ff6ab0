/** A baseline is staged page by page, and merged into the visible contacts at its end. */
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
  /**
   * Make the contacts match what was staged: the first removes those that are gone, the
   * second writes the staged ones. Each call does one small slice, to keep the program
   * responsive; returns false when nothing is left to do.
   */
  dropUnstaged(snapshotId: string, viewerId: string, organizationId: string): boolean;
  /**
   * Removes the contacts it has written from the stage, so dropUnstaged has to be finished before
   * the first call: afterwards it would take the merged contacts for missing ones and delete them.
   */
  mergeStaged(snapshotId: string, viewerId: string, organizationId: string): boolean;
  /**
   * Moves no staged contact itself, so both slice loops have to be done before it marks the
   * baseline as complete.
   */
  finishBaseline(
    viewerId: string,
    organizationId: string,
    cursor: string | null,
    policyRevision: string,
  ): void;
}

/** The contacts written in one transaction, which takes a few milliseconds. */
const SLICE_SIZE = 100;
const MIXED_SNAPSHOT = 'CONTACT_POLICY_REVISION_MIXED_SNAPSHOT';

const stage = 'workspace_contact_snapshot_stage';
/**
 * Uses named parameters because the merge statements repeat these conditions several times in one
 * text, yet all run with the same object of values.
 */
const ofSnapshot =
  'viewer_id = @viewerId AND organization_id = @organizationId AND snapshot_id = @snapshotId';

/** A member of the staged bundle as an SQL value, and as JSON. */
const value = (path: string) => `payload_json ->> '$.${path}'`;
/**
 * `->` keeps the JSON form, which json_object embeds as it is. For a first name Ann it yields
 * "Ann" with its quotes, where `->>` yields the bare text; a list stays a list instead of becoming
 * a quoted string.
 */
const json = (path: string) => `payload_json -> '$.${path}'`;
const core = (member: string) => value(`sharedCore.${member}`);
/**
 * `IS` gives 0 or 1 even when the path is absent, where `=` would give NULL. The result can
 * therefore be stored as a flag as well as used in a condition.
 */
const isObject = (path: string) => `json_type(payload_json, '$.${path}') IS 'object'`;
/**
 * Takes the first value that isn't NULL. A JSON false is read as 0, so an explicit refusal counts
 * and doesn't fall through to the next source; an absent member or a JSON null does.
 */
const firstOf = (...values: string[]) => `COALESCE(${values.join(', ')})`;

const lifecycleRev = core('lifecycleRev');
const hasOwnEntry = isObject('viewerOverlay.viewerAccess');

const keyColumns = ['viewer_id', 'organization_id', 'contact_id'];
/** The staged contacts of one slice: those up to its last. */
const ofSlice = `${ofSnapshot} AND contact_id <= @last`;
/**
 * Confines a DELETE to the contacts of the current slice. `where` is tested against the staged
 * row, not against the row to be deleted.
 */
const inSlice = (where = 'TRUE') => `viewer_id = @viewerId AND organization_id = @organizationId
  AND contact_id IN (SELECT contact_id FROM ${stage} WHERE ${ofSlice} AND ${where})`;

/**
 * Updates the rows of a slice to what was staged, writing only those that differ.
 * `columns` gives the expression of each column except the contact's key; `stamps` those
 * of the write times, which are ignored in the comparison.
 */
function mergeSql(
  table: string,
  columns: Record<string, string>,
  { stamps = {}, where = 'TRUE' }: { stamps?: Record<string, string>; where?: string } = {},
): string {
  // Column names and expressions are taken from this one object, so the INSERT list and the SELECT
  // list stay in the same order.
  const written = { ...columns, ...stamps };
  const names = Object.keys(written);
  // Leaves the stamps out: the current time differs on each run, and comparing it would rewrite
  // rows that are otherwise unchanged.
  const compared = Object.keys(columns);
  // `IS NOT` treats two NULLs as equal and NULL against a value as a change; with `<>` the result
  // would be NULL and such a change would be lost. The SELECT needs its WHERE for the parser too,
  // since SQLite could otherwise read ON CONFLICT as the start of a join condition.
  return `INSERT INTO ${table} (${[...keyColumns, ...names].join(', ')})
    SELECT ${[...keyColumns, ...Object.values(written)].join(', ')} FROM ${stage} WHERE ${ofSlice} AND ${where}
    ON CONFLICT (${keyColumns.join(', ')}) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`).join(', ')}
    WHERE (${compared.map((name) => `${table}.${name}`).join(', ')})
      IS NOT (${compared.map((name) => `excluded.${name}`).join(', ')})`;
}

const hasSubgroup = isObject('sharedCore.subgroupAssignment');
const assignments = 'workspace_contact_attribute_assignments';
/**
 * Yields one row per contact and label. The type doubles as the prefix of the JSON member, so
 * 'company' reads companyOptionIds. NULL labels have to be filtered out, because a single NULL in
 * the list would keep NOT IN from being true for outdated assignments, and they would stay.
 */
const stagedAssignments = ['company', 'position']
  .map(
    (type) => `SELECT viewer_id, organization_id, contact_id, '${type}', label.value
      FROM ${stage} JOIN json_each(payload_json, '$.sharedCore.${type}OptionIds') label
      WHERE ${ofSlice} AND label.value NOTNULL`,
  )
  .join(' UNION ALL ');

/** In an order that the foreign keys allow. */
const mergeStatements = [
  mergeSql(
    'workspace_contact_lifecycle',
    { status: "'active'", lifecycle_rev: lifecycleRev, deletion_rev: 'NULL' },
    { stamps: { updated_at_ms: '@now' } },
  ),
  mergeSql('workspace_contact_access_paths', {
    workspace_granted: firstOf(value('workspaceAccess.granted'), `${core('visibilityMode')} IS 'workspace'`),
    workspace_rev: firstOf(value('workspaceAccess.rev'), lifecycleRev),
    viewer_granted: firstOf(value('viewerAccess.granted'), hasOwnEntry),
    viewer_rev: firstOf(value('viewerAccess.rev'), value('viewerOverlay.viewerAccessRev'), lifecycleRev),
  }),
  mergeSql(
    'workspace_contacts',
    {
      telegram_user_id: core('telegramUserId'),
      name: core('name'),
      normalized_name: `normalize_name(${core('name')})`,
      folded_name: `fold(${core('name')})`,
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
    },
    { stamps: { cached_at_ms: '@now' } },
  ),
  mergeSql('workspace_contact_viewer_overlays', {
    viewer_access_json: value('viewerOverlay.viewerAccess'),
    private_notes_rev: value('viewerOverlay.privateNotesRev'),
    overlay_rev: firstOf(value('viewerOverlay.overlayRev'), lifecycleRev),
    viewer_access_granted: firstOf(value('viewerOverlay.viewerAccessGranted'), hasOwnEntry),
    viewer_access_rev: firstOf(value('viewerOverlay.viewerAccessRev'), lifecycleRev),
  }),
  `DELETE FROM workspace_contact_subgroups WHERE ${inSlice(`${hasSubgroup} IS NOT TRUE`)}`,
  mergeSql(
    'workspace_contact_subgroups',
    { subgroup_id: core('subgroupAssignment.subgroupId'), rev: core('subgroupAssignment.rev') },
    { where: hasSubgroup },
  ),
  `DELETE FROM ${assignments} WHERE ${inSlice()}
     AND (viewer_id, organization_id, contact_id, type, option_id) NOT IN (${stagedAssignments})`,
  `INSERT INTO ${assignments} (viewer_id, organization_id, contact_id, type, option_id) ${stagedAssignments}`,
  `DELETE FROM ${stage} WHERE ${ofSlice}`,
];

export function createContactBaseline(getDb: () => Db): ContactBaseline {
  return {
    beginBaseline(viewerId, organizationId) {
      const db = getDb();
      transaction(db, () => {
        contactStates.ensure(db, viewerId, organizationId);
        // Clears what any snapshot has staged for this workspace, while the stored contacts remain
        // readable until the slices change them.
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
      // Checked before anything is written, so a mixed page leaves the stage as it was. An empty
      // page passes and stages nothing.
      if (bundles.some((bundle) => bundle.policyRevision !== policyRevision))
        throw codedError(MIXED_SNAPSHOT);
      const db = getDb();
      // The bundle is stored whole as JSON, and the merge statements take it apart in SQL. REPLACE
      // allows the same page to be staged again.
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

    dropUnstaged(snapshotId, viewerId, organizationId) {
      // The limit sits in a subquery because SQLite accepts LIMIT on a DELETE only when built for
      // it. With 250 contacts gone, calls delete 100, 100 and 50, and the fourth changes nothing
      // and returns false. If nothing is staged under this snapshot, all contacts of the workspace
      // count as gone.
      const { changes } = prepared(
        getDb(),
        `DELETE FROM workspace_contact_lifecycle
         WHERE viewer_id = @viewerId AND organization_id = @organizationId AND contact_id IN (
           SELECT contact_id FROM workspace_contact_lifecycle
           WHERE viewer_id = @viewerId AND organization_id = @organizationId
             AND contact_id NOT IN (SELECT contact_id FROM ${stage} WHERE ${ofSnapshot})
           LIMIT @size)`,
      ).run({ snapshotId, viewerId, organizationId, size: SLICE_SIZE });
      return changes > 0;
    },

    mergeStaged(snapshotId, viewerId, organizationId) {
      const db = getDb();
      // `now` is read once, so all rows written in a slice carry the same time.
      const slice = { snapshotId, viewerId, organizationId, size: SLICE_SIZE, now: Date.now() };
      return transaction(db, () => {
        // Finds the upper border of the slice: the greatest of the first 100 staged ids. An
        // aggregate returns a row even for no input, so the `!` holds and `last` is null once the
        // stage is empty.
        const { last } = prepared<{ last: string | null }>(
          db,
          `SELECT MAX(contact_id) AS last FROM
             (SELECT contact_id FROM ${stage} WHERE ${ofSnapshot} ORDER BY contact_id LIMIT @size)`,
        ).get(slice)!;
        if (last === null) return false;
        // The statements run in list order, each over the same slice. The last one deletes the
        // slice from the stage, so it has to stay last, and the next call then starts at the
        // following contacts.
        for (const sql of mergeStatements) prepared(db, sql).run({ ...slice, last });
        return true;
      });
    },
    finishBaseline(viewerId, organizationId, cursor, policyRevision) {
      const db = getDb();
      const values = { cursor, policyRevision };
      transaction(db, () => {
        // Shares a transaction with the state change, so the baseline isn't recorded as finished
        // while caches of removed contacts remain.
        deleteCachesOfMissingContacts(db, viewerId, organizationId);
        // The policy stored here is the one that later catch-up pages are compared with and that
        // decides whether a contact's rights count as fresh.
        const outcome = `${afterBaseline}, policy_revision = @policyRevision, retry_at_ms = NULL`;
        contactStates.update(db, viewerId, organizationId, outcome, values);
      });
    },
  };
}
