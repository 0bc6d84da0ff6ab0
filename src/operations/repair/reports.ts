import type { Clock } from '../../shared/concurrency';
import type { LegacyChatRepairOutcome, LegacyChatRepairReport } from '../../shared/events';

/** The repair failures that the user has dismissed and should not see again. */
export interface DismissedFailures {
  getDismissedFailure(organizationId: string, chatId: string): string | null;
  /** Null forgets the chat. */
  dismissFailure(organizationId: string, chatId: string, signature: string | null): void;
}

/**
 * Reports to the user what sweeps have changed; a repeated failure is reported once.
 * Reports are kept in memory until they are dismissed. Dismissals are stored, or the same
 * failures would be reported again after a restart.
 */
export class RepairReports {
  private readonly reports = new Map<string, LegacyChatRepairReport>();
  /** The failure last reported, by workspace and chat. */
  private readonly signatures = new Map<string, string>();

  constructor(
    private readonly emitReport: (report: LegacyChatRepairReport) => void,
    private readonly dismissed: DismissedFailures,
    private readonly clock: Clock,
  ) {}

  /** Reports the new outcomes of a sweep, if there are any. */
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
    const report = this.reports.get(operationId);
    for (const outcome of report?.outcomes ?? []) {
      if (outcome.status === 'repaired') continue;
      this.dismissed.dismissFailure(
        report?.organizationId ?? '',
        outcome.originalChatId,
        signatureOf(outcome),
      );
    }
    return this.reports.delete(operationId);
  }

  private noteIfNew(organizationId: string, outcome: LegacyChatRepairOutcome): boolean {
    const key = `${organizationId}:${outcome.originalChatId}`;
    if (outcome.status === 'repaired') {
      this.signatures.delete(key);
      this.dismissed.dismissFailure(organizationId, outcome.originalChatId, null);
      return true;
    }
    const signature = signatureOf(outcome);
    const told = this.signatures.get(key);
    this.signatures.set(key, signature);
    const last = told ?? this.dismissed.getDismissedFailure(organizationId, outcome.originalChatId);
    return last !== signature;
  }
}

const signatureOf = ({ status, failedStage, errorCode, canonicalChatId }: LegacyChatRepairOutcome) =>
  [status, failedStage, errorCode, canonicalChatId].join(':');
