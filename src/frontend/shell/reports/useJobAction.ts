import { useAsyncAction } from '../../foundation/kit';
import { useBulkMembershipJobsStore } from '../../foundation/stores';

/** Sends a card's request for the given id, and then reloads the jobs. */
export function useJobAction(id: string) {
  return useAsyncAction(async (request: (id: string) => Promise<unknown>) => {
    await request(id);
    await useBulkMembershipJobsStore.getState().refresh();
  });
}
