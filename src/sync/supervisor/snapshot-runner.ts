/*
 * Loads a workspace's baseline: it starts a snapshot at the backend, then loads quick links,
 * subgroups, chats and memberships side by side, and completes the baseline only when all four
 * streams have ended and the workspace is still wanted. Each stream writes and announces what it
 * gets as it goes, so data can show before the baseline is complete. The streams share one
 * `isLive` test, repeated after each wait for the backend or the avatar cache, so that no records
 * are stored for a closed workspace or a failed snapshot.
 */
import type { Clock } from '../../shared/concurrency';
import type { GroupChat, Membership, Subgroup } from '../../shared/workspace-records';
import type { AvatarCache } from '../caches/avatar-cache';
import { type PageToken, requirePage, type SyncApi, snapshotItemsToEvents } from '../graphql/sync-api';
import type { SyncStateRepository } from '../projection/sync-state';
import type { ProjectionWriter } from '../projection/writer';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { SyncEventEmitter } from './events';

/** Bounds a stream whose pages never end: 250,000 records. */
const MAX_PAGES = 500;
/** How often a list is asked for whose records the backend could not all give. */
const MAX_ATTEMPTS = 3;

export interface RunnerServices {
  api: SyncApi;
  syncStateRepo: SyncStateRepository;
  writer: ProjectionWriter;
  emitter: SyncEventEmitter;
  avatarCache: AvatarCache;
  clock: Clock;
}

interface Snapshot {
  orgId: string;
  snapshotId: string;
  /** False once the snapshot is no longer wanted, or one of its streams has failed. */
  isLive: () => boolean;
}

interface PagedStream {
  /** Names the stream in its failures. */
  errorPrefix: string;
  table: string;
  ask: (nextToken: PageToken) => Promise<Page | undefined>;
}

interface Page {
  items?: Array<GroupChat | Membership> | null;
  pageInfo?: { nextToken?: PageToken } | null;
}

/** Loads everything that a workspace is made up of, at one point of its history. */
export class SnapshotRunner {
  constructor(private readonly services: RunnerServices) {}

  /** Returns without an error when the workspace is no longer wanted; the baseline is then not complete. */
  async run(orgId: string, token: SyncCancelToken, isActiveOrg: IsActiveOrg): Promise<void> {
    const { api, syncStateRepo, emitter } = this.services;
    // Both tests are needed: opening the same workspace again cancels the old token while the id
    // still matches.
    const isWanted = () => !token.cancelled && isActiveOrg(orgId);
    if (token.cancelled) return;
    const { snapshotStart } = await api.snapshotStart(orgId);
    if (!isWanted()) return;
    syncStateRepo.heartbeat(orgId);
    const { snapshotId, baselineCursor } = snapshotStart ?? {};
    if (!snapshotId || !baselineCursor) throw new Error('SNAPSHOT_START_INVALID');

    let failed = false;
    const snapshot: Snapshot = {
      orgId,
      snapshotId,
      isLive: () => !failed && isWanted(),
    };
    const stream = (name: string, load: () => Promise<number>) =>
      this.timed(name, load).catch((error) => {
        failed = true; // the others stop at their next look
        throw error;
      });
    // Waits for every stream to stop, even after a failure, so that none is still writing when
    // `run` ends and a caller tries again.
    const outcomes = await Promise.allSettled([
      stream('quick-links', () => this.loadQuickLinks(snapshot)),
      stream('subgroups', () => this.loadSubgroups(snapshot)),
      stream('chats', () =>
        this.loadPages(snapshot, {
          errorPrefix: 'SNAPSHOT_CHATS',
          table: 'group_chats',
          ask: async (nextToken) =>
            (await api.snapshotChatsPage({ orgId, snapshotId, nextToken })).snapshotChats,
        }),
      ),
      stream('memberships', () =>
        this.loadPages(snapshot, {
          errorPrefix: 'SNAPSHOT_MEMBERSHIPS',
          table: 'memberships',
          ask: async (nextToken) =>
            (await api.snapshotMembershipsPage({ orgId, snapshotId, nextToken })).snapshotMemberships,
        }),
      ),
    ]);
    // Throws the first failure in the order of the list, not of time: if chats fail first and
    // subgroups after them, the subgroups' error is the one that is seen.
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason;

    // Streams that stop because the workspace was closed end without an error, so four fulfilled
    // outcomes do not prove a complete baseline.
    if (!isWanted()) return;
    // This cursor was given out before the first page was asked for; catch-up later goes on from
    // the stored cursor.
    syncStateRepo.completeBaseline(orgId, baselineCursor);
    emitter.emitDbChanged({
      orgId,
      tables: ['organization_quick_links', 'subgroups', 'group_chats', 'memberships', 'org_sync_state'],
    });
  }

