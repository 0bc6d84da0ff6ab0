import { type AssertCurrent, IdempotentCommandRegistry } from '../../../core/ipc';
import { KeyedLanes } from '../../../shared/concurrency';
import type { ContactRecord } from '../../../shared/contact-records';
import type {
  ContactChangeResult,
  ContactWorkflowProgress,
  ContactWorkflowRequest,
  ContactWorkflowResult,
} from '../../../shared/contact-requests';
import { errorMessage, errorName } from '../../../shared/error-text';
import { logEvent } from '../../../shared/log-record';
import { type ContactWorkflowStep, planSteps } from './steps';

const DISCARDED = 'Projection changed; refresh to confirm the saved state.';
const NOT_REFRESHED = 'The imported record could not be refreshed. Confirm its state before retrying.';

/** Carries out one step; `check` fails once the workflow is no longer wanted. */
export type MutateStep = (step: ContactWorkflowStep, check: AssertCurrent) => Promise<ContactChangeResult>;
type ReportProgress = (progress: ContactWorkflowProgress) => void;

/** Runs the commands that take several mutations: each once, and those of one workspace one after another. */
export class ContactWorkflowRunner {
  private readonly commands = new IdempotentCommandRegistry();
  private lanes = new KeyedLanes();

  /** A step that fails is listed in the result; only a malformed request or a change of account fails the run. */
  run(
    request: ContactWorkflowRequest,
    mutate: MutateStep,
    progress: ReportProgress,
  ): Promise<ContactWorkflowResult> {
    const steps = planSteps(request);
    return this.commands.run(request.requestId, request, (check) =>
      this.lanes.run(request.organizationId, () => runSteps(request, steps, { mutate, progress, check })),
    );
  }

  /** Lets running workflows fail at their next check; new ones do not wait for them. */
  reset(): void {
    this.commands.reset();
    this.lanes = new KeyedLanes();
  }
}

async function runSteps(
  { requestId, organizationId, kind }: ContactWorkflowRequest,
  steps: readonly ContactWorkflowStep[],
  { mutate, progress, check }: { mutate: MutateStep; progress: ReportProgress; check: AssertCurrent },
): Promise<ContactWorkflowResult> {
  const contacts = new Map<string, ContactRecord>();
  const succeeded: string[] = [];
  const failures: ContactWorkflowResult['failures'] = [];
  let completed = 0;
  const report = (status: ContactWorkflowProgress['status']) => {
    check();
    try {
      progress({
        requestId,
        organizationId,
        kind,
        completed,
        total: steps.length,
        status,
        failed: failures.length,
      });
    } catch (error) {
      logEvent('warn', 'contacts.progress_not_sent', { errorName: errorName(error) });
    }
  };

  report('running');
  for (const step of steps) {
    try {
      const result = await mutate(step, check);
      check();
      if (result.discarded) throw new Error(DISCARDED);
      const changed = result.contacts ?? [];
      for (const contact of changed) contacts.set(contact.id, contact);
      for (const key of step.keys) {
        const isConfirmed = kind !== 'import' || changed.some(({ telegramUserId }) => telegramUserId === key);
        if (isConfirmed) succeeded.push(key);
        else failures.push({ key, error: NOT_REFRESHED });
      }
    } catch (error) {
      check();
      for (const key of step.keys) failures.push({ key, error: errorMessage(error) });
    }
    completed += 1;
    report('running');
    if (kind === 'save' && failures.length > 0) break;
  }
  report(failures.length > 0 ? 'needs_attention' : 'completed');
  return { contacts: [...contacts.values()], succeeded, failures };
}
