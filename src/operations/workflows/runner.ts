import { randomUUID } from 'node:crypto';
import { identityPendingError } from '../../core/account';
import { codedError } from '../../shared/coded-error';
import { Epoch } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import type { BulkMembershipJobInput } from '../../shared/membership-jobs';
import type {
  MembershipTargetState,
  MembershipWorkflow,
  MembershipWorkflowInput,
} from '../../shared/membership-workflows';
import { sliceInto } from '../../shared/slices';
import { CHUNK_SIZE } from '../bulk';
import type { MembershipChatPlan } from '../repair';
import { normalizeWorkflowInput } from './input';
import type { MembershipRules } from './rules';
import type { WorkflowStore } from './store';

const PACING = { minDelayMs: 500, maxDelayMs: 1_500 };

export interface MembershipWorkflowDeps {
  store: WorkflowStore;
  rules: MembershipRules;
  /** The active Telegram user; fails while the account is not active. */
  viewer(): string;
  /** Makes the change at the backend for some of the input's users. */
  mutate(input: MembershipWorkflowInput, userIds: string[]): Promise<unknown>;
  /** Brings the local copy to where it can tell whether a change of unknown outcome was made. */
  reconcile(input: MembershipWorkflowInput): Promise<void>;
  prepare(organizationId: string, chatIds: string[]): Promise<MembershipChatPlan>;
  /** Queues the workflow's job, or returns the one that it has. */
  enqueue(input: BulkMembershipJobInput, workflowId: string): Promise<{ jobId: string }>;
  /** Lets sign-out wait for a launch. */
  track(launch: Promise<void>): void;
}

/** Waits for a step of a launch, and fails when the launch has been stopped meanwhile. */
type Step = <Answer>(work: Promise<Answer>) => Promise<Answer>;

const usersIn = ({ input, targets }: MembershipWorkflow, state: MembershipTargetState) =>
  input.userIds.filter((userId) => targets[userId] === state);

function mark({ targets }: MembershipWorkflow, userIds: string[], state: MembershipTargetState): void {
  for (const userId of userIds) targets[userId] = state;
}

/**
 * Whether the viewer's removal of themselves has gone to the backend. The role that allowed it is gone with it, and
 * perhaps the whole local copy of the workspace, so the rest of the workflow must depend on neither.
 */
function hasLeft({ input, targets, viewerId }: MembershipWorkflow): boolean {
  return input.action === 'remove' && !input.telegramOnly && (targets[viewerId] ?? 'pending') !== 'pending';
}

/**
 * Carries a membership decision to the backend and then hands it to a job for Telegram. Saved before and after every
 * step, so that it goes on after a restart and never repeats blindly what may have been done.
 */
export class MembershipWorkflowRunner {
  private readonly generation = new Epoch();
  private readonly running = new Set<string>();

  constructor(private readonly deps: MembershipWorkflowDeps) {}

  /** Returns the new workflow as first saved, or the one that the request id already has. */
  start(raw: MembershipWorkflowInput): MembershipWorkflow {
    const { store, rules, viewer } = this.deps;
    const input = normalizeWorkflowInput(raw);
    const known = store.findByRequestId(input.requestId);
    if (known && JSON.stringify(known.input) !== JSON.stringify(input))
      throw codedError('REQUEST_ID_CONFLICT');
    if (known) return known;
    rules.assertLoaded(input.organizationId);
    rules.authorize(input);
    const workflow: MembershipWorkflow = {
      id: randomUUID(),
      viewerId: viewer(),
      input,
      chatIds: rules.captureChats(input),
      stage: 'queued',
      targets: {},
      jobId: null,
      error: null,
      updatedAt: 0,
      revision: 0,
    };
    mark(workflow, input.userIds, input.telegramOnly ? 'confirmed' : 'pending');
    store.save(workflow);
    this.launch(structuredClone(workflow));
    return workflow;
  }

  /** Goes on with a workflow that needs attention; any other is returned as it is. */
  retry(id: string): MembershipWorkflow {
    const workflow = this.deps.store.get(id);
    if (!workflow) throw new Error('Operation not found');
    if (workflow.stage !== 'needs_attention') return workflow;
    this.authorize(workflow);
    this.deps.store.save(workflow, { stage: 'queued', error: null });
    this.launch(structuredClone(workflow), true);
    return workflow;
  }