  /**
   * Logs the time and passes a failure on unchanged. A stream that stopped early is logged like a
   * finished one, with the pages it had reached.
   */
  private async timed(name: string, load: () => Promise<number>): Promise<void> {
    const { clock } = this.services;
    const startedMs = clock.now();
    try {
      const pages = await load();
      console.log(`[snapshot] stream=${name} pages=${pages} durationMs=${clock.now() - startedMs}`);
    } catch (error) {
      console.warn(`[snapshot] stream=${name} failed durationMs=${clock.now() - startedMs}`);
      throw error;
    }
  }

  private async loadQuickLinks({ orgId, isLive }: Snapshot): Promise<number> {
    const { api, syncStateRepo, writer, emitter } = this.services;
    const { organizationQuickLinks } = await api.organizationQuickLinks(orgId);
    if (!isLive()) return 0;
    syncStateRepo.heartbeat(orgId);
    writer.storeQuickLinks(organizationQuickLinks);
    emitter.emitDbChanged({ orgId, tables: ['organization_quick_links'] });
    return 1;
  }

  private async loadSubgroups(snapshot: Snapshot): Promise<number> {
    const { orgId, snapshotId, isLive } = snapshot;
    const { api, syncStateRepo, emitter } = this.services;
    const subgroups = await askForAll(
      async () => (await api.snapshotSubgroups(orgId, snapshotId)).snapshotSubgroups,
      (list) => list,
    );
    if (!isLive()) return 0;
    syncStateRepo.heartbeat(orgId);
    if (!(await this.apply(snapshot, requirePage(subgroups, 'SNAPSHOT_SUBGROUPS')))) return 0;
    emitter.emitDbChanged({ orgId, tables: ['subgroups'] });
    return 1;
  }

  /** Loads pages until there is no next one; returns their number. */
  private async loadPages(snapshot: Snapshot, { errorPrefix, table, ask }: PagedStream): Promise<number> {
    const { orgId, isLive } = snapshot;
    const { syncStateRepo, emitter } = this.services;
    let nextToken: PageToken = null;
    let askedToken: string | null = null;
    let pages = 0;
    while (isLive()) {
      syncStateRepo.heartbeat(orgId);
      pages += 1;
      // Checked before asking: page 500 is still loaded, and the 501st fails without a request.
      if (pages > MAX_PAGES) throw new Error(`${errorPrefix}_TOO_MANY_PAGES`);
      const tokenText = nextToken === null ? null : JSON.stringify(nextToken);
      // Compares the text, since a token need not be a string. Only the token just before is
      // compared; a longer cycle runs until MAX_PAGES. The first page has no token and is exempt.
      if (tokenText !== null && tokenText === askedToken) throw new Error(`${errorPrefix}_TOKEN_STUCK`);
      askedToken = tokenText;
      const page = await askForAll(
        () => ask(nextToken),
        (answer) => answer?.items,
      );
      // The count includes a page that was asked for but dropped here.
      if (!isLive() || !(await this.apply(snapshot, requirePage(page, errorPrefix).items))) return pages;
      emitter.emitDbChanged({ orgId, tables: [table] });
      nextToken = page?.pageInfo?.nextToken ?? null;
      if (nextToken === null) break;
    }
    return pages;
  }

  /** Stores records of the snapshot; returns whether the snapshot is still wanted. */
  private async apply(
    { orgId, isLive }: Snapshot,
    items: ReadonlyArray<Subgroup | GroupChat | Membership | null> | null | undefined,
  ): Promise<boolean> {
    // An empty page counts as applied, so that `loadPages` goes on to the next one.
    if (!items?.length) return true;
    const { avatarCache, writer, clock } = this.services;
    // Those that the backend cannot give come with the audit.
    const given = items.filter((item) => item !== null);
    const events = await avatarCache.cacheOrgEvents(snapshotItemsToEvents(given, clock.now()), isLive);
    if (!isLive()) return false;
    // Passes no cursor, unlike the catch-up, because a single page does not make the baseline
    // complete.
    writer.applyOrgEvents(orgId, events);
    return true;
  }
}

/** Asks again for a list with gaps, and takes it as it is in the end. */
async function askForAll<Answer>(
  ask: () => Promise<Answer>,
  recordsOf: (answer: Answer) => readonly unknown[] | null | undefined,
): Promise<Answer> {
  let answer = await ask();
  // At most three requests in all, without a pause: the first and two more while the list contains
  // a null. An answer without a list is returned at once, and a failed request is not repeated.
  for (let attempt = 1; attempt < MAX_ATTEMPTS && recordsOf(answer)?.includes(null); attempt++) {
    answer = await ask();
  }
  return answer;
}
