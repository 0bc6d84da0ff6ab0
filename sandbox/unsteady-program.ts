import { rmSync, writeFileSync } from 'node:fs';
import { vi } from 'vitest';
import { getDb } from '../src/services/sqlite';
import type { MembershipWorkflowInput } from '../src/shared/membership-workflows';
import { readOrgSyncState } from '../src/sync';
import type { Stage } from './in-process';
import { areJobsQuiet, jobClock } from './job-clock';
import { organizationId, type Session, startSession } from './workspace-session';
import type { createRandom } from './world/random';

/** The shortest pause between two requests: a step never starts two. */
const STEP_MS = 500;

/** The program on one profile, with power cuts while requests are in progress. */
export class UnsteadyProgram {
  session!: Session;
  cuts = 0;
  /** Makes the backend refuse the next request. */
  isRefusing = false;
  /** The requests that have taken effect, whether or not the program got the answer. */
  readonly done: string[] = [];
  private readonly profile: string;
  /** The workspace on the screen. */
  private openId = organizationId;
  /** The database as the last cut left it, until the program is started again. */
  private remains: { path: string; bytes: Buffer } | null = null;

  constructor(
    private readonly stage: Stage,
    private readonly random: ReturnType<typeof createRandom>,
  ) {
    this.profile = stage.newProfile();
  }

  async start(): Promise<void> {
    this.session = await startSession(this.stage, this.profile);
    await this.session.open(this.openId);
    await jobClock.advance(50); // the first pump takes up what was running
  }

  /** Quits once nothing is on its way: a cut after that would bring back a database from before the next start. */
  async quit(): Promise<void> {
    await this.until(areJobsQuiet);
    await this.session.quit();
  }

  /** Shows the workspace, and waits until it is up to date. */
  async open(id: string): Promise<void> {
    this.openId = id;
    await this.until(async () => {
      await this.session.open(id);
      return readOrgSyncState(getDb(), id)?.status === 'SYNCED';
    });
  }

  /** Passes a request on, or cuts the power before or after it has taken effect. */
  async pass<Answer>(request: string, risk: number, proceed: () => Promise<Answer>): Promise<Answer> {
    if (this.remains) throw new Error('The sender is dead');
    if (this.isRefusing) {
      this.isRefusing = false;
      throw new Error('Not now');
    }
    const isCut = this.random.chance(risk);
    if (isCut && this.random.chance(0.5)) return this.cutPower();
    const answer = proceed();
    await answer.then(
      () => this.done.push(request),
      () => {}, // the program gets the refusal
    );
    return isCut ? this.cutPower() : answer;
  }

  private cutPower(): never {
    const db = getDb();
    this.cuts += 1;
    this.remains ??= { path: db.name, bytes: db.serialize() };
    throw new Error('The power is cut');
  }

  /**
   * Waits for the condition, and restarts the program after every cut, without what it wrote after the cut.
   */
  async until(condition: () => Promise<boolean> | boolean): Promise<void> {
    for (;;) {
      let failure: unknown;
      const isMet = async () =>
        this.remains !== null ||
        (await Promise.resolve(condition()).catch((error) => {
          failure = error; // as long as a cut or a refusal lasts
          return false;
        })) ||
        this.remains !== null;
      await vi.waitUntil(isMet, { interval: 2, timeout: 30_000 }).catch((error) => {
        throw failure ?? error;
      });
      if (!this.remains) return;
      await this.session.quit();
      const { path, bytes } = this.remains;
      for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true });
      writeFileSync(path, bytes);
      this.remains = null;
      await this.start();
    }
  }

  /** Sends the request as a page that can't know what was saved, and retries as a user would. */
  decide(input: MembershipWorkflowInput): Promise<void> {
    return this.until(async () => {
      const { id, stage } = await this.session.ask('membershipWorkflow:start', input);
      if (stage === 'needs_attention' && !this.remains) {
        await this.session.ask('membershipWorkflow:retry', id);
      }
      return stage === 'job_queued' || stage === 'completed';
    });
  }

  /**
   * Makes a decision that the backend refuses, without a retry. Returns its id. It stands all the same if the test has
   * scripted a lost answer for it.
   */
  async decideInVain(input: MembershipWorkflowInput): Promise<string> {
    this.isRefusing = true;
    const { id } = await this.session.ask('membershipWorkflow:start', input);
    const readStage = async () => (await this.session.ask('membershipWorkflow:get', id))?.stage;
    const resting: unknown[] = ['needs_attention', 'job_queued', 'completed'];
    await vi.waitUntil(async () => resting.includes(await readStage()));
    this.isRefusing = false;
    return id;
  }

  /** Presses "Retry operation" on an old card until it has nothing more to do. */
  retryOld(id: string): Promise<void> {
    return this.until(async () => {
      const { stage } = await this.session.ask('membershipWorkflow:retry', id);
      return stage === 'job_queued' || stage === 'completed';
    });
  }

  /** Lets the jobs work for so many steps, or until they have nothing left to do. */
  async work(steps: number): Promise<void> {
    const hasWork = () =>
      getDb().prepare("SELECT 1 FROM td_bulk_membership_tasks WHERE status = 'pending'").get() !== undefined;
    await this.until(areJobsQuiet);
    for (let step = 0; step < steps && hasWork(); step++) {
      await jobClock.advance(STEP_MS);
      await this.until(areJobsQuiet);
    }
  }
}
