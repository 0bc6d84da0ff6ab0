import { randomUUID } from 'node:crypto';
import { identityPendingError } from '../../core/account';
import { codedError } from '../../shared/coded-error';
import { Epoch } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { BulkMembershipJobInput } from '../../shared/membership-jobs';
import type {
  MembershipTargetState,
  MembershipWorkflow,
  MembershipWorkflowInput,
  MembershipWorkflowStage,
} from '../../shared/membership-workflows';
import { GraphqlRequestError } from '../../sync';
import { CHUNK_SIZE } from '../bulk';
import { failureText } from '../failure-text';
import type { MembershipChatPlan } from '../repair';
import { normalizeWorkflowInput } from './input';
import type { MembershipRules } from './rules';
import type { WorkflowStore } from './store';

/** The error that the job reports for people who were left out, by action. */
const LEFT_OUT = {
  add: 'No longer belongs here, so nothing was changed in Telegram.',
  remove: 'Belongs here again, so nothing was changed in Telegram.',
};

const CHAT_LEFT = 'This chat is no longer there, so nothing was changed in it.';

const TOO_OLD =
  'The workspace has been loaded anew since, so it is not known whether somebody has decided otherwise. Please dismiss this and decide again.';

const restingStages: ReadonlySet<MembershipWorkflowStage> = new Set([
  'job_queued',
  'completed',
  'needs_attention',
]);

export interface MembershipWorkflowDeps {
  store: WorkflowStore;
  rules: MembershipRules;
  /** The active Telegram user; fails while the account is not active. */
  viewer(): string;
  /** Makes the change at the backend for some of the input's users. */
  mutate(input: MembershipWorkflowInput, userIds: string[]): Promise<unknown>;
  /** Returns the names of a decision's subgroup and people. */
  describe(input: MembershipWorkflowInput): Pick<MembershipWorkflow, 'subgroupName' | 'people'>;
  now(): number;
  /** Whether the workspace is open, which is required to find out whether a change was made. */
  canReconcile(organizationId: string): boolean;
  /** Whether the user no longer has the workspace. */
  isGone(organizationId: string): boolean;
  /** Brings the latest changes of a workspace into the local copy, or fails. */
  refresh(organizationId: string): Promise<void>;
  /** Fails unless the local copy, once refreshed, shows whether a change of unknown outcome was made. */
  reconcile(input: MembershipWorkflowInput): Promise<void>;
  prepare(organizationId: string, chatIds: string[]): Promise<MembershipChatPlan>;
  /** Queues the workflow's job, or returns the existing one. */
  enqueue(input: BulkMembershipJobInput, workflowId: string): Promise<{ jobId: string }>;
  /** Makes sign-out wait for a launch. */
  track(launch: Promise<void>): void;
}

/** A decision is new only at its start: afterwards somebody else may have decided otherwise. */
type Cause = 'start' | 'resume' | 'retry';

/** Waits for a step of a launch, and fails when the launch has been stopped meanwhile. */
type Step = <Answer>(work: Promise<Answer>) => Promise<Answer>;

const usersIn = ({ input, targets }: MembershipWorkflow, state: MembershipTargetState) =>
  input.userIds.filter((userId) => targets[userId] === state);

function mark({ targets }: MembershipWorkflow, userIds: string[], state: MembershipTargetState): void {
  for (const userId of userIds) targets[userId] = state;
}

/**
 * Whether the viewer's removal of themselves was sent to the backend. It also ends the role that allowed it,
 * and may delete the local copy of the workspace, so the rest of the workflow must depend on neither.
 */
function hasLeft({ input, targets, viewerId }: MembershipWorkflow): boolean {
  const state = targets[viewerId];
  return input.action === 'remove' && !input.telegramOnly && (state === 'inflight' || state === 'confirmed');
}

/** The backend has answered without making the change. */
const isRefusal = (error: unknown) =>
  error instanceof GraphqlRequestError && Boolean(error.graphqlErrors?.length);

