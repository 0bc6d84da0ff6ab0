import type { MembershipWorkflow, MembershipWorkflowInput } from '../../../shared/membership-workflows';

/**
 * Runs a membership workflow. Resolves to the user ids whose membership the backend has changed, while the Telegram
 * chats are updated in a background job; rejects when it has changed none.
 */
export function changeMemberships(change: Omit<MembershipWorkflowInput, 'requestId'>): Promise<string[]> {
  const { membershipWorkflows, account } = window.zulvo;
  const input = { ...change, requestId: crypto.randomUUID() };
  return new Promise((resolve, reject) => {
    const unsubscribe = () => {
      for (const stop of subscriptions) stop();
    };
    function fail(error: unknown): void {
      unsubscribe();
      reject(error);
    }

    function inspect({ input: { requestId }, targets, stage, error }: MembershipWorkflow): void {
      if (requestId !== input.requestId) return;
      const states = Object.values(targets);
      const isDecided = !states.includes('pending') && !states.includes('inflight');
      const changed = Object.keys(targets).filter((userId) => targets[userId] === 'confirmed');
      if (isDecided && changed.length > 0) {
        unsubscribe();
        resolve(changed);
      } else if (isDecided || stage === 'needs_attention') {
        fail(new Error(error ?? 'The membership was not changed'));
      }
    }

    // Subscribed before the start, so that no change is missed between the start and its response.
    const subscriptions = [
      membershipWorkflows.onChanged(inspect),
      account.onStateChanged(({ state }) => {
        if (state !== 'active') fail(new Error('The account was left'));
      }),
    ];
    membershipWorkflows.start(input).then(inspect, fail);
  });
}
