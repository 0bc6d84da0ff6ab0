/*
 * Serves a workspace's event log as pages of notifications and keeps track of how far each member
 * has read. Fetching a page does not move the read mark; that takes markOrgNotificationsRead, and
 * both it and the query for the state answer through readState. Marks are held in memory, with a
 * cursor noted at creation standing in for members who have none. The code relies on cursors
 * sorting as strings in the order of the log.
 */
import { seatOf } from '../access';
import type { Workspace } from '../workspace';
import type { OperationFamily, Services } from './family';
import { firstAfter } from './sync';

const MAX_PAGE_SIZE = 100;
/** How many past changes are unread for everybody when the backend starts. */
const UNREAD_AT_START = 4;

/** The changes of a workspace as notifications, newest first, and how far each member has read them. */
export function changeLogOperations({ world, clock }: Services): OperationFamily {
  // Keyed by workspace id and user id, joined with a slash; readState builds the same key.
  const readStates = new Map<string, { readCursor: string; readAtMs: number }>();

  // Taken once, when the family is created. In a log of 10 events, at(-5) is the sixth, which
  // leaves the last four unread. A log of four or fewer has no such event, so the cursor is null.
  const cursorsAtStart = new Map(
    world.activeWorkspaces().map(({ id, log }) => [id, log.at(-UNREAD_AT_START - 1)?.cursor ?? null]),
  );

  function readState(workspace: Workspace, telegramUserId: string): object {
    const read = readStates.get(`${workspace.id}/${telegramUserId}`);
    // The member's own mark wins over the starting cursor. Null remains for a workspace that had
    // no starting cursor.
    const readCursor = read?.readCursor ?? cursorsAtStart.get(workspace.id) ?? null;
    return {
      orgId: workspace.id,
      telegramUserId,
      readCursor,
      readAtMs: read?.readAtMs ?? null,
      latestCursor: workspace.tipCursor,
      unreadCount: workspace.log.length - firstAfter(workspace.log, readCursor ?? ''),
    };
  }

  return {
    schema,
    resolvers: {
      listOrgChangeLog(
        args: { orgId: string; beforeCursor?: string | null; limit?: number | null },
        { viewer },
      ) {
        const { workspace } = seatOf(world, viewer, args.orgId);
        const { log } = workspace;
        // The cursor itself is excluded, so passing a page's nextCursor continues with the event
        // just before its last item.
        const older = args.beforeCursor ? log.filter((event) => event.cursor < args.beforeCursor!) : log;
        // Without a limit the page has 100 items, and 500 is cut to 100. Zero or less becomes 1,
        // which matters because slice(-0) would return the whole log.
        const size = Math.min(Math.max(args.limit ?? MAX_PAGE_SIZE, 1), MAX_PAGE_SIZE);
        // The log runs from oldest to newest, so the page is its tail turned round. The slice is a
        // copy, which keeps reverse from reordering the log itself.
        const items = older.slice(-size).reverse();
        // If events remain, the page holds at least one item, so its last cursor exists. Exactly
        // 100 events with a size of 100 give null.
        return {
          items: items.map((event) => ({ ...event, orgId: args.orgId })),
          nextCursor: older.length > items.length ? items.at(-1)!.cursor : null,
        };
      },

      getOrgNotificationReadState({ orgId }: { orgId: string }, { viewer }) {
        const { workspace, userId } = seatOf(world, viewer, orgId);
        return readState(workspace, userId);
      },

      markOrgNotificationsRead({ input }: { input: { orgId: string; cursor: string } }, { viewer }) {
        const { workspace, userId } = seatOf(world, viewer, input.orgId);
        const key = `${input.orgId}/${userId}`;
        // The mark only moves forward: an equal or older cursor, perhaps from a second device,
        // changes neither it nor the reading time.
        if (input.cursor > (readStates.get(key)?.readCursor ?? '')) {
          readStates.set(key, { readCursor: input.cursor, readAtMs: clock() });
        }
        return readState(workspace, userId);
      },
    },
  };
}

/**
 * Times are Float because milliseconds since 1970 do not fit GraphQL's 32-bit Int.
 */
const schema = /* GraphQL */ `
  type OrgChangeLogItem {
    orgId: ID!
    cursor: String!
    tsMs: Float!
    op: String!
    entityType: String!
    entityId: ID!
    payload: AWSJSON
  }

  type OrgChangeLogPage {
    items: [OrgChangeLogItem!]!
    nextCursor: String
  }

  type OrgNotificationReadState {
    orgId: ID!
    telegramUserId: String!
    readCursor: String
    readAtMs: Float
    latestCursor: String
    unreadCount: Int!
  }

  input MarkOrgNotificationsReadInput {
    orgId: ID!
    cursor: String!
  }

  extend type Query {
    listOrgChangeLog(orgId: ID!, beforeCursor: String, limit: Int): OrgChangeLogPage!
    getOrgNotificationReadState(orgId: ID!): OrgNotificationReadState!
  }

  extend type Mutation {
    markOrgNotificationsRead(input: MarkOrgNotificationsReadInput!): OrgNotificationReadState!
  }
`;
