/*
 * Stores activity feeds in two tables: one row for each entry, and one state row with the cursors,
 * the read position and the unread count. `apply` takes a fetched page in one transaction: it
 * deletes what is outdated or invalidated, upserts the entries, then replaces the state row.
 * `read` checks membership, age and contact rights anew each time, so a lost right hides entries
 * without deleting them. When stored text does not parse, `read` clears both cursors, and the next
 * sync page that `apply` accepts replaces the feed.
 */
import { type Db, prepared } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { ActivityMode } from '../../shared/graphql';
import { DAY_MS } from '../../shared/time-units';
import type { ActivityCacheView, WorkspaceActivityEntry } from '../../shared/workspace-records';
import { readOrgSyncState } from '../projection/sync-state';

/** Older entries are neither shown nor kept. */
export const activityRetentionMs = 90 * DAY_MS;

/** How SQLite's LIMIT spells it. */
const UNLIMITED = -1;

export interface WorkspaceActivityPage {
  /** The payload of an entry may come as JSON text. */
  entries: WorkspaceActivityEntry[];
  invalidations: ActivityInvalidation[];
  /**
   * Stored only in mode "sync"; a page of older entries leaves the stored cursor alone.
   */
  cursor: string | null;
  olderCursor: string | null;
  /** The feed starts over: what is stored is deleted first. */
  reset: boolean;
  readPosition: string;
  unreadCount: number;
}

/**
 * Names stored entries to delete before the page's own are written. `contactId` matters only for
 * "contact", `eventId` only for "event".
 */
export interface ActivityInvalidation {
  scope: 'contacts' | 'event' | 'contact';
  contactId: string | null;
  eventId: string | null;
}

/**
 * The names are those of the columns: a row is read as it is and written back by named parameters.
 */
interface ActivityState {
  viewer_id: string;
  org_id: string;
  /** Where the next sync continues. */
  cursor: string | null;
  /** Where the next older page starts. */
  older_cursor: string | null;
  read_position: string;
  unread_count: number;
}

