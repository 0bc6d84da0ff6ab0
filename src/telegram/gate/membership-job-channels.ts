import type { AccountContext } from '../../core/account';
import type { ChannelRegistry } from '../../core/ipc';
import type {
  BulkMembershipJobInput,
  BulkMembershipJobRecord,
  BulkMembershipJobReport,
} from '../../shared/membership-jobs';
import { PageService } from '../page-service';

/** Runs membership changes in the background while the account is active; its jobs outlive the program's run. */
export interface BulkMembershipJobRunner {
  /** Continues the waiting jobs; does nothing when it is running already. */
  start(): void;
  /** Starts nothing more; may be called at any time. */
  stop(): void;
  create(input: BulkMembershipJobInput): Promise<BulkMembershipJobRecord>;
  /** The jobs that the user has not dismissed, newest first. */
  list(): BulkMembershipJobRecord[];
  report(
    jobId: string,
    offset?: number,
    limit?: number,
    failuresOnly?: boolean,
    search?: string,
  ): BulkMembershipJobReport;
  pause(jobId: string): void;
  resume(jobId: string): void;
  cancel(jobId: string): void;
  dismiss(jobId: string): void;
  retryFailures(jobId: string): void;
}

/** Lets the page manage membership jobs, and lets them run exactly while an account is active. */
export class MembershipJobChannels extends PageService {
  constructor(
    private readonly jobs: BulkMembershipJobRunner,
    private readonly account: AccountContext,
  ) {
    super();
  }

  reset(): void {
    this.jobs.stop();
  }

  protected handleChannels(registry: ChannelRegistry) {
    const { account, jobs } = this;
    const { accountLifecycle, taskDrain } = account;
    const startIfActive = () => {
      if (accountLifecycle.isAccountActive()) jobs.start();
    };
    startIfActive();
    return [
      accountLifecycle.subscribe(startIfActive),
      taskDrain.registerStopper('td-bulk-membership-jobs', () => jobs.stop()),
      registry.registerIpcHandler('td:bulkMembershipJobs:create', (_event, input) => jobs.create(input)),
      registry.registerIpcHandler('td:bulkMembershipJobs:list', () => jobs.list()),
      registry.registerIpcHandler(
        'td:bulkMembershipJobs:report',
        (_event, { jobId, offset, limit, failuresOnly, search }) =>
          jobs.report(jobId, offset, limit, failuresOnly, search),
      ),
      ...(['pause', 'resume', 'cancel', 'dismiss', 'retryFailures'] as const).map((action) =>
        registry.registerIpcHandler(`td:bulkMembershipJobs:${action}`, (_event, { jobId }) =>
          jobs[action](jobId),
        ),
      ),
    ];
  }
}
