import { codedError } from '../../../shared/coded-error';
import { type Clock, delay } from '../../../shared/concurrency';
import { errorMessage } from '../../../shared/error-text';
import {
  type ContactSync,
  emptyPagePauseMs,
  type IsActiveOrg,
  type SyncCancelToken,
  type SyncEventEmitter,
} from '../../../sync';
import type { Audit, CatchUpPage, ContactsGraphqlGateway, SnapshotPage } from '../backend/gateway';
import type { ContactRepositories } from '../persistence';
import type { ListDigest } from '../persistence/access-store';
import type {
  ContactAttributeProjectionState,
  ContactProjectionState,
  ProjectionStates,
} from '../persistence/projection-state';

const MAX_SNAPSHOT_PAGES = 10_000;
const MAX_CATCH_UP_PAGES = 10_000;
/** How often one run asks for changes that come with gaps, before it goes on without them or loads all anew. */
const MAX_GAPS = 3;
/** The rights may change again while the contacts are reloaded after a first change. */
const MAX_REPAIRS = 2;
const AUDIT_INTERVAL_MS = 15 * 60_000;

const MAX_ERROR_CODE_LENGTH = 120;

export const cursorExpired = /cursor.*expired/is;
/** Failures after which the stored cursor or rows cannot be trusted. */
const copyFailures = /cursor|snapshot.*expired|integrity/is;

export interface RunnerServices extends ContactRepositories {
  api: ContactsGraphqlGateway;
  emitter: Pick<SyncEventEmitter, 'emitDbChanged'>;
  clock: Clock;
}

// What the backend cannot give is null or undefined. A baseline leaves it out, and the next audit finds out.
const isGiven = (item: unknown) => item !== null;
/** An event that lacks a part could be taken for another one, such as for the end of somebody's access. */
const isWhole = (event: unknown) => isGiven(event) && !Object.values(event as object).includes(undefined);

/** One run for one viewer and workspace. */
export interface Pass {
  viewerId: string;
  organizationId: string;
  /** False once the workspace has been left. */
  isLive(): boolean;
  signal: AbortSignal;
}

/** The constants in which the two projections differ. */
export interface ProjectionKind {
  /** The prefix of its error codes. */
  code: string;
  /** The tables that it announces. */
  table: string;
  stateTable: string;
  repository: ProjectionStates & {
    beginBaseline(viewerId: string, organizationId: string): void;
    liveWriteCount(): number;
  };
}

/** An open snapshot: fetches and stages its pages, then replaces the projection. */
export interface Snapshot<Item> {
  fetchPage(nextToken: string | null): Promise<SnapshotPage<Item>>;
  stage(items: Item[]): void;
  finish(): void | Promise<void>;
}

/**
 * Keeps one projection in sync with the backend: takes a baseline when one is due, catches up with the latest
 * changes, and audits the rows from time to time. A catch-up that cannot continue is repaired within the run;
 * every other failure is thrown.
 */
export abstract class ProjectionRunner<Item, Page extends CatchUpPage<unknown>> {
  private readonly lastIntegrityCheck = new Map<string, number>();

  constructor(
    protected readonly services: RunnerServices,
    private readonly kind: ProjectionKind,
  ) {}

  protected abstract openSnapshot(pass: Pass): Promise<Snapshot<Item>>;
  protected abstract fetchChanges(pass: Pass, cursor: string | null): Promise<Page>;
  protected abstract applyChanges(pass: Pass, page: Page, cursor: string | null): void;
  /** Whether the copy already shows a change that came without some of its parts. */
  protected hasChange(_pass: Pass, _event: Page['events'][number]): boolean {
    return false;
  }
  /** The repair code for a failed catch-up that a new baseline fixes; null for any other failure. */
  protected abstract repairCodeOf(failure: string): string | null;
  /** Audits the projection and handles a difference. */
  protected abstract audit(pass: Pass): Promise<void>;
  protected needsBaseline(state: ContactAttributeProjectionState | undefined): boolean {
    return !state?.initialized || state.status === 'REPAIRING' || state.status === 'BASELINE_LOADING';
  }

