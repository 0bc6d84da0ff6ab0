import { isWorkspaceManagerRole } from './capabilities';

/** What somebody may do to one chat of the workspace. */
interface ChatActionRules {
  /** Switch the chat between internal and external. */
  canUpdateType: boolean;
  canOffboardFromWorkspace: boolean;
  canRemoveFromCurrentSubgroup: boolean;
}

export function getChatActionRules({
  workspaceRole,
  subgroupRole,
  actorUserId,
  onboardedByUserId,
  subgroupAddedByUserId,
  hasCurrentSubgroup,
}: {
  workspaceRole?: string | null;
  /** The actor's role in the chat's subgroup. */
  subgroupRole?: string | null;
  actorUserId?: string | null;
  onboardedByUserId?: string | null;
  subgroupAddedByUserId?: string | null;
  hasCurrentSubgroup: boolean;
}): ChatActionRules {
  const isManager = isWorkspaceManagerRole(workspaceRole);
  const isMember = workspaceRole === 'member';
  const didIt = (userId: string | null | undefined) => Boolean(actorUserId) && actorUserId === userId;
  const mayUngroup =
    isManager ||
    (isMember &&
      (subgroupRole === 'team_lead' || (subgroupRole === 'member' && didIt(subgroupAddedByUserId))));
  return {
    canUpdateType: isManager,
    canOffboardFromWorkspace: isManager || (isMember && didIt(onboardedByUserId)),
    canRemoveFromCurrentSubgroup: hasCurrentSubgroup && mayUngroup,
  };
}