/** Each viewer's activity feed of each workspace, as stored on this machine. */
export function createActivityCacheRepository(db: Db, clock: Pick<Clock, 'now'>) {
  // Its two placeholders come first in each statement here, so the viewer and the workspace are
  // bound before other values.
  const feed = 'viewer_id = ? AND org_id = ?';

  function state(viewerId: string, orgId: string): ActivityState | undefined {
    const row = prepared(db, `SELECT * FROM workspace_activity_cache_state WHERE ${feed}`).get(
      viewerId,
      orgId,
    );
    return row as ActivityState | undefined;
  }

  /** The newest entries, or all, of the feed as the viewer may see it now. */
  function read(viewerId: string, orgId: string, limit = UNLIMITED): ActivityCacheView {
    const stored = state(viewerId, orgId);
    // The rows stay stored, and the view still carries the sync cursor, but no read position.
    if (!isAcceptedMember(db, viewerId, orgId)) {
      return { entries: [], cursor: stored?.cursor ?? null, olderCursor: null, unreadCount: 0 };
    }
    try {
      // When false, contact entries are hidden. The stored unread count could include them, so the
      // visible unread entries are counted instead.
      const showsContacts = areContactsCurrent(db, viewerId, orgId);
      const readPosition = stored?.read_position ?? '0';
      const position = BigInt(readPosition);
      // The count calls this without a limit, so that unread entries beyond the requested number
      // are included.
      const list = (range: { afterPosition?: string; limit?: number }) =>
        selectVisible(viewerId, orgId, showsContacts, range).map((text) =>
          withUnreadMark(describeRemovedChat(db, JSON.parse(text)), position, viewerId),
        );
      return {
        entries: list({ limit }),
        readPosition,
        cursor: stored?.cursor ?? null,
        olderCursor: stored?.older_cursor ?? null,
        unreadCount: showsContacts
          ? (stored?.unread_count ?? 0)
          : list({ afterPosition: readPosition }).filter(({ unread }) => unread).length,
      };
    } catch (error) {
      // After any other error the cursors stay, and the caller gets the error.
      if (!isDamagedText(error)) throw error;
      // Something stored is damaged: the next sync starts from nothing and replaces it.
      prepared(
        db,
        `UPDATE workspace_activity_cache_state SET cursor = NULL, older_cursor = NULL WHERE ${feed}`,
      ).run(viewerId, orgId);
      return { entries: [], cursor: null, olderCursor: null, unreadCount: 0 };
    }
  }

  function selectVisible(
    viewerId: string,
    orgId: string,
    showsContacts: boolean,
    { afterPosition = '-1', limit = UNLIMITED }: { afterPosition?: string; limit?: number },
  ): string[] {
    // The casts compare positions as numbers; as text, "9" would exceed "10". The comparison is
    // strict, so the default of "-1" lets position 0 through. A contact entry needs a stored
    // contact that the viewer may see, except "contact_deleted", which is shown without one.
    return prepared(
      db,
      `SELECT entry_json FROM workspace_activity_cache AS entry
         WHERE ${feed} AND ts_ms >= ? AND CAST(position AS INTEGER) > CAST(? AS INTEGER) AND (audience = 'workspace' OR (audience = 'contact' AND ? = 1 AND (
           json_extract(entry_json, '$.payload.action') = 'contact_deleted' OR EXISTS (
             SELECT 1 FROM workspace_contacts AS contact
             WHERE contact.viewer_id = entry.viewer_id AND contact.organization_id = entry.org_id
               AND contact.contact_id = entry.contact_id
               AND json_extract(contact.capabilities_json, '$.canView') = 1))))
         ORDER BY ts_ms DESC, event_id DESC LIMIT ?`,
    )
      .pluck()
      .all(
        viewerId,
        orgId,
        clock.now() - activityRetentionMs,
        afterPosition,
        Number(showsContacts),
        limit,
      ) as string[];
  }

  /** Stores a page; returns whether anything that the feed shows has changed. */
  function apply(
    viewerId: string,
    orgId: string,
    page: WorkspaceActivityPage,
    mode: ActivityMode,
    expectedCursor?: string | null,
  ): boolean {
    return db.transaction(() => {
      const stored = state(viewerId, orgId);
      const storedCursor = stored?.cursor ?? null;
      // A sync page continues from the cursor it was requested with. If the stored one has moved
      // from "a" to "b" meanwhile, a page for "a" is dropped before anything is written. An
      // expected null is compared too; only undefined skips the check.
      if (mode === 'sync' && expectedCursor !== undefined && storedCursor !== expectedCursor) return false;
      const startsOver = page.reset || (mode === 'sync' && storedCursor === null);
      // Deletion comes first, so that an entry which is both invalidated and part of the page ends
      // up stored.
      const deleted = deleteOutdated(viewerId, orgId, startsOver, page.invalidations);
      const written = writeEntries(viewerId, orgId, page.entries);
      // Called ahead of the `||` below, which would skip the write whenever entries had changed.
      const hasNewState = writeState(stored, nextState(viewerId, orgId, stored, page, mode));
      return deleted + written > 0 || hasNewState;
    })();
  }

  /** Returns how many entries were deleted. */
  function deleteOutdated(
    viewerId: string,
    orgId: string,
    startsOver: boolean,
    invalidations: readonly ActivityInvalidation[] = [],
  ): number {
    const remove = (condition: string, ...values: unknown[]) =>
      prepared(db, `DELETE FROM workspace_activity_cache WHERE ${feed} AND ${condition}`).run(
        viewerId,
        orgId,
        ...values,
      ).changes;
    // An entry exactly at the age limit stays, which matches the `>=` in `selectVisible`.
    let deleted = remove('ts_ms < ?', clock.now() - activityRetentionMs);
    // The condition "1" is true for each row, so the whole feed goes.
    if (startsOver) deleted += remove('1');
    for (const { scope, contactId, eventId } of invalidations) {
      if (scope === 'contacts') deleted += remove("audience = 'contact'");
      else if (scope === 'event') deleted += remove('event_id = ?', eventId);
      else if (scope === 'contact') {
        // The entry that reports the contact's deletion survives here, whereas the scope
        // "contacts" removes it too.
        deleted += remove(
          "contact_id = ? AND json_extract(entry_json, '$.payload.action') <> 'contact_deleted'",
          contactId,
        );
      }
    }
    return deleted;
  }

  /** Returns how many entries are new or differ from what was stored. */
  function writeEntries(
    viewerId: string,
    orgId: string,
    entries: readonly WorkspaceActivityEntry[] = [],
  ): number {
    // An entry with a known id is rewritten only when its JSON text differs. Otherwise `changes`
    // is 0, and `apply` can report that nothing is new.
    const upsert = prepared(
      db,
      `INSERT INTO workspace_activity_cache
         (viewer_id, org_id, event_id, position, ts_ms, audience, contact_id, entry_json)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (viewer_id, org_id, event_id) DO UPDATE SET entry_json = excluded.entry_json
       WHERE entry_json <> excluded.entry_json`,
    );
    let written = 0;
    for (const entry of entries) {
      const { id, position, tsMs, audience, contactId, payload } = entry;
      // The queries look up `$.payload.action`, which finds nothing in a payload kept as text.
      // Text that does not parse throws, and the transaction undoes the whole page.
      const decoded = typeof payload === 'string' ? JSON.parse(payload) : payload;
      const text = JSON.stringify({ ...entry, payload: decoded });
      written += upsert.run(viewerId, orgId, id, position, tsMs, audience, contactId ?? null, text).changes;
    }
    return written;
  }

  /** Returns whether anything but the cursor of the next sync differs. */
  function writeState(stored: ActivityState | undefined, next: ActivityState): boolean {
    prepared(
      db,
      `INSERT OR REPLACE INTO workspace_activity_cache_state
         (viewer_id, org_id, cursor, older_cursor, read_position, unread_count)
       VALUES (@viewer_id, @org_id, @cursor, @older_cursor, @read_position, @unread_count)`,
    ).run(next);
    // `older_cursor` is text or null, so without a stored row the first comparison is already true
    // and `stored` is not read further.
    return (
      next.older_cursor !== stored?.older_cursor ||
      next.read_position !== stored.read_position ||
      next.unread_count !== stored.unread_count
    );
  }

  return { state, read, apply };
}

