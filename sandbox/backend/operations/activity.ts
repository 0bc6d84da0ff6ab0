/*
 * Serves the activity feed in pages and remembers how far each member has read. Each resolver
 * finds the viewer's seat, cuts a slice out of the workspace's feed and leaves it to page to hide
 * entries meant for others, mark the unread ones and add the cursors. Positions count from 1, so a
 * cursor names the last entry already passed and is also the index at which the next slice starts.
 * The read positions live in memory, shared by the three resolvers.
 */
import { seatOf } from '../access';
import { refusals } from '../errors';
import type { ActivityEntry, Workspace } from '../workspace';
import type { OperationFamily, Services } from './family';

/** How many past entries are unread for everybody when the backend starts. */
const UNREAD_AT_START = 4;
const MAX_PAGE_SIZE = 500;
/** Feed cursors are positions, padded with zeros so that they also sort as text. */
const CURSOR_LENGTH = 20;

/** The activity feed of a workspace: who did what, and how far each member has read. */
export function activityOperations({ world }: Services): OperationFamily {
  // Keyed by workspace and user. Only those who have marked something as read have an entry; the
  // others fall back to positionsAtStart.
  const readPositions = new Map<string, number>();
  // Computed once, when the operations are created: a feed of 10 entries starts at 6, leaving
  // positions 7 to 10 unread. A workspace added later isn't in the map and starts at 0.
  const positionsAtStart = new Map(
    world.activeWorkspaces().map(({ id, feed }) => [id, Math.max(0, feed.length - UNREAD_AT_START)]),
  );

  function readPositionOf(workspace: Workspace, viewerId: string): number {
    return readPositions.get(`${workspace.id}/${viewerId}`) ?? positionsAtStart.get(workspace.id) ?? 0;
  }

  // The members of more are spread last, so they replace the cursor and hasMore set here.
  function page(workspace: Workspace, viewerId: string, entries: ActivityEntry[], more: object): object {
    const readPosition = readPositionOf(workspace, viewerId);
    const mayRead = (entry: ActivityEntry) => entry.isFor?.(viewerId) ?? true;
    // People's own actions don't count as unread for them, nor do entries they may not see.
    const isUnread = (entry: ActivityEntry) =>
      entry.position > readPosition && entry.event.actorId !== viewerId && mayRead(entry);
    // Taken before the hidden entries are filtered out, so a page with nothing visible still leads
    // to older ones. With no entries the minimum is Infinity, which exceeds the feed's length and
    // makes olderCursor null.
    const oldest = Math.min(...entries.map((entry) => entry.position));
    return {
      entries: entries.filter(mayRead).map((entry) => ({
        id: `activity-${workspace.id}-${entry.position}`,
        cursor: cursorAt(entry.position),
        position: String(entry.position),
        tsMs: entry.tsMs,
        audience: entry.isFor ? 'contact' : 'workspace',
        contactId: entry.isFor ? entry.event.targetId : null,
        payload: entry.event,
        unread: isUnread(entry),
      })),
      invalidations: [],
      cursor: cursorAt(workspace.feed.length),
      olderCursor: oldest > 1 && oldest <= workspace.feed.length ? cursorAt(oldest) : null,
      hasMore: false,
      reset: false,
      readPosition: String(readPosition),
      unreadCount: workspace.feed.slice(readPosition).filter(isUnread).length,
      ...more,
    };
  }

  return {
    schema,
    resolvers: {
      syncWorkspaceActivity(args: { orgId: string; cursor?: string | null; limit?: number }, { viewer }) {
        const { workspace, userId } = seatOf(world, viewer, args.orgId);
        const size = pageSize(args.limit);
        // A first call gets the newest entries, and page's default cursor at the end of the feed,
        // from which the next call continues.
        if (!args.cursor) return page(workspace, userId, workspace.feed.slice(-size), {});
        // With cursor 7, a limit of 2 and 10 entries, the slice from 7 to 9 holds positions 8 and
        // 9; the new cursor is 9, and hasMore is true because 9 < 10.
        const start = positionFrom(args.cursor, workspace);
        const entries = workspace.feed.slice(start, start + size);
        const end = start + entries.length;
        return page(workspace, userId, entries, {
          cursor: cursorAt(end),
          hasMore: end < workspace.feed.length,
        });
      },

      workspaceActivityHistory(
        args: { orgId: string; beforeCursor?: string | null; limit?: number },
        { viewer },
      ) {
        const { workspace, userId } = seatOf(world, viewer, args.orgId);
        // The cursor's own entry is left out: cursor 8 gives end 7, and a limit of 3 then returns
        // positions 5 to 7.
        const end = args.beforeCursor
          ? positionFrom(args.beforeCursor, workspace) - 1
          : workspace.feed.length;
        // Cursor 0 makes end -1, which slice would count from the back of the feed; raising both
        // bounds to 0 gives an empty page instead.
        const entries = workspace.feed.slice(Math.max(0, end - pageSize(args.limit)), Math.max(0, end));
        // Here hasMore speaks of older entries, whereas in syncWorkspaceActivity it speaks of
        // newer ones.
        return page(workspace, userId, entries, { hasMore: entries[0] ? entries[0].position > 1 : false });
      },

      markWorkspaceActivityRead(args: { orgId: string; cursor: string }, { viewer }) {
        const { workspace, userId } = seatOf(world, viewer, args.orgId);
        const position = positionFrom(args.cursor, workspace);
        // The position never moves back: marking 5 after 8 keeps 8, so a late request doesn't make
        // entries unread again.
        const readPosition = Math.max(position, readPositionOf(workspace, userId));
        readPositions.set(`${workspace.id}/${userId}`, readPosition);
        return page(workspace, userId, [], {});
      },
    },
  };
}

