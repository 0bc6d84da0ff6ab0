/*
 * Opens a dialog for adding people and hands the work to the steps for the target's type. The
 * steps get the picker settings, a reporter and a close function; they send the requests
 * themselves and pass the outcome back through the reporter. Both the open state and the reporter
 * are tied to a scope made of the user, the workspace and the target: when the scope changes, the
 * dialog closes and late results are dropped. Permissions are watched throughout, and a blocked
 * flow can be looked at but not submitted.
 */
import { cloneElement, type ReactElement, useState } from 'react';
import { formatCount } from '../../foundation/format';
import { announce, useLatest } from '../../foundation/kit';
import { useOrganizationsStore, useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { Alert, Button, PickerDialog } from '../../foundation/ui';
import { type AddMembersPickerProps, type MemberItem, memberName } from '../../telegram/pickers';
import { useSubgroupPermissions, useWorkspacePermissions } from '../permissions';
import { ChatMembersStep } from './ChatMembersStep';
import { InvitationStep } from './InvitationStep';
import { SubgroupSteps } from './SubgroupSteps';
import type { Reporter, StepProps } from './stepProps';

type TargetType = 'organization' | 'subgroup' | 'chat';

export interface AddMembersFlowProps
  extends Pick<AddMembersPickerProps, 'existingMemberIds' | 'allowedUsers'> {
  type: TargetType;
  /** The id of the workspace, the subgroup or the Telegram chat. */
  entity_id: string;
  /** People who belong to the target already: shown, but not selectable. */
  existingContacts?: readonly MemberItem[];
  /** The button that opens the dialog. By default, a workspace gets one, and other types open at once. */
  children?: ReactElement<{ onClick?(): void; disabled?: boolean }>;
  hideTrigger?: boolean;
  /** The caller's own reason why adding is blocked. */
  submissionBlockedReason?: string | null;
  onClose?(): void;
  onUserAdding?(userId: string): void;
  /** For a subgroup, this and `onUserAddError` are called after the dialog has closed. */
  onUserAdded?(userId: string): void;
  onUserAddError?(userId: string, error: unknown): void;
}

/**
 * Each entry takes the same `StepProps`, so a new type needs an entry here and one in
 * `useAddPermission`.
 */
const stepsOf = { organization: InvitationStep, subgroup: SubgroupSteps, chat: ChatMembersStep };

type Target = Pick<AddMembersFlowProps, 'type' | 'entity_id'>;

/** When this changes, the flow is closed and its callbacks stop. A chat does not depend on the workspace. */
function scopeOf({ type, entity_id }: Target, userId: string | null, orgId: string | undefined): string {
  // User 7 adding to subgroup 'crew' in workspace 'w1' gives '7:w1:crew'; for chat -100 the middle
  // part stays empty, giving '7::-100', so switching workspaces leaves a chat's flow open.
  return [userId, type === 'chat' ? '' : orgId, entity_id].join(':');
}

/**
 * Reads the stores at the time of the call, so it also gives the right answer after an await or an
 * unmount.
 */
const currentScope = (target: Target) =>
  scopeOf(target, useUserStore.getState().user_id, useSelectedWorkspaceStore.getState().organization?.id);

export function AddMembersFlow(props: AddMembersFlowProps) {
  const { type, entity_id, children, hideTrigger = false } = props;
  const { mayAdd, blockedReason } = useAddPermission(props);
  const userId = useUserStore((state) => state.user_id);
  const orgId = useSelectedWorkspaceStore((state) => state.organization?.id);
  const scope = scopeOf(props, userId, orgId);
  // Holds the scope for which the dialog was opened, rather than a flag. A subgroup or chat
  // without a trigger of its own starts with the current scope and is therefore open from the
  // first render.
  const [openScope, setOpenScope] = useState(!children && type !== 'organization' ? scope : null);
  // Forgets the old scope during render, so that returning to it later does not open the dialog
  // again.
  if (openScope !== null && openScope !== scope) setOpenScope(null);
  const isOpen = openScope === scope;
  // Requests outlive the render that started them, so the reporter reads the callbacks from here
  // instead of from old props.
  const latest = useLatest(props);

  // Checks the stores, since callers unmount the flow when it closes, before the outcome is known.
  const isCurrent = () => currentScope(latest.current) === scope;
  const forEach = (users: readonly MemberItem[], tell: (id: string) => void) => {
    // The scope is checked at each report, not once per submission. Ids are handed out as strings,
    // so user 2 is reported as '2'.
    if (isCurrent()) for (const { id } of users) tell(String(id));
  };
  const report: Reporter = {
    adding: (users) => forEach(users, (id) => latest.current.onUserAdding?.(id)),
    added(users) {
      // One person is announced by name, several as a count such as '3 people'.
      const whom = users.length === 1 ? memberName(users[0]!) : formatCount(users.length, 'person', 'people');
      if (isCurrent()) announce(`${whom} ${type === 'organization' ? 'invited' : 'added'}`);
      forEach(users, (id) => latest.current.onUserAdded?.(id));
    },
    failed: (users, error) => forEach(users, (id) => latest.current.onUserAddError?.(id, error)),
  };
  const close = () => {
    setOpenScope(null);
    latest.current.onClose?.();
  };
  const picker: StepProps['picker'] = {
    existingMembers: props.existingContacts,
    existingMemberIds: props.existingMemberIds,
    allowedUsers: props.allowedUsers,
    isSubmitDisabled: blockedReason !== null,
    headerSlot: blockedReason && <Alert severity="info">{blockedReason}</Alert>,
  };

  // Someone without permission still sees this button, but disabled, whereas a trigger passed as
  // `children` is left out altogether.
  const ownTrigger = type === 'organization' && !isOpen && <Button type="button">Invite Members</Button>;
  const trigger = children ? mayAdd && children : ownTrigger;
  const Steps = stepsOf[type];
  return (
    <>
      {trigger &&
        !hideTrigger &&
        cloneElement(trigger, {
          disabled: trigger.props.disabled || blockedReason !== null,
          // The reason is checked again here, so a trigger that ignores `disabled` can't open the
          // dialog. This handler replaces an `onClick` that the trigger already has.
          onClick: () => blockedReason === null && setOpenScope(scope),
        })}
      {isOpen && (
        <PickerDialog title={type === 'organization' ? 'Invite Members' : 'Add Members'} onClose={close}>
          <Steps entityId={entity_id} picker={picker} report={report} close={close} />
        </PickerDialog>
      )}
    </>
  );
}

function useAddPermission({ type, entity_id, submissionBlockedReason }: AddMembersFlowProps) {
  const subgroup = useOrganizationsStore((state) =>
    type === 'subgroup' ? state.subgroups.find(({ id }) => id === entity_id) : null,
  );
  // Both permission hooks run for every type, because hooks can't be called conditionally; the
  // lookup below then picks the matching result.
  const inSubgroup = useSubgroupPermissions(subgroup);
  const inWorkspace = useWorkspacePermissions();
  const { mayAdd, isChecking } = {
    organization: { mayAdd: inWorkspace.canOnboardUser, isChecking: inWorkspace.permissionsLoading },
    subgroup: { mayAdd: inSubgroup.canAddMember, isChecking: inSubgroup.permissionsLoading },
    chat: { mayAdd: true, isChecking: false },
  }[type];
  const refusal = mayAdd ? null : 'You no longer have permission to add members here.';
  // The caller's reason comes first, then the running check, then the refusal. While permissions
  // load, people therefore read that they are being checked, not that they are refused.
  return {
    mayAdd,
    blockedReason: submissionBlockedReason || (isChecking ? 'Checking your workspace permissions…' : refusal),
  };
}
