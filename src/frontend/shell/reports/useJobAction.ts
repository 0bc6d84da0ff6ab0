import { useAsyncAction } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useBulkMembershipJobsStore } from '../../foundation/stores';

/** Sends a card's request for the given id, and has the jobs reloaded. */
export function useJobAction(id: string) {
  return useAsyncAction(async (request: (id: string) => Promise<unknown>) => {
    await request(id);
    // Not awaited: the card may offer the next action, such as to resume what was paused, before this has ended.
    useBulkMembershipJobsStore.getState().refresh().catch(logFailureAs('Operations could not be reloaded'));
  });
}
