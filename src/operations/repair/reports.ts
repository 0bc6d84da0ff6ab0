import type { Clock } from '../../shared/concurrency';
import type { LegacyChatRepairOutcome, LegacyChatRepairReport } from '../../shared/events';

/** Tells the user what sweeps have changed; a failure that repeats is told once. Kept in memory until dismissed. */
export class RepairReports {
  private readonly reports = new Map<string, LegacyChatRepairReport>();
  /** The failure last reported, by workspace and chat. */
  private readonly signatures = new Map<string, string>();

  constructor(
    private readonly emitReport: (report: LegacyChatRepairReport) => void,
    private readonly clock: Clock,
  ) {}

  /** Reports those outcomes of a sweep that are news, if there are any. */
  add(organizationId: string, sweep: readonly LegacyChatRepairOutcome[]): void {
    const outcomes = sweep.filter((outcome) => this.noteIfNew(organizationId, outcome));
    if (outcomes.length === 0) return;
    const now = this.clock.now();
    const report: LegacyChatRepairReport = {
      operationId: `legacy_chat_repair_${organizationId}_${now}`,
      organizationId,
      status: outcomes.every(({ status }) => status === 'repaired') ? 'completed' : 'completed_with_failures',
      total: outcomes.length,
      processed: outcomes.length,
      outcomes,
      createdAtMs: now,
      updatedAtMs: now,
    };
    this.reports.set(report.operationId, structuredClone(report));
    this.emitReport(report);
  }

  /** Those of one workspace, or of all; newest first. */
  list(organizationId?: string | null): LegacyChatRepairReport[] {
    return [...this.reports.values()]
      .filter((report) => !organizationId || report.organizationId === organizationId)
      .sort((a, b) => b.createdAtMs - a.createdAtMs);
  }

  dismiss(operationId: string): boolean {
    return this.reports.delete(operationId);
  }

  private noteIfNew(organizationId: string, outcome: LegacyChatRepairOutcome): boolean {
    const key = `${organizationId}:${outcome.originalChatId}`;
    if (outcome.status === 'repaired') {
      this.signatures.delete(key);
      return true;
    }
    const signature = [outcome.status, outcome.failedStage, outcome.errorCode, outcome.canonicalChatId].join(
      ':',
    );
    if (this.signatures.get(key) === signature) return false;
    this.signatures.set(key, signature);
    return true;
  }
}
