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

const NOT_CONFIRMED = 'The imported record could not be refreshed. Confirm its state before retrying.';
/** How long one interruption may delay a workflow: the user waits in front of a form that is being saved. */
const LONGEST_INTERRUPTION_MS = { import: 5 * 60_000, assign: 5 * 60_000, save: 1_000 };

/** Carries out one step; `check` throws once the workflow has been cancelled. */
export type MutateStep = (step: ContactWorkflowStep, check: AssertCurrent) => Promise<ContactChangeResult>;

export interface WorkflowHost {
  mutate: MutateStep;
  /** True for a temporary failure, after which the step can be sent again. */
  isPassing(error: unknown): boolean;
  /** Brings the local copy up to date and reads a contact from it. */
  readAgain(contactId: string): Promise<ContactRecord | null>;
  progress(progress: ContactWorkflowProgress): void;
}

/** Runs the commands that take several mutations: each once, and those of one workspace one after another. */
export class ContactWorkflowRunner {
  private readonly commands = new IdempotentCommandRegistry();
  private lanes = new KeyedLanes();

  constructor(private readonly clock: Clock) {}

  /** A step that fails is listed in the result; only a malformed request or a change of account fails the run. */
  run(request: ContactWorkflowRequest, host: WorkflowHost): Promise<ContactWorkflowResult> {
    const steps = planSteps(request);
    return this.commands.run(request.requestId, request, (check) =>
      this.lanes.run(request.organizationId, () => new Run(request, steps, host, check, this.clock).finish()),
    );
  }

  /** Makes running workflows fail at their next check; new ones do not wait for them. */
  reset(): void {
    this.commands.reset();
    this.lanes = new KeyedLanes();
  }
}

/** One running workflow. */
class Run {
  private readonly contacts = new Map<string, ContactRecord>();
  private readonly succeeded: string[] = [];
  private readonly failures: ContactWorkflowResult['failures'] = [];
  private completed = 0;
  /** When the current interruption began; null without one. */
  private interruptedMs: number | null = null;

  constructor(
    private readonly request: ContactWorkflowRequest,
    private readonly steps: readonly ContactWorkflowStep[],
    private readonly host: WorkflowHost,
    private readonly check: AssertCurrent,
    private readonly clock: Clock,
  ) {}

  async finish(): Promise<ContactWorkflowResult> {
    const { request, contacts, succeeded, failures } = this;
    let isCopyBehind = false;
    this.report('running');
    for (const step of this.steps) {
      try {
        const result = await this.mutate(step);
        this.check();
        isCopyBehind ||= result.discarded === true;
        for (const contact of result.contacts ?? []) contacts.set(contact.id, contact);
        this.settle(step, result);
      } catch (error) {
        this.check();
        for (const key of step.keys) failures.push({ key, error: errorMessage(error) });
      }
      this.completed += 1;
      this.report('running');
      if (request.kind === 'save' && failures.length > 0) break;
    }
    if (request.kind === 'save' && isCopyBehind) {
      const contact = await this.host.readAgain(request.contactId);
      this.check();
      if (contact) contacts.set(contact.id, contact);
    }
    this.report(failures.length > 0 ? 'needs_attention' : 'completed');
    return { contacts: [...contacts.values()], succeeded, failures };
  }

  /** Steps are idempotent, so an interrupted one is repeated until the interruption is over. */
  private async mutate(step: ContactWorkflowStep): Promise<ContactChangeResult> {
    for (let attempt = 0; ; attempt++) {
      try {
        const result = await this.host.mutate(step, this.check);
        this.interruptedMs = null;
        return result;
      } catch (error) {
        this.check();
        if (!this.host.isPassing(error)) {
          this.interruptedMs = null;
          throw error;
        }
        this.interruptedMs ??= this.clock.now();
        if (this.clock.now() - this.interruptedMs >= LONGEST_INTERRUPTION_MS[this.request.kind]) throw error;
        this.report('running');
        await delay(this.clock, retryDelayMs(attempt));
        this.check();
      }
    }
  }

  private settle({ keys }: ContactWorkflowStep, { events }: ContactChangeResult): void {
    // The answer lists everybody whom the backend has imported; the
    // local copy may be incomplete during a reload.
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
