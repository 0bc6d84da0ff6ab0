/** The dashboard's first tab: quick links, the workspace's figures, its latest changes and its health. */
export { OverviewTab } from './OverviewTab';
export { useDashboardOverview } from './useDashboardOverview';
