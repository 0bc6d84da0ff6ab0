import type { MembershipWorkflow, MembershipWorkflowInput } from '../../../shared/membership-workflows';
import type { InSubgroup, TelegramId } from '../../../shared/workspace-commands';
import { logFailure } from '../../foundation/observability';

/**
 * Starts a membership workflow and calls one of the callbacks, once. "Committed" means that the backend has changed
 * every membership; the Telegram chats follow in a background job.
 */
async function runMembershipWorkflow(
  input: MembershipWorkflowInput,
  onCommitted?: () => void,
  onFailed?: () => void,
): Promise<MembershipWorkflow> {
  const { membershipWorkflows, account } = window.zulvo;
  let isSettled = false;

  function settle(callback?: () => void): void {
    if (isSettled) return;
    isSettled = true;
    for (const unsubscribe of subscriptions) unsubscribe();
    callback?.();
  }

  function inspect({ input: { requestId, organizationId }, targets, stage }: MembershipWorkflow): void {
    if (requestId !== input.requestId || organizationId !== input.organizationId) return;
    const states = new Set(Object.values(targets));
    const isDecided = !states.has('pending') && !states.has('inflight');
    if (isDecided && states.has('confirmed')) settle(onCommitted);
    else if (isDecided || stage === 'needs_attention') settle(onFailed);
  }

  // Before the start, so that no change falls between it and its answer.
  const subscriptions = [
    membershipWorkflows.onChanged(inspect),
    account.onStateChanged(({ state }) => {
      if (state !== 'active') settle(onFailed);
    }),
  ];
  try {
    const workflow = await membershipWorkflows.start(input);
    inspect(workflow);
    return workflow;
  } catch (error) {
    settle(onFailed);
    throw error;
  }
}

interface Person {
  id: TelegramId;
}

export interface SubgroupMembershipChange extends InSubgroup {
  /** The chats that follow the change in Telegram. */
  chatIds: readonly TelegramId[];
  onMembershipCommitted?(): void;
  /** Also called when the workflow could not start. */
  onMembershipFailed?(): void;
}

async function changeSubgroupMembership(
  action: MembershipWorkflowInput['action'],
  users: readonly Person[],
  {
    organizationId,
    subgroupId,
    chatIds,
    onMembershipCommitted,
    onMembershipFailed,
  }: SubgroupMembershipChange,
): Promise<MembershipWorkflow | undefined> {
  const userIds = users.map(({ id }) => String(id));
  try {
    return await runMembershipWorkflow(
      {
        requestId: crypto.randomUUID(),
        organizationId,
        subgroupId,
        action,
        userIds,
        chatIds: chatIds.map(String),
      },
      onMembershipCommitted,
      onMembershipFailed,
    );
  } catch (error) {
    logFailure('Membership operation could not start', error);
    return undefined;
  }
}

/** Never fails: the outcome arrives through the callbacks. */
export function startSubgroupMembershipAdd(change: SubgroupMembershipChange & { users: readonly Person[] }) {
  return changeSubgroupMembership('add', change.users, change);
}

/** Never fails: the outcome arrives through the callbacks. */
export function removeMemberFromSubgroup(change: SubgroupMembershipChange & { user: Person }) {
  return changeSubgroupMembership('remove', [change.user], change);
}