/**
 * Sends a membership decision to the backend and then hands it to a job for Telegram. Its
 * state is saved before and after every step, so that it continues after a restart and never
 * blindly repeats a step that may have been done.
 */
export class MembershipWorkflowRunner {
  private readonly generation = new Epoch();
  private readonly running = new Set<string>();

  constructor(private readonly deps: MembershipWorkflowDeps) {}

  /** Returns the new workflow as first saved, or the one that the request id already has. */
  start(raw: MembershipWorkflowInput): MembershipWorkflow {
    const { store, rules, viewer, describe, now } = this.deps;
    const input = normalizeWorkflowInput(raw);
    const known = store.findByRequestId(input.requestId);
    if (known && JSON.stringify(known.input) !== JSON.stringify(input))
      throw codedError('REQUEST_ID_CONFLICT');
    if (known) return known;
    rules.assertLoaded(input.organizationId);
    rules.authorize(input);
    const confirmed = input.telegramOnly ? rules.confirmedUsers(input) : [];
    const workflow: MembershipWorkflow = {
      id: randomUUID(),
      viewerId: viewer(),
      input,
      chatIds: rules.captureChats(input),
      stage: 'queued',
      targets: {},
      jobId: null,
      error: null,
      ...describe(input),
      startedAt: now(),
      joinedAt: input.action === 'remove' ? rules.joinedAt(input, input.userIds[0] ?? '') : null,
      dismissedAt: null,
      updatedAt: 0,
      revision: 0,
    };
    mark(workflow, input.userIds, input.telegramOnly ? 'withdrawn' : 'pending');
    mark(workflow, confirmed, 'confirmed');
    store.save(workflow);
    this.launch(structuredClone(workflow), 'start');
    return workflow;
  }

  /** Continues a workflow that needs attention; any other is returned unchanged. */
  retry(id: string): MembershipWorkflow {
    const workflow = this.deps.store.get(id);
    if (!workflow) throw new Error('Operation not found');
    if (workflow.stage !== 'needs_attention') return workflow;
    const { store, rules } = this.deps;
    if (rules.isLoaded(workflow.input.organizationId) && !hasLeft(workflow)) rules.authorize(workflow.input);
    store.save(workflow, { stage: 'queued', error: null });
    this.launch(structuredClone(workflow), 'retry');
    return workflow;
  }

  /** Removes a workflow that is no longer running from the reports; any other stays listed. */
  dismiss(id: string): void {
    const { store, now } = this.deps;
    const workflow = store.get(id);
    if (workflow && restingStages.has(workflow.stage)) store.save(workflow, { dismissedAt: now() });
  }

  /**
   * Continues every interrupted workflow whose workspace is loaded; if an outcome is unknown, the
   * workspace must also be open.
   */
  resume(): void {
    const { store, rules, canReconcile, isGone } = this.deps;
    for (const workflow of store.listUnfinished()) {
      const { organizationId } = workflow.input;
      const isCertain = usersIn(workflow, 'inflight').length === 0;
      const canGoOn = rules.isReady(organizationId) && (isCertain || canReconcile(organizationId));
      // In a workspace that is gone it fails, so that it can be dismissed.
      if (canGoOn || hasLeft(workflow) || isGone(organizationId)) this.launch(workflow, 'resume');
    }
  }

  /** Every running launch ends after its current step, without writing. */
  stop(): void {
    this.generation.raise();
  }

  private launch(workflow: MembershipWorkflow, cause: Cause): void {
    if (this.running.has(workflow.id)) return;
    this.running.add(workflow.id);
    this.deps.track(this.run(workflow, cause));
  }

