/*
 * Shows a membership workflow before a job takes it over, or when it has come to rest without one.
 * The counts are derived from the target states at each render. Retry and dismiss go to the
 * preload bridge through `useJobAction`; the changed record then returns by way of the store that
 * `syncMembershipOperations` fills, so nothing is updated here.
 */
import type { MembershipTargetState, MembershipWorkflow } from '../../../shared/membership-workflows';
import { formatCount } from '../../foundation/format';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { Alert, Button } from '../../foundation/ui';
import { DecisionLine } from './DecisionLine';
import { ReportCard } from './ReportCard';
import styles from './reports.module.css';
import { humanizeCode } from './reportTexts';
import { useJobAction } from './useJobAction';

const retryWorkflow = (id: string) => window.zulvo.membershipWorkflows.retry(id);
const dismissWorkflow = (id: string) => window.zulvo.membershipWorkflows.dismiss(id);

export function WorkflowCard({ workflow }: { workflow: MembershipWorkflow }) {
  const { input, stage, targets } = workflow;
  // Both buttons share this one action, so `busy` and `error` stand for whichever request was sent
  // last. `run` takes the request function and supplies the workflow's id itself.
  const { run, busy, error } = useJobAction(workflow.id);
  // Counts targets by state. With two of five people `confirmed`, the status line ends in "2/5
  // memberships"; the total comes from the input, not from the number of targets.
  const count = (wanted: MembershipTargetState) =>
    Object.values(targets).filter((state) => state === wanted).length;
  const leftOut = count('withdrawn');
  const isAtRest = stage === 'needs_attention' || stage === 'completed';
  // May find nothing, in which case the hint below says "its workspace" instead of a name.
  const workspace = useOrganizationsStore(({ organizations }) =>
    organizations.find(({ id }) => id === input.organizationId),
  );
  const isOpen = useSelectedWorkspaceStore(({ organization }) => organization?.id === input.organizationId);
  // The hint to open the workspace needs all three: the workflow isn't at rest, its workspace
  // isn't the selected one, and at least one target is still in flight.
  const isWaiting = !isAtRest && !isOpen && count('inflight') > 0;
  return (
    <ReportCard
      title={input.action === 'add' ? 'Adding subgroup members' : 'Removing member access'}
      status={`${humanizeCode(stage)} · ${count('confirmed')}/${input.userIds.length} memberships`}
      onDismiss={isAtRest ? () => run(dismissWorkflow) : undefined}
    >
      <DecisionLine {...workflow} />
      {workflow.error && <p data-tone="error">{workflow.error}</p>}
      {isWaiting && <p data-tone="warning">Open {workspace?.name ?? 'its workspace'} to let this go on.</p>}
      {leftOut > 0 && <p>Left out because of a later decision: {formatCount(leftOut, 'person', 'people')}</p>}
      {stage === 'needs_attention' && (
        <div className={styles.actions}>
          <Button size="sm" variant="primary" busy={busy} onClick={() => run(retryWorkflow)}>
            Retry operation
          </Button>
        </div>
      )}
      {error && <Alert severity="error">{error}</Alert>}
    </ReportCard>
  );
}
