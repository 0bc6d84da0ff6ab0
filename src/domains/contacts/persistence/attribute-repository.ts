/*
 * Keeps a local SQLite copy of the labels per viewer and organization, and answers paged searches
 * and single lookups from it. A full load goes through a stage table: beginBaseline empties it,
 * stagePage fills it, and finishBaseline swaps the staged rows in for the visible ones. Catch-up
 * pages and live writes go straight to the visible table, through one upsert that compares
 * revisions, so a late write can't undo a newer one. Baseline and catch-up steps also update the
 * projection state, in the same transaction as their rows; live writes leave that state alone and
 * only raise a counter in memory.
 */
import { type Db, prepared, readPage, transaction } from '../../../services/sqlite';
import type { ContactAttributeOption, ContactAttributeType } from '../../../shared/contact-records';
import type { AttributeOptionCursor, AttributeOptionPage } from '../../../shared/contact-requests';
import { foldText, normalizeName } from '../../../shared/fold';
import { pageSizeOf } from './list-reads';
import {
  afterBaseline,
  afterCatchUpPage,
  atBaselineStart,
  attributeStates,
  type ProjectionStates,
  summarizeState,
} from './projection-state';
import { insertSql, ofWorkspace, upsertSql } from './rows';

const DEFAULT_PAGE_SIZE = 50;

export interface AttributeOptionEvent {
  op: 'UPSERT' | 'REMOVE';
  option: ContactAttributeOption;
}

export interface AttributePageRequest {
  viewerId: string;
  organizationId: string;
  type: ContactAttributeType;
  search?: string | null;
  limit?: number | null;
  cursor?: AttributeOptionCursor | null;
  /**
   * Labels wanted even if archived. They join the page when they match the search, and on each
   * page they are also returned apart from it, as selectedOptions or deletedOptionIds.
   */
  includeArchivedOptionIds?: readonly string[] | null;
}

export type AttributeOptionRow = ReturnType<typeof attributeOptionToRow>;

type Options = readonly ContactAttributeOption[];
type OfType = [viewerId: string, organizationId: string, type: ContactAttributeType];

/** The local copy of the company and position labels. A deleted label stays as a marked row. */
export interface ContactAttributeRepository extends ProjectionStates {
  beginBaseline(viewerId: string, organizationId: string): void;
  stagePage(snapshotId: string, viewerId: string, organizationId: string, options: Options): void;
  finishBaseline(snapshotId: string, viewerId: string, organizationId: string, cursor: string | null): void;
  /** Applies a catch-up page and moves the cursor. */
  applyChanges(
    viewerId: string,
    organizationId: string,
    events: readonly AttributeOptionEvent[],
    cursor: string | null,
  ): void;
  /** Write labels ahead of the cursor; a stored label of a higher revision stays. */
  applyMutation(viewerId: string, organizationId: string, option: ContactAttributeOption): void;
  applyLiveBatch(viewerId: string, organizationId: string, options: Options): void;
  /** Increases with each of those writes, so that an audit can tell that the rows changed while it ran. */
  liveWriteCount(): number;
  listPage(request: AttributePageRequest): AttributeOptionPage;
  /** Finds archived labels too, but no deleted ones. */
  findByName(...args: [...OfType, name: string]): ContactAttributeOption | null;
  /** Finds deleted labels too. */
  get(...args: [...OfType, optionId: string]): ContactAttributeOption | null;
  /** Every row, in the order in which the audit hashes them. */
  integrityRows(viewerId: string, organizationId: string): AttributeOptionRow[];
}

const options = 'contact_attribute_options';
const stage = 'contact_attribute_snapshot_stage';
const keyColumns = ['viewer_id', 'organization_id', 'type', 'option_id'];
const valueColumns = ['name', 'normalized_name', 'status', 'rev', 'created_at', 'updated_at', 'deleted'];
const columns = [...keyColumns, ...valueColumns];
/**
 * An equal revision passes the condition, so applying the same event twice does no harm, while a
 * lower one leaves the stored row as it is.
 */
const attributeOptionUpsertSql = upsertSql(options, keyColumns, valueColumns, 'excluded.rev >= rev');
/**
 * REPLACE lets a page be staged again: rows that collide on a unique key are overwritten instead
 * of failing the transaction.
 */
const stageSql = insertSql(stage, ['snapshot_id', ...columns]).replace('INSERT', 'INSERT OR REPLACE');
/**
 * Ends in a condition, so callers append `AND ...`. Its placeholders take viewer, organization and
 * type, in that order, ahead of those a caller adds.
 */