  async run(...scope: Parameters<ContactSync['runContacts']>): Promise<void> {
    const pass = await this.refresh(...scope);
    const { viewerId, organizationId, isLive } = pass;
    if (!isLive()) return;

    const { clock } = this.services;
    const key = `${viewerId}:${organizationId}`;
    const lastCheckMs = this.lastIntegrityCheck.get(key) ?? Number.NEGATIVE_INFINITY;
    if (clock.now() - lastCheckMs < AUDIT_INTERVAL_MS) return;
    await this.audit(pass);
    if (isLive()) this.lastIntegrityCheck.set(key, clock.now());
  }

  /** As `run`, but without an audit. */
  async refresh(
    organizationId: string,
    viewerId: string,
    token: SyncCancelToken,
    isActiveOrg: IsActiveOrg,
  ): Promise<Pass> {
    const isLive = () => !token.cancelled && isActiveOrg(organizationId);
    const pass: Pass = { viewerId, organizationId, isLive, signal: token.signal };
    if (!isLive()) return pass;
    this.kind.repository.ensureState(viewerId, organizationId);
    const standing = this.standingOf(pass);
    await this.reachTip(pass);
    if (isLive() && this.standingOf(pass) !== standing) this.announceRows(pass);
    return pass;
  }

  /** To be called with the message of a failed run. */
  recordFailure(viewerId: string, organizationId: string, failure: string): void {
    const { repository, stateTable } = this.kind;
    const record = this.isCopyBroken(failure) ? repository.requestRepair : repository.markDegraded;
    record(viewerId, organizationId, failure.slice(0, MAX_ERROR_CODE_LENGTH));
    this.services.emitter.emitDbChanged({ orgId: organizationId, tables: [stateTable] });
  }

  protected isCopyBroken(failure: string): boolean {
    return copyFailures.test(failure);
  }

  protected async reachTip(pass: Pass): Promise<void> {
    for (let repairs = 0; pass.isLive(); repairs++) {
      if (this.needsBaseline(this.stateOf(pass))) await this.baseline(pass);
      try {
        return await this.catchUp(pass);
      } catch (error) {
        const code = this.repairCodeOf(errorMessage(error));
        if (!code || repairs === MAX_REPAIRS) throw error;
        if (pass.isLive()) this.requestRepair(pass, code);
      }
    }
  }

  /**
   * Compares the local rows with the backend's count and root, and requests a repair when they differ;
   * returns whether it did. `objectionTo` may return a repair code before any row is read.
   */
  protected async verifyIntegrity<Answer extends Audit>(
    pass: Pass,
    steps: {
      ask(): Promise<Answer>;
      objectionTo?(audit: Answer): string | null;
      digest(): ListDigest | Promise<ListDigest>;
    },
  ): Promise<boolean> {
    const { repository, code } = this.kind;
    const liveWrites = repository.liveWriteCount();
    const audit = await steps.ask();
    if (!pass.isLive()) return false;
    const objection = steps.objectionTo?.(audit);
    if (objection) {
      this.requestRepair(pass, objection);
      return true;
    }
    const state = this.stateOf(pass);
    const { auditCursor, rootHash } = audit;
    if ((state?.cursor ?? null) !== auditCursor) return false;
    if (state?.integrity_cursor === auditCursor && state.integrity_root_hash === rootHash) return false;

    const local = await steps.digest();
    if (!pass.isLive()) return false;
    if (local.count === audit.count && local.rootHash === rootHash) {
      repository.recordIntegrity(pass.viewerId, pass.organizationId, auditCursor, rootHash);
      return false;
    }
    // Rows written meanwhile are ahead of the audit: the difference proves nothing.
    if (repository.liveWriteCount() !== liveWrites) return false;
    this.requestRepair(pass, `${code}_INTEGRITY_MISMATCH`);
    return true;
  }

