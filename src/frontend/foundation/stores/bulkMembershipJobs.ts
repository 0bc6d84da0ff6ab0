import type { BulkMembershipJobRecord } from '../../../shared/membership-jobs';
import { chatProjectionClient, isAccountIdentityPending } from '../clients';
import { logFailure } from '../observability';
import { createStore } from './createStore';
import { guardSession } from './resets';

interface BulkMembershipJobsState {
  /** Newest first. */
  jobs: readonly BulkMembershipJobRecord[];
  /** True once the jobs have been read. */
  initialized: boolean;
  /** Reads the jobs again; a failure leaves them as they were. */
  refresh(): Promise<void>;
  /** Keeps the jobs current until every caller has called its returned function. */
  initialize(): () => void;
}

export const useBulkMembershipJobsStore = createStore<BulkMembershipJobsState>('account', (set, get) => {
  const holders = new Set<object>();
  let unsubscribe: (() => void) | undefined;

  const refreshInBackground = () => {
    get()
      .refresh()
      .catch((error) => {
        if (!isAccountIdentityPending(error)) logFailure('[bulk-membership-jobs] refresh failed', error);
      });
  };

  return {
    jobs: [],
    initialized: false,

    async refresh() {
      const inSession = guardSession();
      const jobs = await chatProjectionClient.listBulkMembershipJobs();
      if (inSession()) set({ jobs, initialized: true });
    },

    initialize() {
      const holder = {};
      holders.add(holder);
      if (!unsubscribe) {
        unsubscribe = chatProjectionClient.onBulkMembershipJobsChanged(refreshInBackground);
        refreshInBackground();
      }
      return () => {
        holders.delete(holder);
        if (holders.size > 0) return;
        unsubscribe?.();
        unsubscribe = undefined;
      };
    },
  };
});