const selectOfType = `SELECT * FROM ${options} WHERE ${ofWorkspace} AND type = ?`;
/**
 * The ids travel as one JSON array in a single parameter, so the SQL text is the same for any
 * number of them; `[]` matches nothing.
 */
const isIncluded = 'option_id IN (SELECT value FROM json_each(@included))';

/** True for the database's message when two living labels of a kind have one name: the local ones are out of date. */
export function isAttributeOptionUniqueViolation(text: string | null | undefined): boolean {
  // The trailing dot ties the match to columns of this very table, and an absent message counts as
  // no violation.
  return /UNIQUE constraint failed: contact_attribute_options\./i.test(text ?? '');
}

/** The label as it is stored after the event. */
export function optionAfter({ op, option }: AttributeOptionEvent): ContactAttributeOption {
  // A removal keeps the label's data and its revision in the table. Without that row, a late
  // UPSERT of a lower revision would have nothing to be compared with and would bring the label
  // back.
  return op === 'REMOVE' ? { ...option, deleted: true } : option;
}

/** The backend's own form wins, since the audit hashes it. */
function normalizedOptionName(option: ContactAttributeOption): string {
  return option.normalizedName ?? normalizeName(option.name);
}

/**
 * One shape serves both the visible table and the stage, which only adds its snapshot_id. Absent
 * times become null, and `deleted` becomes 1 only for an explicit true, otherwise 0.
 */
function attributeOptionToRow(viewerId: string, organizationId: string, option: ContactAttributeOption) {
  return {
    viewer_id: viewerId,
    organization_id: organizationId,
    type: option.type,
    option_id: option.id,
    name: option.name,
    normalized_name: normalizedOptionName(option),
    status: option.status,
    rev: option.rev,
    created_at: option.createdAt ?? null,
    updated_at: option.updatedAt ?? null,
    deleted: Number(option.deleted === true),
  };
}

/**
 * Reverses attributeOptionToRow, but a null time leaves its property out instead of setting it to
 * null, and the viewer's id is dropped.
 */
function attributeOptionFromRow(row: AttributeOptionRow): ContactAttributeOption {
  return {
    deleted: Boolean(row.deleted),
    id: row.option_id,
    organizationId: row.organization_id,
    type: row.type,
    name: row.name,
    normalizedName: row.normalized_name,
    status: row.status,
    rev: row.rev,
    ...(row.created_at !== null && { createdAt: row.created_at }),
    ...(row.updated_at !== null && { updatedAt: row.updated_at }),
  };
}

/**
 * Opens no transaction itself. Both callers run it inside `commit`, so a failure part-way undoes
 * the whole batch.
 */
function writeOptions(db: Db, viewerId: string, organizationId: string, written: Options): void {
  const upsert = prepared(db, attributeOptionUpsertSql);
  for (const option of written) upsert.run(attributeOptionToRow(viewerId, organizationId, option));
}

function listPage(db: Db, request: AttributePageRequest): AttributeOptionPage {
  const { viewerId, organizationId, type, cursor } = request;
  const values = {
    included: JSON.stringify(request.includeArchivedOptionIds ?? []),
    pattern: `${foldText((request.search ?? '').trim())}%`,
    afterName: cursor?.normalizedName,
    afterId: cursor?.optionId,
  };
  const select = (conditions: string, more = {}) =>
    prepared<AttributeOptionRow>(db, `${selectOfType} AND ${conditions}`).all(
      viewerId,
      organizationId,
      type,
      {
        ...values,
        ...more,
      },
    );
  // Compares the pair as a whole, in the same order as ORDER BY, so labels of equal name are
  // neither skipped nor repeated at a page border. After the cursor ('acme', 'b') come ('acme',
  // 'c') and ('beta', 'a'), but not ('acme', 'a').
  const after = cursor ? 'AND (normalized_name, option_id) > (@afterName, @afterId)' : '';
  const { rows, hasMore } = readPage(pageSizeOf(request.limit, DEFAULT_PAGE_SIZE), (rowCount) =>
    select(
      `deleted = 0 AND (status = 'active' OR ${isIncluded}) AND fold(normalized_name) LIKE @pattern ${after}
       ORDER BY normalized_name, option_id LIMIT @rowCount`,
      { rowCount },
    ),
  );
  // The cursor names the last row returned, and only while more rows follow; a null cursor tells
  // the caller that the list has ended.
  const last = hasMore ? rows.at(-1) : undefined;
  // Leaves search, cursor and page size aside, so a chosen label is found even when it isn't on
  // this page. An id that has no row of this type ends up in neither list.
  const included = select(isIncluded).map(attributeOptionFromRow);
  return {
    items: rows.map(attributeOptionFromRow),
    selectedOptions: included.filter(({ deleted }) => !deleted),
    deletedOptionIds: included.filter(({ deleted }) => deleted).map(({ id }) => id),
    nextCursor: last ? { normalizedName: last.normalized_name, optionId: last.option_id } : null,
    ...summarizeState(attributeStates.read(db, viewerId, organizationId)),
  };
}