  private async run(workflow: MembershipWorkflow, cause: Cause): Promise<void> {
    const isAlive = this.generation.begin();
    const step: Step = async (work) => {
      const answer = await work;
      if (!isAlive()) throw identityPendingError();
      return answer;
    };
    try {
      if (cause !== 'start' && !(await this.refresh(workflow, cause, step))) return;
      await this.authorize(workflow, step);
      await this.settleUncertain(workflow, cause === 'retry', step);
      if (cause !== 'start') this.assertNothingMissed(workflow);
      await this.changeBackend(workflow, step);
      await this.queueJob(workflow, step);
    } catch (error) {
      if (isAlive()) this.askForAttention(workflow, error);
    } finally {
      this.running.delete(workflow.id);
    }
  }

  /** Learns what has been decided since. Returns false when the workflow has to wait for a connection. */
  private async refresh({ input }: MembershipWorkflow, cause: Cause, step: Step): Promise<boolean> {
    const { isGone, refresh, viewer } = this.deps;
    const isDeparture = !input.subgroupId && input.userIds.includes(viewer());
    if (isDeparture || isGone(input.organizationId)) return true;
    const refreshed = refresh(input.organizationId).then(
      () => true,
      (error) => {
        if (cause === 'retry') throw error;
        return false; // the next event resumes it
      },
    );
    return step(refreshed);
  }

  /**
   * Finds out whether a chunk without a recorded answer was applied. Only the user's retry sends it again.
   */
  private async settleUncertain(workflow: MembershipWorkflow, isRetry: boolean, step: Step): Promise<void> {
    const { store, rules, reconcile } = this.deps;
    const { input } = workflow;
    if (usersIn(workflow, 'inflight').length === 0) return;
    await step(reconcile(input));
    // Whoever was added again since had been removed, so the removal was made.
    const isDone = (userId: string) =>
      rules.holdsFor(input, userId) || (!input.subgroupId && rules.wasReversed(workflow, userId));
    mark(workflow, usersIn(workflow, 'inflight').filter(isDone), 'confirmed');
    this.yieldToLaterDecisions(workflow, usersIn(workflow, 'inflight'));
    const undone = usersIn(workflow, 'inflight');
    if (undone.length > 0 && !isRetry) {
      throw new Error('Remote outcome is uncertain. Review and retry this operation.');
    }
    mark(workflow, undone, 'pending');
    store.save(workflow);
  }

  /** Excludes people about whom the opposite was decided since; returns those in another workflow. */
  private yieldToLaterDecisions(workflow: MembershipWorkflow, userIds: string[]): Set<string> {
    const { store, rules } = this.deps;
    const overruled = store.findOverruled(workflow);
    const isOver = (userId: string) => overruled.has(userId) || rules.wasReversed(workflow, userId);
    mark(workflow, userIds.filter(isOver), 'withdrawn');
    return overruled;
  }

  private assertNothingMissed(workflow: MembershipWorkflow): void {
    const { rules } = this.deps;
    this.yieldToLaterDecisions(workflow, usersIn(workflow, 'pending'));
    const isUnclear = (userId: string) => rules.mayHaveBeenReversed(workflow, userId);
    if (usersIn(workflow, 'pending').some(isUnclear)) throw new Error(TOO_OLD);
  }

  private async changeBackend(workflow: MembershipWorkflow, step: Step): Promise<void> {
    const { store } = this.deps;
    for (;;) {
      const next = usersIn(workflow, 'pending').slice(0, CHUNK_SIZE);
      if (next.length === 0) return;
      await this.authorize(workflow, step);
      this.yieldToLaterDecisions(workflow, next);
      const chunk = next.filter((userId) => workflow.targets[userId] === 'pending');
      if (chunk.length === 0) continue;
      mark(workflow, chunk, 'inflight');
      store.save(workflow, { stage: 'membership' });
      const isDone = await this.changeChunk(workflow, chunk, step);
      mark(workflow, usersIn(workflow, 'inflight'), isDone ? 'confirmed' : 'pending');
      store.save(workflow, { stage: 'repair' });
    }
  }

