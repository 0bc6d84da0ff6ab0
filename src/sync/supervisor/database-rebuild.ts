import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { SyncStateRepository } from '../projection/sync-state';
import type { SyncStateMachine } from './state-machine';

const RESTART_DELAY_MS = 1_000;

/** What a damaged database makes necessary outside the sync engine. */
export interface RestartHost {
  /** Has the next start begin with an empty database. */
  requestDatabaseRebuild(reason: string): void;
  markQuitTrigger(trigger: 'integrity-restart'): void;
  writeCleanExitMarker(): void;
  relaunch(): void;
  exit(code: number): void;
}

export interface DatabaseRebuildServices {
  syncStateRepo: SyncStateRepository;
  stateMachine: SyncStateMachine;
  restartHost: RestartHost;
  clock: Clock;
}

/** Restarts the program when its database turns out to be damaged. */
export class DatabaseRebuild {
  private scheduled = false;

  constructor(private readonly services: DatabaseRebuildServices) {}

  /** Marks the workspace as failed, and schedules the restart once. */
  schedule(orgId: string, reason: string): void {
    const { syncStateRepo, stateMachine, restartHost, clock } = this.services;
    try {
      syncStateRepo.markDegraded(orgId, 'SQLITE_INTEGRITY_FAILED', null);
      stateMachine.publishState(orgId);
    } catch (error) {
      // The damage may lie in this very table; the database is replaced all the same.
      logEvent('error', 'sync.damage_not_marked', { error });
    }
    if (this.scheduled) return;
    this.scheduled = true;
    restartHost.requestDatabaseRebuild(reason);
    clock.after(RESTART_DELAY_MS, () => {
      restartHost.markQuitTrigger('integrity-restart');
      logEvent('info', 'app.quit_requested', { source: 'integrity-restart' });
      restartHost.writeCleanExitMarker();
      restartHost.relaunch();
      restartHost.exit(0);
    });
  }
}
