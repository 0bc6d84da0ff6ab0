import type { BulkMembershipJobRunner } from '../src/operations/jobs';
import { ManualClock } from '../src/shared/concurrency';

/** The time of the jobs, and of Telegram's rate limit, while the rest of the program uses the real one. */
export const jobClock = new ManualClock(Date.now());

let runner: BulkMembershipJobRunner | null = null;

/**
 * Whether every task that was begun waits for its turn, so that nothing is on its way to the backend or Telegram.
 */
export function areJobsQuiet(): boolean {
  const { inFlight, pumping } = runner as unknown as { inFlight: Map<string, string>; pumping: boolean };
  return !pumping && jobClock.pending === inFlight.size + 1;
}

/**
 * Lets the jobs, and what they ask of the workspaces, use that clock:
 *
 *     vi.mock('./jobs', async (original) => runByJobClock(await original()));
 *     vi.mock('./workflows/job-workspaces', async (original) => askByJobClock(await original()));
 */
export const runByJobClock = ({ BulkMembershipJobRunner }: typeof import('../src/operations/jobs')) => ({
  BulkMembershipJobRunner: class extends BulkMembershipJobRunner {
    constructor(options: ConstructorParameters<typeof BulkMembershipJobRunner>[0]) {
      super({ ...options, clock: jobClock, random: () => 0 });
      runner = this;
    }
  },
});

export const askByJobClock = ({
  createJobWorkspaces,
}: typeof import('../src/operations/workflows/job-workspaces')) => ({
  createJobWorkspaces: (options: Parameters<typeof createJobWorkspaces>[0]) =>
    createJobWorkspaces({ ...options, clock: jobClock }),
});