function cursorAt(position: number): string {
  return String(position).padStart(CURSOR_LENGTH, '0');
}

function positionFrom(cursor: string, workspace: Workspace): number {
  // The 20 digits must agree with CURSOR_LENGTH, or the cursors made by cursorAt would be refused.
  if (!/^\d{20}$/.test(cursor)) throw refusals.invalid('Invalid activity cursor');
  const position = Number(cursor);
  // A cursor equal to the feed's length is valid and means that nothing newer exists yet.
  if (position > workspace.feed.length) throw refusals.invalid('Activity cursor is ahead of the feed');
  return position;
}

function pageSize(limit: number | undefined): number {
  // No limit gives 500, 0 or less gives 1, and 900 gives 500.
  return Math.min(Math.max(limit ?? MAX_PAGE_SIZE, 1), MAX_PAGE_SIZE);
}

/**
 * Times are Float because GraphQL's Int has 32 bits, too few for milliseconds since 1970.
 */
const schema = /* GraphQL */ `
  type WorkspaceActivityEntry {
    id: ID!
    cursor: String!
    position: String!
    tsMs: Float!
    audience: String!
    contactId: ID
    payload: AWSJSON!
    unread: Boolean!
  }

  type WorkspaceActivityInvalidation {
    scope: String!
    contactId: ID
    eventId: ID
  }

  type WorkspaceActivityPage {
    entries: [WorkspaceActivityEntry!]!
    invalidations: [WorkspaceActivityInvalidation!]!
    cursor: String
    olderCursor: String
    hasMore: Boolean!
    reset: Boolean!
    readPosition: String!
    unreadCount: Int!
  }

  extend type Query {
    syncWorkspaceActivity(orgId: ID!, cursor: String, limit: Int): WorkspaceActivityPage!
    workspaceActivityHistory(orgId: ID!, beforeCursor: String, limit: Int): WorkspaceActivityPage!
  }

  extend type Mutation {
    markWorkspaceActivityRead(orgId: ID!, cursor: String!): WorkspaceActivityPage!
  }
`;
