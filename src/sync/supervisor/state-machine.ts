import { logEvent } from '../../shared/log-record';
import type { OrgSyncStateRow, SyncStateRepository } from '../projection/sync-state';
import { workspaceTables } from '../projection/tables';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { CatchUpRunner } from './catch-up-runner';
import { publishOrgSyncState, type SyncEventEmitter } from './events';
import type { SnapshotRunner } from './snapshot-runner';

export interface StateMachineServices {
  syncStateRepo: SyncStateRepository;
  snapshotRunner: Pick<SnapshotRunner, 'run'>;
  catchUpRunner: Pick<CatchUpRunner, 'run'>;
  emitter: SyncEventEmitter;
  clock: { now(): number };
  /** A baseline is complete. It brings everything but the workspace's own record. */
  onBaseline(): void;
}

export interface Pass {
  orgId: string;
  token: SyncCancelToken;
  isActiveOrg: IsActiveOrg;
  /** Publishes no states while a synced workspace stays synced: such passes may come every second. */
  isQuiet?: boolean;
}

/**
 * Takes a workspace from whatever state it was left in to the backend's newest change. All it knows between passes
 * is the stored state, so a pass may end anywhere. Failures are the caller's.
 */
export class SyncStateMachine {
  private readonly lastErrorMessageByOrg = new Map<string, string>();
  private readonly lastErrorTypeByOrg = new Map<string, string>();

  constructor(private readonly services: StateMachineServices) {}

  /** Remembers the message of a failure for the states published until the next pass. */
  setLastErrorMessage(orgId: string, message: string | undefined): void {
    if (message) this.lastErrorMessageByOrg.set(orgId, message);
  }

  setLastErrorType(orgId: string, type: string | undefined): void {
    if (type) this.lastErrorTypeByOrg.set(orgId, type);
  }

  clearLastErrors(orgId: string): void {
    this.lastErrorMessageByOrg.delete(orgId);
    this.lastErrorTypeByOrg.delete(orgId);
  }

  publishState(orgId: string): void {
    const { syncStateRepo, emitter } = this.services;
    const { lastErrorMessageByOrg, lastErrorTypeByOrg } = this;
    publishOrgSyncState({ orgId, syncStateRepo, emitter, lastErrorMessageByOrg, lastErrorTypeByOrg });
  }

  /** One pass. Returns `didSync` true when it reached the backend's newest change. */
  async tickOnce({ orgId, token, isActiveOrg, isQuiet }: Pass): Promise<{ didSync: boolean }> {
    const { syncStateRepo, catchUpRunner, clock } = this.services;
    const isWanted = () => !token.cancelled && isActiveOrg(orgId);
    const unfinished = { didSync: false };
    if (!isWanted()) return unfinished;

    let state = this.readSoundState(orgId);
    if (state.retry_at_ms && clock.now() < state.retry_at_ms) return unfinished;
    syncTrace(`[sync][tickOnce] org=${orgId} status=${state.status}`);
    if (state.status === 'REPAIRING') state = this.resetForRepair(orgId);
    if (!state.cursor) {
      await this.loadBaseline({ orgId, token, isActiveOrg }, state);
      if (!isWanted()) return unfinished;
      const { status } = syncStateRepo.assertValid(orgId);
      if (status !== 'BASELINE_READY') {
        throw new Error(`SNAPSHOT_INCOMPLETE: expected BASELINE_READY, got ${status}`);
      }
      this.publishState(orgId);
      this.services.onBaseline();
    }

    const publish = () => {
      if (!isQuiet || state.status !== 'SYNCED') this.publishFreshState(orgId);
    };
    syncStateRepo.beginCatchUp(orgId);
    publish();
    await catchUpRunner.run(orgId, token, isActiveOrg);
    if (!isWanted()) return unfinished; // the state stays with the cursor reached
    publish();
    return { didSync: true };
  }

  /** The stored state; one that is unsound, as after a crash of an older version, is set to be repaired. */
  private readSoundState(orgId: string): OrgSyncStateRow {
    const { syncStateRepo } = this.services;
    syncStateRepo.ensureExists(orgId);
    const error = syncStateRepo.invariantError(orgId);
    if (error) {
      console.error(`[sync] Invalid persisted state for org=${orgId}: ${error}`);
      logEvent('error', 'sync.state_invalid');
      syncStateRepo.requestRepair(orgId, 'INVALID_SYNC_STATE');
    }
    const state = syncStateRepo.get(orgId);
    if (!state) throw new Error(`SYNC_STATE_INVARIANT: missing state for ${orgId}`);
    return state;
  }

  private resetForRepair(orgId: string): OrgSyncStateRow {
    const { syncStateRepo } = this.services;
    console.log(`[repair] Atomically resetting org projection for ${orgId}`);
    syncStateRepo.resetForRepair(orgId);
    this.announceWorkspace(orgId);
    return syncStateRepo.assertValid(orgId);
  }

  private async loadBaseline({ orgId, token, isActiveOrg }: Pass, state: OrgSyncStateRow): Promise<void> {
    const { syncStateRepo, snapshotRunner } = this.services;
    if (state.status === 'BASELINE_LOADING') {
      console.log(`[resume] Restarting interrupted baseline for ${orgId}`);
    }
    syncStateRepo.beginBaseline(orgId);
    this.publishFreshState(orgId);
    console.log('[snapshot] calling snapshotStart', orgId);
    await snapshotRunner.run(orgId, token, isActiveOrg);
    console.log('[snapshot] snapshotStart ok', orgId);
  }

  /** Publishes a state that has nothing to do with earlier failures any more. */
  private publishFreshState(orgId: string): void {
    this.clearLastErrors(orgId);
    this.publishState(orgId);
  }

  private announceWorkspace(orgId: string): void {
    this.services.emitter.emitDbChanged({ orgId, tables: workspaceTables });
  }
}

/** Details for debugging a sync. */
function syncTrace(text: string): void {
  if (process.env.SYNC_REFACTOR_TRACE) console.log(text);
}
