/*
 * Serves the queries with which a client copies a workspace and then keeps that copy current. A
 * client starts a snapshot, pages through its lists, and goes on in the event log from the cursor
 * that came with it. An audit works the same way: its start returns a root hash, and later calls
 * read the hashed entities behind it. Snapshots and audits live in maps inside one call of the
 * factory, so their ids mean nothing to another instance. Each read looks up the viewer's seat
 * again before it touches a kept view.
 */
import { seatOf } from '../access';
import { Refusal, refusals } from '../errors';
import { type HashedEntity, hashedEntities, INTEGRITY_HASH_VERSION, rootHash } from '../integrity';
import type { GroupChat, Membership, OrgPatchEvent, Subgroup } from '../records';
import { isoTime } from '../times';
import type { Workspace } from '../workspace';
import type { OperationFamily, RequestContext, Services } from './family';
import { readPage } from './paging';

/** How long the pages of a snapshot or an audit can be requested. */
const FROZEN_VIEW_LIFETIME_MS = 15 * 60 * 1000;
const DEFAULT_PAGE_SIZE = 100;
const MAX_PAGE_SIZE = 500;

/**
 * The records at the beginning of a snapshot; later changes follow in the log from its baseline cursor on.
 */
interface Snapshot {
  /**
   * Compared by identity on each read, so an id is of no use with the orgId of another workspace.
   */
  workspace: Workspace;
  expiresAtMs: number;
  subgroups: Subgroup[];
  groupChats: GroupChat[];
  memberships: Membership[];
}

/**
 * The entities are the same array that the root cache holds, so audits of one state share it and
 * nobody may change it in place.
 */
interface Audit {
  workspace: Workspace;
  expiresAtMs: number;
  auditCursor: string;
  entities: HashedEntity[];
}

