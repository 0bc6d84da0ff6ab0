import type { MembershipWorkflow } from '../../../shared/membership-workflows';
import { Alert, Button } from '../../foundation/ui';
import { ReportCard } from './ReportCard';
import styles from './reports.module.css';
import { humanizeCode } from './reportTexts';
import { useJobAction } from './useJobAction';

const retryWorkflow = (id: string) => window.zulvo.membershipWorkflows.retry(id);

export function WorkflowCard({ workflow }: { workflow: MembershipWorkflow }) {
  const { input, stage, targets } = workflow;
  const retry = useJobAction(workflow.id);
  const confirmed = Object.values(targets).filter((state) => state === 'confirmed').length;
  return (
    <ReportCard
      title={input.action === 'add' ? 'Adding subgroup members' : 'Removing member access'}
      status={`${humanizeCode(stage)} · ${confirmed}/${input.userIds.length} memberships`}
    >
      {workflow.error && <p data-tone="error">{workflow.error}</p>}
      {stage === 'needs_attention' && (
        <div className={styles.actions}>
          <Button size="sm" variant="primary" busy={retry.busy} onClick={() => retry.run(retryWorkflow)}>
            Retry operation
          </Button>
        </div>
      )}
      {retry.error && <Alert severity="error">{retry.error}</Alert>}
    </ReportCard>
  );
}
