/** How the reports drawer opens and scrolls in the real window, over a huge job against a small one. */
import type * as Sandbox from '../sandbox/launch';
import type { BulkMembershipJobInput } from '../src/shared/membership-jobs';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const ROUNDS = 9;
const CHATS = 100;
const FEW_PEOPLE = 2;
const MANY_PEOPLE = 2_000;

interface JobBridge {
  createBulkMembershipJob(input: BulkMembershipJobInput): Promise<{ jobId: string }>;
  pauseBulkMembershipJob(job: { jobId: string }): Promise<void>;
}

export async function run(): Promise<BenchResult[]> {
  const sandbox = await loadSandbox();
  const stages = [await openResults(sandbox, FEW_PEOPLE), await openResults(sandbox, MANY_PEOPLE)] as const;
  try {
    // Side by side: a machine that is busy for a while slows both.
    for (let round = 0; round < ROUNDS; round += 1) {
      for (const stage of stages) await stage.measure();
    }
    const [few, many] = stages.map(({ rounds }) => ({
      opening: median(rounds.map(({ opening }) => opening)),
      scrolling: median(rounds.map(({ scrolling }) => scrolling)),
    })) as [Round, Round];
    return (['opening', 'scrolling'] as const).map((what) =>
      limited(
        `${what} the results of 200,000 assignments, against 200`,
        many[what] / few[what],
        'x',
        1.5,
        few[what],
      ),
    );
  } finally {
    for (const stage of stages) await stage.close();
  }
}

interface Round {
  opening: number;
  scrolling: number;
}

/** Starts the program and leaves it with the results of a job for so many people open. */
async function openResults(sandbox: typeof Sandbox, people: number) {
  const world = await sandbox.createOutside({ world: { workspaceSizes: [12] } });
  const app = await sandbox.launchApp({ world });
  const { page } = app;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await app.signIn();
  await button('Open workspace notifications').waitFor();
  await page.evaluate(createPausedJob, {
    organizationId: 'workspace-1',
    subgroupId: '',
    action: 'add' as const,
    userIds: Array.from({ length: people }, (_, index) => 500_000_000 + index),
    chatIds: Array.from({ length: CHATS }, (_, index) => -1_001_500_000_000 - index),
  });
  await button(/^Open operation reports/).click();
  await button('View details').click();
  await button('All results').click();

  const rounds: Round[] = [];
  return {
    rounds,
    async measure() {
      await button('Close reports').click();
      rounds.push(await button(/^Open operation reports/).evaluate(openAndScroll));
    },
    async close() {
      await app.kill();
      await world.close();
    },
  };
}

/** Runs in the page. */
async function createPausedJob(input: BulkMembershipJobInput): Promise<void> {
  const jobs = (window as unknown as { zulvo: { chats: { projection: JobBridge } } }).zulvo.chats.projection;
  const { jobId } = await jobs.createBulkMembershipJob(input);
  await jobs.pauseBulkMembershipJob({ jobId });
}

/** Runs in the page: the time until the first row, and that of thirty frames of scrolling. */
async function openAndScroll(opener: HTMLElement): Promise<Round> {
  const start = performance.now();
  opener.click();
  while (!document.querySelector('[role=dialog] [data-index]')) await new Promise(requestAnimationFrame);
  const opened = performance.now();
  for (let frame = 0; frame < 30; frame += 1) {
    document.querySelector('[role=dialog] [data-virtuoso-scroller]')?.scrollBy(0, 150);
    await new Promise(requestAnimationFrame);
  }
  return { opening: opened - start, scrolling: performance.now() - opened };
}