  protected announceRows({ organizationId }: Pass): void {
    const { table, stateTable } = this.kind;
    this.services.emitter.emitDbChanged({ orgId: organizationId, tables: [table, stateTable] });
  }

  private async baseline(pass: Pass): Promise<void> {
    const { repository, code } = this.kind;
    const snapshot = await this.openSnapshot(pass);
    if (!pass.isLive()) return;
    repository.beginBaseline(pass.viewerId, pass.organizationId);
    let token: string | null = null;
    for (let pages = 1; ; pages++) {
      if (pages > MAX_SNAPSHOT_PAGES) throw codedError(`${code}_SNAPSHOT_TOO_MANY_PAGES`);
      const { items, nextToken }: SnapshotPage<Item> = await snapshot.fetchPage(token);
      if (!pass.isLive()) return;
      snapshot.stage(items.filter(isGiven));
      if (!nextToken) return snapshot.finish();
      if (nextToken === token) throw codedError(`${code}_SNAPSHOT_TOKEN_STUCK`);
      token = nextToken;
    }
  }

  private async catchUp(pass: Pass): Promise<void> {
    if (!pass.isLive()) return;
    const { code } = this.kind;
    let cursor = this.stateOf(pass)?.cursor ?? null;
    /** Stays before the first change that lacks a part, so that the next run asks for it again. */
    let completeUntil = cursor;
    let hasChanged = false;
    let emptyPages = 0;
    let gaps = 0;
    try {
      for (let pages = 1; pass.isLive(); pages++) {
        if (pages > MAX_CATCH_UP_PAGES) throw codedError(`${code}_SYNC_TOO_MANY_ITERATIONS`);
        const page = await this.fetchChanges(pass, cursor);
        if (!pass.isLive()) return;
        const incomplete = page.events.filter((event) => !isWhole(event));
        if (incomplete.length > 0) {
          if (++gaps < MAX_GAPS) continue;
          // The user's next change would be laid over a copy that lacks a colleague's.
          if (!incomplete.every((event) => this.hasChange(pass, event)))
            throw codedError(`${code}_CURSOR_EXPIRED`);
        }
        const next = page.nextCursor ?? cursor;
        const hasMoved = next !== cursor;
        if (page.events.length > 0 && !hasMoved) throw codedError(`${code}_SYNC_CURSOR_NOT_ADVANCING`);
        if (incomplete.length === 0 && completeUntil === cursor) completeUntil = next;
        this.applyChanges(pass, { ...page, events: page.events.filter(isWhole) }, completeUntil);
        hasChanged ||= page.events.length > 0;
        cursor = next;
        if (!page.tipCursor || cursor === page.tipCursor) return;

        emptyPages = hasMoved ? 0 : emptyPages + 1;
        if (hasMoved) continue;
        const pauseMs = emptyPagePauseMs(emptyPages);
        if (pauseMs === null) throw codedError(`${code}_SYNC_TOO_MANY_ITERATIONS`);
        await delay(this.services.clock, pauseMs, pass.signal);
      }
    } finally {
      if (hasChanged) this.announceRows(pass); // the pages before a failure stay applied
    }
  }

  private requestRepair({ viewerId, organizationId }: Pass, code: string): void {
    this.kind.repository.requestRepair(viewerId, organizationId, code);
    this.services.emitter.emitDbChanged({ orgId: organizationId, tables: [this.kind.stateTable] });
  }

  /** The state that the freshness of every row depends on, even when no events arrive. */
  private standingOf(pass: Pass): string {
    const state: Partial<ContactProjectionState> = this.stateOf(pass) ?? {};
    return JSON.stringify([state.status, state.initialized, state.policy_revision, state.projection_epoch]);
  }

  private stateOf({ viewerId, organizationId }: Pass): ContactAttributeProjectionState | undefined {
    return this.kind.repository.getState(viewerId, organizationId);
  }
}
