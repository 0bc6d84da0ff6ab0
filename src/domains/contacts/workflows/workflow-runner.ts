import { type AssertCurrent, IdempotentCommandRegistry } from '../../../core/ipc';
import { type Clock, delay, KeyedLanes } from '../../../shared/concurrency';
import type { ContactRecord } from '../../../shared/contact-records';
import type {
  ContactChangeResult,
  ContactWorkflowProgress,
  ContactWorkflowRequest,
  ContactWorkflowResult,
} from '../../../shared/contact-requests';
import { errorMessage, errorName } from '../../../shared/error-text';
import { logEvent } from '../../../shared/log-record';
import { retryDelayMs } from '../../../sync';
import { type ContactWorkflowStep, planSteps } from './steps';

/** The error of the steps that were left out because nobody waits for them any more. */
const ABANDONED = 'CONTACT_WORKFLOW_ABANDONED';
const NOT_CONFIRMED = 'The imported record could not be refreshed. Confirm its state before retrying.';
/** How long one interruption may delay a workflow: the user waits in front of a form that is being saved. */
const MAX_INTERRUPTION_MS = { import: 5 * 60_000, assign: 5 * 60_000, save: 1_000 };

/** Carries out one step; `check` throws once the workflow has been cancelled. */
export type MutateStep = (step: ContactWorkflowStep, check: AssertCurrent) => Promise<ContactChangeResult>;

export interface WorkflowHost {
  mutate: MutateStep;
  /** True for a temporary failure, after which the step can be sent again. */
  isTransient(error: unknown): boolean;
  /** Brings the local copy up to date and reads a contact from it. */
  readAgain(contactId: string): Promise<ContactRecord | null>;
  progress(progress: ContactWorkflowProgress): void;
}

/**
 * Runs the commands that take several mutations: each once, and those of one workspace one after another. One that is
 * interrupted lets the others go first.
 */
export class ContactWorkflowRunner {
  private readonly commands = new IdempotentCommandRegistry();
  private readonly runs = new Map<string, Run>();
  private lanes = new KeyedLanes();

  constructor(private readonly clock: Clock) {}

  /** A step that fails is listed in the result; only a malformed request or a change of account fails the run. */
  run(request: ContactWorkflowRequest, host: WorkflowHost): Promise<ContactWorkflowResult> {
    const steps = planSteps(request);
    return this.commands.run(request.requestId, request, async (check) => {
      const run = new Run(request, steps, host, check, this.clock);
      this.runs.set(request.requestId, run);
      try {
        while (!(await this.lanes.run(request.organizationId, () => run.goOn()))) await run.pause();
        return run.result;
      } finally {
        this.runs.delete(request.requestId);
      }
    });
  }

  /** The user has left the dialog: the workflow ends where it would have to wait. What it has done stays. */
  abandon(requestId: string): void {
    this.runs.get(requestId)?.abandon();
  }

  /** Makes running workflows fail at their next check; new ones do not wait for them. */
  reset(): void {
    this.commands.reset();
    this.lanes = new KeyedLanes();
  }
}

/** One workflow, which is taken up again after each interruption. */
class Run {
  private readonly contacts = new Map<string, ContactRecord>();
  private readonly succeeded: string[] = [];
  private readonly failures: ContactWorkflowResult['failures'] = [];
  private completed = 0;
  private isCopyBehind = false;
  /** When the current interruption began; null without one. */
  private interruptedMs: number | null = null;
  /** How often the present step was interrupted. */
  private interruptions = 0;
  private readonly abandonment = new AbortController();

  constructor(
    private readonly request: ContactWorkflowRequest,
    private readonly steps: readonly ContactWorkflowStep[],
    private readonly host: WorkflowHost,
    private readonly check: AssertCurrent,
    private readonly clock: Clock,
  ) {}

  get result(): ContactWorkflowResult {
    const { contacts, succeeded, failures } = this;
    return { contacts: [...contacts.values()], succeeded, failures };
  }

  abandon(): void {
    this.abandonment.abort();
  }

  /** Edits are discarded by closing their form; what else was begun goes on until it is interrupted. */
  private get isAbandoned(): boolean {
    const mayEnd = this.request.kind === 'save' || this.interruptedMs !== null;
    return mayEnd && this.abandonment.signal.aborted;
  }

  /** Waits until the interrupted step can be sent again. */
  pause(): Promise<void> {
    return delay(this.clock, retryDelayMs(this.interruptions - 1), this.abandonment.signal);
  }

  /** Takes the remaining steps. Returns false if one was interrupted; it is idempotent and can be sent again. */
  async goOn(): Promise<boolean> {
    const { request, steps, failures } = this;
    this.check();
    if (this.isAbandoned) this.dropRemaining();
    if (this.interruptedMs === null) this.report('running');
    while (this.completed < steps.length) {
      const isSettled = await this.take(steps[this.completed]!);
      if (isSettled) this.completed += 1;
      this.report('running');
      if (!isSettled) return false;
      this.interruptions = 0;
      if (request.kind === 'save' && failures.length > 0) break;
    }
    if (request.kind === 'save' && this.isCopyBehind) {
      const contact = await this.host.readAgain(request.contactId);
      this.check();
      if (contact) this.contacts.set(contact.id, contact);
    }
    this.report(failures.length > 0 ? 'needs_attention' : 'completed');
    return true;
  }

  private dropRemaining(): void {
    for (const step of this.steps.slice(this.completed)) this.fail(step, ABANDONED);
    this.completed = this.steps.length;
  }

  /** Returns false if the step was interrupted. */
  private async take(step: ContactWorkflowStep): Promise<boolean> {
    try {
      const result = await this.host.mutate(step, this.check);
      this.check();
      this.interruptedMs = null;
      this.isCopyBehind ||= result.discarded === true;
      for (const contact of result.contacts ?? []) this.contacts.set(contact.id, contact);
      this.settle(step, result);
    } catch (error) {
      this.check();
      if (this.isInterruptedBy(error)) return false;
      this.fail(step, errorMessage(error));
    }
    return true;
  }

  private isInterruptedBy(error: unknown): boolean {
    if (!this.host.isTransient(error)) {
      this.interruptedMs = null;
      return false;
    }
    this.interruptions += 1;
    this.interruptedMs ??= this.clock.now();
    return this.clock.now() - this.interruptedMs < MAX_INTERRUPTION_MS[this.request.kind];
  }

  private fail({ keys }: ContactWorkflowStep, error: string): void {
    for (const key of keys) this.failures.push({ key, error });
  }

  private settle({ keys }: ContactWorkflowStep, { events }: ContactChangeResult): void {
    // The answer lists everybody who was imported; the local copy may be incomplete during a reload.
    const imported = new Set(
      events.map(({ bundle, sharedCore }) => (bundle?.sharedCore ?? sharedCore)?.telegramUserId),
    );
    for (const key of keys) {
      if (this.request.kind !== 'import' || imported.has(key)) this.succeeded.push(key);
      else this.failures.push({ key, error: NOT_CONFIRMED });
    }
  }

  private report(status: ContactWorkflowProgress['status']): void {
    const { requestId, organizationId, kind } = this.request;
    const { completed, steps, failures } = this;
    this.check();
    try {
      this.host.progress({
        requestId,
        organizationId,
        kind,
        completed,
        total: steps.length,
        status,
        isInterrupted: this.interruptedMs !== null,
        failed: failures.length,
      });
    } catch (error) {
      logEvent('warn', 'contacts.progress_not_sent', { errorName: errorName(error) });
    }
  }
}
