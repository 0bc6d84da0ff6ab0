import type { MembershipWorkflow, MembershipWorkflowInput } from '../../../shared/membership-workflows';

/**
 * Runs a membership workflow. Resolves once the backend has changed the memberships, while the Telegram chats
 * are updated in a background job; rejects when the backend has not changed them.
 */
export function changeMemberships(change: Omit<MembershipWorkflowInput, 'requestId'>): Promise<void> {
  const { membershipWorkflows, account } = window.zulvo;
  const input = { ...change, requestId: crypto.randomUUID() };
  return new Promise((resolve, reject) => {
    function end(error?: unknown): void {
      for (const unsubscribe of subscriptions) unsubscribe();
      if (error) reject(error);
      else resolve();
    }

    function inspect({ input: { requestId }, targets, stage, error }: MembershipWorkflow): void {
      if (requestId !== input.requestId) return;
      const states = new Set(Object.values(targets));
      const isDecided = !states.has('pending') && !states.has('inflight');
      if (isDecided && states.has('confirmed')) end();
      else if (isDecided || stage === 'needs_attention') {
        end(new Error(error ?? 'The membership was not changed'));
      }
    }

    // Subscribed before the start, so that no change is missed between the start and its response.
    const subscriptions = [
      membershipWorkflows.onChanged(inspect),
      account.onStateChanged(({ state }) => {
        if (state !== 'active') end(new Error('The account was left'));
      }),
    ];
    membershipWorkflows.start(input).then(inspect, end);
  });
}