/**
 * The read position never moves back: with "120" stored, a page that says "95" leaves "120". The
 * unread count is the page's in either mode.
 */
function nextState(
  viewerId: string,
  orgId: string,
  stored: ActivityState | undefined,
  page: WorkspaceActivityPage,
  mode: ActivityMode,
): ActivityState {
  const storedCursor = stored?.cursor ?? null;
  // The older cursor marks the far end of the stored feed, which an ordinary sync does not move.
  // With "x" stored, a sync page's "y" is ignored, while an older page's "y" replaces it.
  const hasNewEnd = mode === 'older' || page.reset || storedCursor === null;
  return {
    viewer_id: viewerId,
    org_id: orgId,
    cursor: mode === 'sync' ? page.cursor : storedCursor,
    older_cursor: hasNewEnd ? page.olderCursor : (stored?.older_cursor ?? null),
    read_position: greaterInteger(soundPosition(stored?.read_position), page.readPosition ?? '0'),
    unread_count: page.unreadCount,
  };
}

/**
 * A place in a subgroup or an unanswered invitation is not enough.
 */
function isAcceptedMember(db: Db, viewerId: string, orgId: string): boolean {
  const membership = prepared(
    db,
    `SELECT 1 FROM memberships
       WHERE telegramUserId = ? AND organizationId = ? AND entityType = 'organization'
         AND entityId = organizationId AND status = 'active' AND invitationStatus = 'accepted'`,
  ).get(viewerId, orgId);
  return membership !== undefined;
}

/** Whether it is known which contacts the viewer may see. */
function areContactsCurrent(db: Db, viewerId: string, orgId: string): boolean {
  // A missing state, here or for the contacts below, counts as not current, so contact entries
  // stay hidden until both are known.
  const status = readOrgSyncState(db, orgId)?.status;
  if (status !== 'SYNCED' && status !== 'CATCHING_UP') return false;
  const contacts = prepared(
    db,
    'SELECT status FROM contact_projection_state WHERE viewer_id = ? AND organization_id = ?',
  )
    .pluck()
    .get(viewerId, orgId);
  return contacts === 'SYNCED';
}

/**
 * Names a removed chat, which the page no longer knows. A group that has become a supergroup was only replaced in the
 * workspace, and counts as updated.
 */
function describeRemovedChat(db: Db, entry: WorkspaceActivityEntry): WorkspaceActivityEntry {
  const { category, action, targetId } = entry.payload;
  if (category !== 'chat' || action !== 'removed') return entry;
  // The left join keeps chats that have no basic group; their `isUpgraded` is null, and the action
  // stays "removed".
  const chat = prepared<{ title: string; isUpgraded: number | null }>(
    db,
    `SELECT title, json_extract(basic.raw_json, '$.upgraded_to_supergroup_id') > 0 AS isUpgraded
     FROM group_chats JOIN td_chats ON chat_id = telegramChatId
     LEFT JOIN td_basic_groups AS basic USING (basic_group_id) WHERE id = ?`,
  ).get(targetId);
  if (!chat) return entry;
  const described = { targetName: chat.title, action: chat.isUpgraded ? 'updated' : action };
  // Changes only the returned copy; the stored entry keeps its action.
  return { ...entry, payload: { ...entry.payload, ...described } };
}

/** The viewer's own actions never count as unread. */
function withUnreadMark(
  entry: WorkspaceActivityEntry,
  readPosition: bigint,
  viewerId: string,
): WorkspaceActivityEntry {
  // With a read position of 120, entry 120 is read and 121 may be unread. The stored mark can only
  // be switched off here, not on.
  const isNews = entry.payload?.actorId !== viewerId && BigInt(entry.position) > readPosition;
  return { ...entry, unread: Boolean(entry.unread) && isNews };
}

/** JSON or a number that does not parse, be it here or inside SQLite. */
const isDamagedText = (error: unknown) =>
  error instanceof SyntaxError || (error as Error).message === 'malformed JSON';

/** A damaged position counts as none: it would fail every page from then on. */
const soundPosition = (text = '') => (/^\d+$/.test(text) ? text : '0');

/**
 * BigInt compares by value and keeps each digit of long positions; as text, "95" would beat "120".
 */
const greaterInteger = (a: string, b: string) => (BigInt(a) >= BigInt(b) ? a : b);
