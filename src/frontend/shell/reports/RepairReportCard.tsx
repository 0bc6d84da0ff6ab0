/*
 * Shows one repair of legacy chats, with its progress and an outcome for each chat handled so far.
 * The list of outcomes starts unfolded when something went wrong, and folded when all were
 * repaired. Dismissing takes the report out of the store at once and tells the backend alongside.
 */
import type { LegacyChatRepairOutcome, LegacyChatRepairReport } from '../../../shared/events';
import { formatCount } from '../../foundation/format';
import { useOperationProgressStore } from '../../foundation/stores';
import { workspaceClient } from '../../workspace-kit/client';
import { ReportCard } from './ReportCard';
import styles from './reports.module.css';
import { humanizeCode } from './reportTexts';

function dismiss(operationId: string): void {
  // If this fails, the report reappears after the next start.
  workspaceClient.dismissLegacyChatRepairReport({ operationId }).catch(() => {});
  // Runs without waiting for the request, so the card goes away even when the request fails.
  useOperationProgressStore.getState().dismissRepairReport(operationId);
}

export function RepairReportCard({ report }: { report: LegacyChatRepairReport }) {
  const { operationId, status, outcomes } = report;
  // Any status other than `repaired` counts as an issue: of three outcomes with two repaired, one
  // is left, and the summary speaks of issues instead of repaired chats.
  const issues = outcomes.filter((outcome) => outcome.status !== 'repaired').length;
  return (
    <ReportCard
      title="Repair legacy workspace chats"
      status={`${humanizeCode(status)} · ${report.processed}/${report.total} chats`}
      onDismiss={status === 'running' ? undefined : () => dismiss(operationId)}
    >
      {outcomes.length > 0 && (
        <details open={issues > 0}>
          <summary>{issues > 0 ? formatCount(issues, 'repair issue') : 'View repaired chats'}</summary>
          {outcomes.map((outcome) => (
            <Outcome key={outcome.groupChatId} outcome={outcome} />
          ))}
        </details>
      )}
    </ReportCard>
  );
}

/**
 * The paragraph prefers the error message; `||` lets an empty message fall through to the wording
 * for the status. The small line names the failed stage if there is one, and otherwise the status.
 */
function Outcome({ outcome }: { outcome: LegacyChatRepairOutcome }) {
  const { originalChatId, canonicalChatId, status, failedStage, errorMessage } = outcome;
  const isRepaired = status === 'repaired';
  return (
    <div className={styles.outcome}>
      <span>
        Chat {originalChatId}
        {canonicalChatId && ` → ${canonicalChatId}`}
      </span>
      <p>{errorMessage || (isRepaired ? 'Repaired successfully.' : humanizeCode(status))}</p>
      <small data-tone={isRepaired ? 'success' : 'warning'}>
        {failedStage ? `Failed during ${humanizeCode(failedStage)}` : humanizeCode(status)}
      </small>
    </div>
  );
}
