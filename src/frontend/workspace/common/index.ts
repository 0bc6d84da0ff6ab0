/** Shared parts of the dashboard's tabs: cards, their grid, and reads that follow the workspace. */
export { BusyCardOverlay, Card, CardMenu } from './Card';
export { CardGrid } from './CardGrid';
export type { CellGroup, GridCell, GridMetrics, VisibleRange } from './gridLayout';
export { HealthFilterPill } from './HealthFilterPill';
export { TabToolbar } from './TabToolbar';
export { useCloseWhenGone } from './useCloseWhenGone';
export { useEndReachedLoader } from './useEndReachedLoader';
export { useSearchField } from './useSearchField';
export { UNKNOWN_FIGURE, useWorkspaceLoading } from './useWorkspaceLoading';
export { useWorkspaceRead } from './useWorkspaceRead';
export { WorkspaceList } from './WorkspaceList';
