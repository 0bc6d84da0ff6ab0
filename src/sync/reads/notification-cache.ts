/*
 * Keeps a local copy of change log entries, with one state row per workspace for the loaded range
 * and the reading position. Both ways of writing, a loaded page and a reported reading position,
 * first read the stored state and then write the whole row, carrying over what the other one
 * maintains. A page recounts the unread entries from the table, whereas a report brings its own
 * number. Cursors are compared as texts, so their text order has to follow the order of the log.
 */
import { type Db, transaction } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { OrgNotification, OrgNotificationCacheState } from '../../shared/workspace-records';

interface ChangeLogItem {
  cursor: string;
  tsMs: number;
  op: string;
  entityType: string;
  entityId: string;
  /** A record, or its JSON text. */
  payload: unknown;
}

/** One page of a workspace's change log, newest first. */
interface ChangeLogPage {
  orgId: string;
  items: ChangeLogItem[];
  nextCursor?: string | null;
}

interface NotificationReadState {
  orgId: string;
  latestCursor: string | null;
  readCursor: string | null;
  readAtMs: number | null;
  unreadCount: number;
}

/** What the program has seen of the workspaces' change logs, and up to where they were read. */
export function createOrgNotificationCache(db: Db, clock: Pick<Clock, 'now'>) {
  function getState(orgId: string): OrgNotificationCacheState | undefined {
    const row = db.prepare('SELECT * FROM org_notification_state WHERE orgId = ?').get(orgId);
    return row as OrgNotificationCacheState | undefined;
  }

  /** Newest first. */
  function listByOrg(orgId: string): OrgNotification[] {
    return db
      .prepare('SELECT * FROM org_notifications WHERE orgId = ? ORDER BY cursor DESC')
      .all(orgId) as OrgNotification[];
  }

  // Replaces the complete row, so callers must pass along the stored values they want to keep.
  function writeState(state: OrgNotificationCacheState): void {
    db.prepare(
      `INSERT OR REPLACE INTO org_notification_state
         (orgId, oldestLoadedCursor, newestLoadedCursor, nextCursor, readCursor, readAtMs, unreadCount, hasMore,
          updatedAtMs)
       VALUES (@orgId, @oldestLoadedCursor, @newestLoadedCursor, @nextCursor, @readCursor, @readAtMs,
         @unreadCount, @hasMore, @updatedAtMs)`,
    ).run(state);
  }

  function cachePage({ orgId, items, nextCursor }: ChangeLogPage): void {
    // Entries and state are written together, so a failure cannot leave a state that speaks of
    // entries which were not stored.
    transaction(db, () => {
      const now = clock.now();
      const upsert = db.prepare(
        `INSERT OR REPLACE INTO org_notifications
           (cursor, orgId, tsMs, op, entityType, entityId, payloadJson, fetchedAtMs)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      );
      for (const { cursor, tsMs, op, entityType, entityId, payload } of items) {
        // A text is taken to be JSON already and is not encoded again. A missing payload is stored
        // as "null", because JSON.stringify(undefined) gives no text.
        const payloadJson = typeof payload === 'string' ? payload : JSON.stringify(payload ?? null);
        upsert.run(cursor, orgId, tsMs, op, entityType, entityId, payloadJson, now);
      }
      const stored = getState(orgId);
      // Missing cursors drop out before sorting, so an empty page leaves the range as it was. With
      // '04' to '06' stored, a page from '03' to '01' keeps '06' as the newest and makes '01' the
      // oldest.
      const cursors = (known: string | null | undefined, found: string | undefined) =>
        [known, found].filter((cursor) => typeof cursor === 'string').sort();
      // The unread count must follow the inserts above, as it is read from the table and has to
      // include this page.
      writeState({
        orgId,
        newestLoadedCursor: cursors(stored?.newestLoadedCursor, items[0]?.cursor).at(-1) ?? null,
        oldestLoadedCursor: cursors(stored?.oldestLoadedCursor, items.at(-1)?.cursor)[0] ?? null,
        nextCursor: nextCursor ?? null,
        hasMore: Number(Boolean(nextCursor)),
        readCursor: stored?.readCursor ?? null,
        readAtMs: stored?.readAtMs ?? null,
        unreadCount: countUnread(orgId, stored?.readCursor ?? null),
        updatedAtMs: now,
      });
    });
  }

  // Without a reading position every entry is unread. With entries '01', '02' and '03' and the
  // position '02', the result is 1.
  function countUnread(orgId: string, readCursor: string | null): number {
    return db
      .prepare('SELECT count(*) FROM org_notifications WHERE orgId = ? AND (? IS NULL OR cursor > ?)')
      .pluck()
      .get(orgId, readCursor, readCursor) as number;
  }

  // The latest cursor only fills in for a newest loaded one that is missing; a stored value is
  // never moved by it.
  function cacheReadState({ orgId, latestCursor, ...read }: NotificationReadState): void {
    const stored = getState(orgId);
    writeState({
      orgId,
      oldestLoadedCursor: stored?.oldestLoadedCursor ?? null,
      newestLoadedCursor: stored?.newestLoadedCursor ?? latestCursor ?? null,
      nextCursor: stored?.nextCursor ?? null,
      hasMore: stored?.hasMore ?? 0,
      readCursor: read.readCursor ?? null,
      readAtMs: read.readAtMs ?? null,
      unreadCount: read.unreadCount,
      updatedAtMs: clock.now(),
    });
  }

  return { cachePage, cacheReadState, listByOrg, getState };
}