export function createContactAttributeRepository(getDb: () => Db): ContactAttributeRepository {
  // Lives in memory and starts at 0 with each repository, so only a difference between two
  // readings means something.
  let liveWrites = 0;

  function commit(work: (db: Db) => void): void {
    const db = getDb();
    transaction(db, () => work(db));
  }

  function applyLiveBatch(viewerId: string, organizationId: string, written: Options): void {
    // Counted before the transaction starts, so a failed write raises it too: an audit may see a
    // change that didn't happen, but doesn't miss one that did.
    liveWrites += 1;
    commit((db) => writeOptions(db, viewerId, organizationId, written));
  }

  function findOne(condition: string, ...values: string[]): ContactAttributeOption | null {
    const row = prepared<AttributeOptionRow>(getDb(), `${selectOfType} AND ${condition}`).get(...values);
    return row ? attributeOptionFromRow(row) : null;
  }

  return {
    ...attributeStates.over(getDb),

    beginBaseline: (viewerId, organizationId) =>
      commit((db) => {
        attributeStates.ensure(db, viewerId, organizationId);
        // Clears the staged rows of every snapshot of this workspace. The visible labels stay
        // readable until finishBaseline replaces them.
        prepared(db, `DELETE FROM ${stage} WHERE ${ofWorkspace}`).run(viewerId, organizationId);
        attributeStates.update(db, viewerId, organizationId, atBaselineStart);
      }),

    stagePage: (snapshotId, viewerId, organizationId, staged) =>
      commit((db) => {
        const insert = prepared(db, stageSql);
        for (const option of staged) {
          insert.run({ snapshot_id: snapshotId, ...attributeOptionToRow(viewerId, organizationId, option) });
        }
      }),

    finishBaseline: (snapshotId, viewerId, organizationId, cursor) =>
      commit((db) => {
        const staged = `FROM ${stage} WHERE ${ofWorkspace} AND snapshot_id = ?`;
        // Naming the columns on both sides keeps the copy independent of the tables' column order
        // and leaves snapshot_id behind.
        const copy = `INSERT INTO ${options} (${columns.join(', ')}) SELECT ${columns.join(', ')} ${staged}`;
        // Replaces the workspace's labels wholesale, without comparing revisions, so a label
        // absent from the snapshot disappears and an empty snapshot leaves none. The delete has to
        // come first, as the plain INSERT would otherwise meet old rows under the same keys. The
        // shared transaction means a failure restores the old labels.
        prepared(db, `DELETE FROM ${options} WHERE ${ofWorkspace}`).run(viewerId, organizationId);
        prepared(db, copy).run(viewerId, organizationId, snapshotId);
        prepared(db, `DELETE ${staged}`).run(viewerId, organizationId, snapshotId);
        attributeStates.update(db, viewerId, organizationId, afterBaseline, { cursor });
      }),

    applyChanges: (viewerId, organizationId, events, cursor) =>
      commit((db) => {
        writeOptions(db, viewerId, organizationId, events.map(optionAfter));
        attributeStates.ensure(db, viewerId, organizationId);
        // The cursor commits together with the rows. If either fails, both stay as they were and
        // the same page can be applied again.
        attributeStates.update(db, viewerId, organizationId, afterCatchUpPage, { cursor });
      }),

    applyLiveBatch,
    applyMutation: (viewerId, organizationId, option) => applyLiveBatch(viewerId, organizationId, [option]),
    liveWriteCount: () => liveWrites,

    listPage: (request) => listPage(getDb(), request),
    findByName: (viewerId, organizationId, type, name) =>
      findOne('deleted = 0 AND normalized_name = ?', viewerId, organizationId, type, normalizeName(name)),
    get: (...key) => findOne('option_id = ?', ...key),
    integrityRows: (viewerId, organizationId) =>
      prepared<AttributeOptionRow>(
        getDb(),
        `SELECT * FROM ${options} WHERE ${ofWorkspace} ORDER BY type, option_id`,
      ).all(viewerId, organizationId),
  };
}