  /** Returns false if the backend refused the chunk because of people who left; they are removed from it. */
  private async changeChunk(workflow: MembershipWorkflow, chunk: string[], step: Step): Promise<boolean> {
    const { mutate, refresh, rules } = this.deps;
    const { organizationId } = workflow.input;
    try {
      await step(mutate(workflow.input, chunk));
      return true;
    } catch (error) {
      if (!isRefusal(error) || hasLeft(workflow)) throw error;
      await step(refresh(organizationId));
      if (chunk.every((userId) => rules.holdsFor(workflow.input, userId))) return true;
      const gone = chunk.filter((userId) => !rules.isInWorkspace(organizationId, userId));
      if (gone.length === 0) throw error;
      mark(workflow, gone, 'withdrawn');
      return false;
    }
  }

  private async queueJob(workflow: MembershipWorkflow, step: Step): Promise<void> {
    const { store, rules, enqueue } = this.deps;
    const { input } = workflow;
    const goneChatIds = (input.chatIds ?? []).filter((chatId) => !workflow.chatIds.includes(chatId));
    const knownFailures = [
      ...(input.preflightFailures ?? []),
      ...goneChatIds.map((chatId) => ({ chatId, errorCode: 'membership_changed', errorMessage: CHAT_LEFT })),
    ];
    if (workflow.chatIds.length + knownFailures.length === 0) {
      store.save(workflow, { stage: 'completed' });
      return;
    }
    await this.authorize(workflow, step);
    store.save(workflow, { stage: 'repair' });
    const { chatIds, chatTargets, failures, deferred } = await step(this.planChats(workflow));
    if (deferred) throw new Error('Telegram is unavailable. Retry when connected.');
    await this.authorize(workflow, step);
    // Who was removed from the workspace may be back without belonging to each chat: there the job decides.
    const overruled = input.subgroupId
      ? this.yieldToLaterDecisions(workflow, input.userIds)
      : new Set<string>();
    const hasChanged = (userId: string) => Boolean(input.subgroupId) && !rules.holdsFor(input, userId);
    mark(workflow, usersIn(workflow, 'confirmed').filter(hasChanged), 'withdrawn');
    const userIds = usersIn(workflow, 'confirmed');
    if (userIds.length === 0) {
      store.save(workflow, { stage: 'completed', error: null });
      return;
    }
    const leftOut = usersIn(workflow, 'withdrawn').filter((userId) => !overruled.has(userId));
    const job: BulkMembershipJobInput = {
      organizationId: input.organizationId,
      subgroupId: input.subgroupId ?? '',
      action: input.action,
      userIds,
      chatIds,
      chatTargets,
      chatFailures: [...failures, ...knownFailures],
      userFailures: leftOut.map((userId) => ({
        userId,
        errorCode: 'membership_changed',
        errorMessage: LEFT_OUT[input.action],
      })),
    };
    const { jobId } = await step(enqueue(job, workflow.id));
    store.save(workflow, { jobId, stage: 'job_queued', error: null });
  }

  private async planChats(workflow: MembershipWorkflow): Promise<MembershipChatPlan> {
    const { chatIds, input } = workflow;
    if (!hasLeft(workflow)) return this.deps.prepare(input.organizationId, chatIds);
    // A viewer who has left can't repair chats there. The job follows upgraded groups by itself.
    return { chatIds, chatTargets: [], failures: [], deferred: false };
  }

  /** Fails unless the viewer may make the change. Afterwards the copy of the workspace is whole. */
  private async authorize(workflow: MembershipWorkflow, step: Step): Promise<void> {
    const { isGone, refresh, rules } = this.deps;
    const { organizationId } = workflow.input;
    if (hasLeft(workflow)) return;
    while (!rules.isLoaded(organizationId) && !isGone(organizationId)) await step(refresh(organizationId));
    rules.authorize(workflow.input);
  }

  private askForAttention(workflow: MembershipWorkflow, cause: unknown): void {
    try {
      this.deps.store.save(workflow, { stage: 'needs_attention', error: failureText(cause) });
    } catch (error) {
      logEvent('warn', 'membership_workflow.save_failed', { error }); // it resumes from its last save
    }
  }
}
