import type { AccountLifecycle } from '../../core/account';
import { logEvent } from '../../shared/log-record';
import type { IntegrityRunner, IntegrityVerdict } from '../integrity/audit';
import type { SyncStateRepository } from '../projection/sync-state';
import type { Activation, ActiveOrg } from './active-org';
import type { DatabaseRebuild } from './database-rebuild';
import type { ProjectionLock } from './projection-lock';
import type { SyncReporter } from './reporter';
import type { SyncStateMachine } from './state-machine';

const FOLLOW_UP_DELAY_MS = 250;

export interface WorkspaceAuditServices {
  accountLifecycle: AccountLifecycle;
  active: ActiveOrg;
  lock: ProjectionLock;
  syncStateRepo: SyncStateRepository;
  stateMachine: SyncStateMachine;
  integrityRunner: IntegrityRunner;
  databaseRebuild: DatabaseRebuild;
  reporter: SyncReporter;
}

/** Has a workspace that was just synced audited, and does what the verdict asks for. */
export class WorkspaceAudit {
  /** The last state of a workspace, by its cursor, that was found to be behind the backend. */
  private lastBehind: string | null = null;

  constructor(
    private readonly services: WorkspaceAuditServices,
    private readonly scheduleTick: (orgId: string, delayMs: number) => void,
  ) {}

  /** Fails only when the database cannot even take down that the audit has failed. */
  async run(activation: Activation): Promise<void> {
    const { accountLifecycle, active, lock, syncStateRepo, integrityRunner } = this.services;
    const { orgId } = activation;
    const isWanted = () => active.isLive(activation) && accountLifecycle.isAccountActive();
    try {
      await lock.run(async () => {
        const state = syncStateRepo.get(orgId);
        if (state?.status !== 'SYNCED' || !state.cursor) return;
        const verdict = await integrityRunner.verify(orgId, state.cursor, isWanted);
        // Still under the lock: a tick that waits for it would end as synced, and so undo the request for a repair.
        if (isWanted()) this.follow(orgId, verdict, `${orgId} ${state.cursor}`);
      });
    } catch (error) {
      logEvent('warn', 'sync.integrity_failed', { error });
      if (isWanted()) integrityRunner.recordFailure(orgId, error);
    }
  }

  private follow(orgId: string, verdict: IntegrityVerdict, auditedState: string): void {
    const { syncStateRepo, stateMachine, databaseRebuild, reporter } = this.services;
    const { quickLinksState, verified } = verdict;
    if (verdict.quickLinksMetadataRefreshed) {
      reporter.addBreadcrumb({
        category: 'sync.integrity',
        level: 'info',
        message: 'quick-links integrity metadata refreshed',
        data: { quickLinksState, verified },
      });
    }
    if (verdict.databaseCorrupt) {
      databaseRebuild.schedule(orgId, `integrity quick_check failed for org ${orgId}`);
    } else if (verdict.syncRequired) {
      // A sync that has brought nothing would bring nothing again at once: the steady pace is enough then.
      if (this.lastBehind !== auditedState) this.scheduleTick(orgId, FOLLOW_UP_DELAY_MS);
      this.lastBehind = auditedState;
    } else if (verdict.rebuildRequired) {
      reporter.captureMessage('Frontend integrity mismatch requires projection rebuild', {
        tags: {
          organizationPresent: true,
          integrityAction: 'full_snapshot_rebuild',
          quickLinksState: quickLinksState ?? 'unknown',
        },
      });
      syncStateRepo.requestRepair(orgId, 'INTEGRITY_REBUILD');
      stateMachine.publishState(orgId);
      this.scheduleTick(orgId, FOLLOW_UP_DELAY_MS);
    }
  }
}