/** Reads that bring a copy of a workspace up to date: bootstrap, snapshot, catch-up and integrity audit. */
export function syncOperations({ world, clock }: Services): OperationFamily {
  const snapshots = new Map<string, Snapshot>();
  const audits = new Map<string, Audit>();
  // One entry for each workspace, for its latest hashed state; a newer state replaces it. The weak
  // keys don't keep a workspace alive.
  const roots = new WeakMap<Workspace, { cursor: string; entities: HashedEntity[]; hash: string }>();

  // Stores a view and takes the chance to drop the expired ones. No timer does this, so an expired
  // view stays in memory until the next view of its kind is started. Deleting from a Map while
  // iterating over it is allowed.
  function keepFrozen<View extends { expiresAtMs: number }>(
    views: Map<string, View>,
    id: string,
    view: View,
  ) {
    for (const [otherId, other] of views) if (other.expiresAtMs <= clock()) views.delete(otherId);
    views.set(id, view);
  }

  function readSnapshot(context: RequestContext, orgId: string, snapshotId: string): Snapshot {
    const { workspace } = seatOf(world, context.viewer, orgId);
    const snapshot = snapshots.get(snapshotId);
    // An unknown id gives undefined, which differs from the workspace as well, so a missing
    // snapshot and one of another workspace get the same answer.
    if (snapshot?.workspace !== workspace) {
      throw new Refusal(`SNAPSHOT_NOT_FOUND: ${snapshotId}`, 'SnapshotError');
    }
    // The limit itself counts as expired: a snapshot started at 0 is served at 899,999 ms and
    // refused at 900,000 ms. Once a later start has swept it away, the answer changes to
    // SNAPSHOT_NOT_FOUND.
    if (snapshot.expiresAtMs <= clock()) throw new Refusal('SNAPSHOT_EXPIRED', 'SnapshotError');
    return snapshot;
  }

  function readAudit(context: RequestContext, orgId: string, auditId: string): Audit {
    const { workspace } = seatOf(world, context.viewer, orgId);
    const audit = audits.get(auditId);
    // Unlike a snapshot, an audit that is unknown, foreign or expired gets one and the same
    // refusal.
    if (audit?.workspace !== workspace || audit.expiresAtMs <= clock()) {
      throw refusals.invalid('This audit has ended');
    }
    return audit;
  }

  /** The hashes of the workspace's latest state, computed once for each state. */
  function rootOf(workspace: Workspace) {
    const known = roots.get(workspace);
    // Relies on the tip cursor moving with each change to the active records; a change that left
    // it as it was would be answered with old hashes.
    if (known?.cursor === workspace.tipCursor) return known;
    const entities = hashedEntities(workspace.activeRecords());
    const root = { cursor: workspace.tipCursor, entities, hash: rootHash(entities) };
    roots.set(workspace, root);
    return root;
  }

  return {
    schema,
    resolvers: {
      bootstrap(_: never, { viewer }) {
        const mine = world.activeWorkspaces().filter((workspace) => {
          // Pending invitations count too, so somebody who is invited but hasn't accepted yet
          // already receives the organization.
          const invitation = workspace.memberOf(viewer.telegramUserId)?.invitationStatus;
          return invitation === 'accepted' || invitation === 'pending';
        });
        // For each workspace the viewer's own membership comes first, then those in its subgroups.
        // The first needs no check for undefined, because the filter above has found its
        // invitation status.
        return {
          organizations: mine.map((workspace) => workspace.organization),
          memberships: mine.flatMap((workspace) => [
            workspace.memberOf(viewer.telegramUserId),
            ...workspace
              .active('subgroup')
              .map((subgroup) => workspace.subgroupMemberOf(subgroup.id, viewer.telegramUserId))
              .filter((membership) => membership !== undefined),
          ]),
        };
      },

      snapshotStart({ orgId }: { orgId: string }, { viewer }) {
        const { workspace } = seatOf(world, viewer, orgId);
        const snapshotId = world.newId('snapshot');
        keepFrozen(snapshots, snapshotId, {
          workspace,
          expiresAtMs: clock() + FROZEN_VIEW_LIFETIME_MS,
          subgroups: workspace.active('subgroup'),
          groupChats: workspace.active('group_chat'),
          memberships: workspace.active('membership'),
        });
        // Nothing is awaited between collecting the lists and reading this cursor, so no change
        // can fall between them and be missing from both the snapshot and the log after it.
        return { orgId, snapshotId, baselineCursor: workspace.tipCursor, startedAtMs: clock() };
      },

      organizationQuickLinks({ orgId }: { orgId: string }, { viewer }) {
        const { organization } = seatOf(world, viewer, orgId).workspace;
        // Tells links that were never set from an empty list: null gives false and [], while []
        // gives true and [].
        return {
          organizationId: orgId,
          linksIsSet: organization.quickLinks !== null,
          links: organization.quickLinks ?? [],
          revision: organization.rev,
        };
      },

      snapshotSubgroups(args: SnapshotArguments, context) {
        return readSnapshot(context, args.orgId, args.snapshotId).subgroups;
      },

      snapshotChats(args: SnapshotPageArguments, context) {
        const { groupChats } = readSnapshot(context, args.orgId, args.snapshotId);
        // The key names the snapshot and the list, so the chats and the memberships of one
        // snapshot are paged under different keys.
        return readPage(groupChats, `${args.snapshotId}/chats`, args.nextToken, pageSize(args.limit));
      },

      snapshotMemberships(args: SnapshotPageArguments, context) {
        const { memberships } = readSnapshot(context, args.orgId, args.snapshotId);
        return readPage(memberships, `${args.snapshotId}/members`, args.nextToken, pageSize(args.limit));
      },

      syncOrganization(args: { orgId: string; cursor?: string | null; limit?: number | null }, { viewer }) {
        const { workspace } = seatOf(world, viewer, args.orgId);
        // Cursors are compared as strings, here and in firstAfter, so their text order must be the
        // order of the log. As text, "10" would come before "9".
        const cursor = args.cursor ?? '';
        // A cursor after the latest one was never issued here, so it can't be continued from either.
        if (cursor < workspace.oldestUsableCursor || cursor > workspace.tipCursor) {
          throw new Refusal('SYNC_CURSOR_TOO_OLD: load a new snapshot', 'SyncCursorError');
        }
        // With the log c1, c2, c3, the cursor c1 and a limit of 1, the start is 1, the page is c2
        // and the next cursor is c2. An empty page returns the cursor that was sent, so the client
        // keeps its place.
        const start = firstAfter(workspace.log, cursor);
        const events = workspace.log.slice(start, start + pageSize(args.limit));
        return {
          orgId: args.orgId,
          tipCursor: workspace.tipCursor,
          nextCursor: events.at(-1)?.cursor ?? cursor,
          events,
        };
      },

      integrityStart({ orgId }: { orgId: string }, { viewer }) {
        const { workspace } = seatOf(world, viewer, orgId);
        const root = rootOf(workspace);
        const auditId = world.newId('audit');
        // Computed once, so the expiry that the client is told is exactly the one that readAudit
        // checks.
        const expiresAtMs = clock() + FROZEN_VIEW_LIFETIME_MS;
        keepFrozen(audits, auditId, {
          workspace,
          expiresAtMs,
          auditCursor: root.cursor,
          entities: root.entities,
        });
        const counts: Record<string, number> = {};
        // Two memberships and one subgroup give { membership: 2, subgroup: 1 }; a type without
        // entities has no key.
        for (const { entityType } of root.entities) counts[entityType] = (counts[entityType] ?? 0) + 1;
        return {
          auditId,
          orgId,
          auditCursor: root.cursor,
          hashVersion: INTEGRITY_HASH_VERSION,
          rootHash: root.hash,
          counts,
          createdAtMs: clock(),
          expiresAt: isoTime(expiresAtMs),
          rootStatus: 'READY',
          latestTipCursor: workspace.tipCursor,
          computedAtMs: clock(),
        };
      },

      integrityManifest(
        args: { orgId: string; auditId: string; nextToken?: unknown; limit?: number | null },
        context,
      ) {
        const { auditCursor, entities } = readAudit(context, args.orgId, args.auditId);
        // The record of an entity isn't a field of IntegrityItem in the schema; integrityEntities
        // is what hands it out, renamed to payload.
        return { auditCursor, ...readPage(entities, args.auditId, args.nextToken, pageSize(args.limit)) };
      },

      integrityEntities(args: { orgId: string; auditId: string; entityIds: string[] }, context) {
        const { auditCursor, entities } = readAudit(context, args.orgId, args.auditId);
        // Items come in the order of the audit, not of the request. Repeated ids yield no repeated
        // items, and unknown ids are left out without an error.
        const wanted = new Set(args.entityIds);
        return {
          auditCursor,
          items: entities
            .filter((entity) => wanted.has(entity.entityId))
            .map(({ record, ...entity }) => ({ ...entity, payload: record })),
        };
      },
    },
  };
}