  /** Goes on with every interrupted workflow whose workspace is loaded. */
  resume(): void {
    const { store, rules } = this.deps;
    for (const workflow of store.listUnfinished()) {
      if (hasLeft(workflow) || rules.isReady(workflow.input.organizationId)) this.launch(workflow);
    }
  }

  /** Every launch under way ends after its present step, without writing. */
  stop(): void {
    this.generation.raise();
  }

  private launch(workflow: MembershipWorkflow, isRetry = false): void {
    if (this.running.has(workflow.id)) return;
    this.running.add(workflow.id);
    this.deps.track(this.run(workflow, isRetry));
  }

  private async run(workflow: MembershipWorkflow, isRetry: boolean): Promise<void> {
    const isAlive = this.generation.begin();
    const step: Step = async (work) => {
      const answer = await work;
      if (!isAlive()) throw identityPendingError();
      return answer;
    };
    try {
      this.authorize(workflow);
      await this.settleUncertain(workflow, isRetry, step);
      await this.changeBackend(workflow, step);
      await this.queueJob(workflow, step);
    } catch (error) {
      if (isAlive()) this.askForAttention(workflow, error);
    } finally {
      this.running.delete(workflow.id);
    }
  }

  /** Finds out what became of a chunk without a recorded answer. Only the user's retry sends it again. */
  private async settleUncertain(workflow: MembershipWorkflow, isRetry: boolean, step: Step): Promise<void> {
    const { store, rules, reconcile } = this.deps;
    const uncertain = usersIn(workflow, 'inflight');
    if (uncertain.length === 0) return;
    await step(reconcile(workflow.input));
    const done = uncertain.filter((userId) => rules.holdsFor(workflow.input, userId));
    if (isRetry) mark(workflow, uncertain, 'pending');
    mark(workflow, done, 'confirmed');
    if (!isRetry && done.length < uncertain.length) {
      throw new Error('Remote outcome is uncertain. Review and retry this operation.');
    }
    store.save(workflow);
  }

  private async changeBackend(workflow: MembershipWorkflow, step: Step): Promise<void> {
    const { store, mutate } = this.deps;
    for (const chunk of sliceInto(usersIn(workflow, 'pending'), CHUNK_SIZE)) {
      this.authorize(workflow);
      mark(workflow, chunk, 'inflight');
      store.save(workflow, { stage: 'membership' });
      await step(mutate(workflow.input, chunk));
      mark(workflow, chunk, 'confirmed');
      store.save(workflow, { stage: 'repair' });
    }
  }

  private async queueJob(workflow: MembershipWorkflow, step: Step): Promise<void> {
    const { store, rules, enqueue } = this.deps;
    const { input } = workflow;
    const preflightFailures = input.preflightFailures ?? [];
    if (workflow.chatIds.length + preflightFailures.length === 0) {
      store.save(workflow, { stage: 'completed' });
      return;
    }
    this.authorize(workflow);
    store.save(workflow, { stage: 'repair' });
    const { chatIds, chatTargets, failures, deferred } = await step(this.planChats(workflow));
    if (deferred) throw new Error('Telegram is unavailable. Retry when connected.');
    this.authorize(workflow);
    rules.verifyMembership(input);
    const job: BulkMembershipJobInput = {
      organizationId: input.organizationId,
      subgroupId: input.subgroupId ?? '',
      action: input.action,
      userIds: input.userIds,
      chatIds,
      chatTargets,
      chatFailures: [...failures, ...preflightFailures],
      ...PACING,
    };
    const { jobId } = await step(enqueue(job, workflow.id));
    store.save(workflow, { jobId, stage: 'job_queued', error: null });
  }

  private async planChats(workflow: MembershipWorkflow): Promise<MembershipChatPlan> {
    const { chatIds, input } = workflow;
    if (!hasLeft(workflow)) return this.deps.prepare(input.organizationId, chatIds);
    // Whoever has left can repair nothing there. The job follows upgraded groups by itself.
    return { chatIds, chatTargets: [], failures: [], deferred: false };
  }

  private authorize(workflow: MembershipWorkflow): void {
    if (!hasLeft(workflow)) this.deps.rules.authorize(workflow.input);
  }

  private askForAttention(workflow: MembershipWorkflow, cause: unknown): void {
    try {
      this.deps.store.save(workflow, { stage: 'needs_attention', error: errorMessage(cause) });
    } catch (error) {
      logEvent('warn', 'membership_workflow.save_failed', { error }); // it resumes from its last save
    }
  }
}
