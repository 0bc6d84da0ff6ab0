import { RestartingTimer, systemClock } from '../../../shared/concurrency';
import type { ContactRecord } from '../../../shared/contact-records';
import { onWorkspaceChange, subscribeDbChanged } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { createStore, useUserStore } from '../../foundation/stores';
import { fetchAllWorkspaceContacts } from './contactsClient';

/** Changes within this time, in milliseconds, cause a single read of the counts. */
const BURST_MS = 150;
const CONTACT_TABLES = [
  'workspace_contacts',
  'workspace_contact_subgroups',
  'contact_projection_state',
  'contact_attribute_options',
];
const NO_COUNTS: ReadonlyMap<string, number> = new Map();

interface WorkspaceContactsState {
  /** By workspace id; a read may be finished or in flight. */
  reads: Readonly<Record<string, Promise<ContactRecord[]> | undefined>>;
  /** All contacts of a workspace; callers share one read until something changes. */
  ensureAll(organizationId: string): Promise<ContactRecord[]>;
  /** Drops the cache of one workspace, or of all. Callers waiting for a read still receive its result. */
  invalidate(organizationId?: string): void;
}

export const useWorkspaceContactsStore = createStore<WorkspaceContactsState>('account', (set, get) => ({
  reads: {},
  ensureAll(organizationId) {
    installContactsCacheInvalidation();
    const held = get().reads[organizationId];
    if (held) return held;
    const read: Promise<ContactRecord[]> = fetchAllWorkspaceContacts(organizationId).catch((error) => {
      if (get().reads[organizationId] === read) get().invalidate(organizationId);
      throw error;
    });
    set({ reads: { ...get().reads, [organizationId]: read } });
    return read;
  },
  invalidate: (organizationId) =>
    set({ reads: organizationId ? { ...get().reads, [organizationId]: undefined } : {} }),
}));

function concernsContacts(tables: readonly string[] | undefined): boolean {
  return !tables?.length || tables.some((table) => CONTACT_TABLES.includes(table));
}

let isInstalled = false;

/** The listeners are never removed: the cache lives as long as the page. */
function installContactsCacheInvalidation(): void {
  if (isInstalled) return;
  isInstalled = true;
  const { invalidate } = useWorkspaceContactsStore.getState();
  useUserStore.subscribe((now, before) => {
    if (now.user_id !== before.user_id) invalidate();
  });
  subscribeDbChanged(({ orgId, tables }) => {
    if (concernsContacts(tables)) invalidate(orgId);
  });
}

/** How many contacts each subgroup has; empty until that is known. */
export function useContactCountsBySubgroup(organizationId: string | null): ReadonlyMap<string, number> {
  const viewerId = useUserStore((state) => state.user_id);
  const { value, error } = useFollow(organizationId && `${organizationId}:${viewerId}`, {
    subscribe({ refresh }) {
      const timer = new RestartingTimer(systemClock, BURST_MS, refresh);
      const unsubscribe = onWorkspaceChange(organizationId!, CONTACT_TABLES, timer.restart);
      return () => {
        timer.cancel();
        unsubscribe();
      };
    },
    async read() {
      const counts = new Map<string, number>();
      for (const { subgroupId } of await useWorkspaceContactsStore.getState().ensureAll(organizationId!))
        if (subgroupId) counts.set(subgroupId, (counts.get(subgroupId) ?? 0) + 1);
      return counts;
    },
  });
  return error || !value ? NO_COUNTS : value;
}