interface SnapshotArguments {
  orgId: string;
  snapshotId: string;
}

interface SnapshotPageArguments extends SnapshotArguments {
  nextToken?: unknown;
  limit?: number | null;
}

/**
 * Missing or null gives 100, 0 and negative numbers give 1, and 900 gives 500. The lower bound
 * keeps a page from being empty while records remain.
 */
function pageSize(limit: number | null | undefined): number {
  return Math.min(Math.max(limit ?? DEFAULT_PAGE_SIZE, 1), MAX_PAGE_SIZE);
}

/** The index of the first event after the cursor; the log is sorted by cursor. */
export function firstAfter(log: readonly OrgPatchEvent[], cursor: string): number {
  // Events before low are at or before the cursor, and events from high on are after it; the
  // search ends when the two meet. For the log a, b, d and the cursor b, low becomes 2, then high
  // becomes 2, and the result is 2. The cursor c, which isn't in the log, gives 2 as well. An
  // empty log gives 0, and a cursor at the end gives the log's length.
  let low = 0;
  let high = log.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    // Strictly greater, so the event at the cursor itself isn't sent a second time.
    if (log[middle]!.cursor > cursor) high = middle;
    else low = middle + 1;
  }
  return low;
}

/**
 * Times in milliseconds are Float because a GraphQL Int has 32 bits, too few for milliseconds
 * since 1970.
 */
const schema = /* GraphQL */ `
  type Bootstrap {
    organizations: [Organization!]!
    memberships: [Membership!]!
  }

  type SnapshotStart {
    orgId: ID!
    snapshotId: ID!
    baselineCursor: String!
    startedAtMs: Float!
  }

  type SnapshotPageInfo {
    nextToken: AWSJSON
  }

  type GroupChatPage {
    items: [GroupChat!]!
    pageInfo: SnapshotPageInfo!
  }

  type MembershipPage {
    items: [Membership!]!
    pageInfo: SnapshotPageInfo!
  }

  type OrganizationQuickLinks {
    linksIsSet: Boolean!
    organizationId: ID!
    revision: String!
    links: [QuickLink!]!
  }

  type SyncOrganizationResponse {
    orgId: ID!
    tipCursor: String
    nextCursor: String
    events: [OrgPatchEvent!]!
  }

  type IntegrityStart {
    auditId: ID!
    orgId: ID!
    auditCursor: String!
    hashVersion: Int!
    rootHash: String!
    counts: AWSJSON!
    createdAtMs: Float!
    expiresAt: String!
    rootStatus: String!
    latestTipCursor: String!
    computedAtMs: Float!
  }

  type IntegrityItem {
    entityType: String!
    entityId: String!
    rev: String!
    integrityHash: String!
    payload: AWSJSON
  }

  type IntegrityManifest {
    auditCursor: String!
    items: [IntegrityItem!]!
    pageInfo: SnapshotPageInfo!
  }

  type IntegrityEntities {
    auditCursor: String!
    items: [IntegrityItem!]!
  }

  extend type Query {
    bootstrap: Bootstrap!
    snapshotStart(orgId: ID!): SnapshotStart!
    organizationQuickLinks(orgId: ID!): OrganizationQuickLinks!
    snapshotSubgroups(orgId: ID!, snapshotId: ID!): [Subgroup!]!
    snapshotChats(orgId: ID!, snapshotId: ID!, nextToken: AWSJSON, limit: Int): GroupChatPage!
    snapshotMemberships(orgId: ID!, snapshotId: ID!, nextToken: AWSJSON, limit: Int): MembershipPage!
    syncOrganization(orgId: ID!, cursor: String, limit: Int): SyncOrganizationResponse!
    integrityStart(orgId: ID!): IntegrityStart!
    integrityManifest(orgId: ID!, auditId: ID!, nextToken: AWSJSON, limit: Int): IntegrityManifest!
    integrityEntities(orgId: ID!, auditId: ID!, entityIds: [String!]!): IntegrityEntities!
  }
`;
