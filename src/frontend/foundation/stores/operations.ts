import type { BulkProgressEvent, LegacyChatRepairReport } from '../../../shared/events';
import type { MembershipWorkflow } from '../../../shared/membership-workflows';
import { createStore } from './createStore';

/** The viewer's membership workflows, newest first. */
export const useMembershipOperationsStore = createStore<{ operations: readonly MembershipWorkflow[] }>(
  'account',
  () => ({ operations: [] }),
);

interface OperationProgressState {
  /** The last event of every running operation. */
  progressById: Record<string, BulkProgressEvent>;
  /** The most recent of these events. */
  active: BulkProgressEvent | null;
  /** One for each operation, the most recently accepted first. */
  repairReports: readonly LegacyChatRepairReport[];
  drawerOpen: boolean;
  applyProgress(event: BulkProgressEvent): void;
  /** A report may arrive twice, by request and by event; an older copy never replaces a newer one. */
  applyRepairReport(report: LegacyChatRepairReport): void;
  dismissRepairReport(operationId: string): void;
  setDrawerOpen(drawerOpen: boolean): void;
}

type ReportProgress = { updatedAtMs: number; processed: number; status: string };

function isBehind(report: ReportProgress, held: ReportProgress): boolean {
  if (report.updatedAtMs !== held.updatedAtMs) return report.updatedAtMs < held.updatedAtMs;
  return report.processed < held.processed || (report.status === 'running' && held.status !== 'running');
}

export const useOperationProgressStore = createStore<OperationProgressState>('account', (set, get) => ({
  progressById: {},
  active: null,
  repairReports: [],
  drawerOpen: false,

  applyProgress(event) {
    const progressById = { ...get().progressById, [event.operationId]: event };
    if (event.status === 'completed' || event.status === 'failed') delete progressById[event.operationId];
    const [active = null] = Object.values(progressById).sort((a, b) => b.tsMs - a.tsMs);
    set({ progressById, active });
  },

  applyRepairReport(report) {
    const { repairReports } = get();
    const held = repairReports.find(({ operationId }) => operationId === report.operationId);
    if (held && isBehind(report, held)) return;
    set({ repairReports: [report, ...repairReports.filter((other) => other !== held)] });
  },

  dismissRepairReport: (operationId) =>
    set({ repairReports: get().repairReports.filter((report) => report.operationId !== operationId) }),

  setDrawerOpen: (drawerOpen) => set({ drawerOpen }),
}));
