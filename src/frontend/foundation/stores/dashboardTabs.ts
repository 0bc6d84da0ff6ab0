/*
 * Holds the open dashboard tab and, for each tab opened with one, its filter. Opening a tab
 * through `navigateToTab` and clearing one filter both go through `withFilter`, which builds a new
 * map and leaves the other tabs' filters as they were.
 */
import { createStore } from './createStore';

export type DashboardTab = 'stats' | 'users' | 'subgroups' | 'chats' | 'contacts';

type HealthFilters = Partial<Record<DashboardTab, string>>;

interface DashboardTabsState {
  activeTab: DashboardTab;
  /** The health check that a tab was opened from, such as "non_admin_chats". */
  healthFilters: HealthFilters;
  setActiveTab(tab: DashboardTab): void;
  /** Shows a tab with this filter, or without one. */
  navigateToTab(tab: DashboardTab, filter?: string | null): void;
  clearHealthFilter(tab: DashboardTab): void;
  clearAllHealthFilters(): void;
}

function withFilter(filters: HealthFilters, tab: DashboardTab, filter: string | null): HealthFilters {
  const { [tab]: _replaced, ...others } = filters;
  // An empty string counts as no filter, so the tab then has no key at all.
  return filter ? { ...others, [tab]: filter } : others;
}

export const useDashboardTabsStore = createStore<DashboardTabsState>('account', (set, get) => ({
  activeTab: 'stats',
  healthFilters: {},
  // Leaves `healthFilters` alone, so a tab's filter survives switching away and back.
  setActiveTab: (activeTab) => set({ activeTab }),
  navigateToTab: (tab, filter = null) =>
    set({ activeTab: tab, healthFilters: withFilter(get().healthFilters, tab, filter) }),
  clearHealthFilter: (tab) => set({ healthFilters: withFilter(get().healthFilters, tab, null) }),
  clearAllHealthFilters: () => set({ healthFilters: {} }),
}));
