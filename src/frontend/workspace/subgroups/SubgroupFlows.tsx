import { useContext, useRef } from 'react';
import type { Subgroup } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { logFailure, logged } from '../../foundation/observability';
import { ToastContext } from '../../foundation/ui';
import { hydrateUsersGuarded } from '../../telegram/data';
import { AddMembersFlow } from '../../workspace-kit/add-members';
import { SubgroupDialog } from '../../workspace-kit/entity-details';
import { ChatDialogs } from '../chats';

export type SubgroupFlow = 'add-chats' | 'create-chat' | 'add-members' | 'edit';

interface SubgroupFlowsProps {
  subgroup: Subgroup;
  flow: SubgroupFlow;
  onClose(): void;
}

/** The dialog of one action on a subgroup, whether it was chosen on its card or in its panel. */
export function SubgroupFlows({ subgroup, flow, onClose }: SubgroupFlowsProps) {
  const { organizationId } = subgroup;
  switch (flow) {
    case 'edit':
      return <SubgroupDialog open organizationId={organizationId} subgroup={subgroup} onClose={onClose} />;
    case 'add-members':
      return <AddSubgroupMembers subgroup={subgroup} onClose={onClose} />;
    default:
      return (
        <ChatDialogs
          orgId={organizationId}
          subgroup={subgroup}
          open={flow === 'add-chats' ? 'import' : 'create'}
          onClose={onClose}
        />
      );
  }
}

function AddSubgroupMembers({ subgroup: { id, organizationId }, onClose }: Omit<SubgroupFlowsProps, 'flow'>) {
  const toasts = useContext(ToastContext);
  const ids = useFollow(id, {
    async read() {
      const members = await logged('Error fetching subgroup users:', () =>
        localDbClient.memberships.subgroupMembers(organizationId, id),
      );
      return members.map(({ telegramUserId }) => telegramUserId);
    },
  });
  // The ids alone keep members from being offered, so the dialog does not wait for their names.
  const users = useFollow(ids.value ? id : null, {
    async read() {
      const found = await hydrateUsersGuarded(ids.value ?? []);
      return [...found.values()].filter((user) => user !== null);
    },
  });
  // Failures are reported per person after this dialog has closed; only the first one shows a message.
  const hasFailed = useRef(false);
  const reportFailure = (_userId: string, error: unknown) => {
    logFailure('Error adding user:', error);
    if (!hasFailed.current) toasts?.show({ variant: 'error', title: 'Failed to add subgroup membership' });
    hasFailed.current = true;
  };
  if (ids.loading) return null;
  return (
    <AddMembersFlow
      type="subgroup"
      entity_id={id}
      existingContacts={users.value}
      existingMemberIds={ids.value}
      onUserAddError={reportFailure}
      onClose={onClose}
    />
  );
}
