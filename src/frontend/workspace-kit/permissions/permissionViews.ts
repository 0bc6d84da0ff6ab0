import { subgroupCapabilities, workspaceRoleCapabilities } from '../../../shared/roles';
import type { Subgroup } from '../../../shared/workspace-records';
import { usePageOnline } from '../../foundation/kit';
import {
  getWorkspaceSnapshot,
  useSelectedWorkspaceStore,
  useWorkspaceSnapshot,
} from '../../foundation/stores';

type WorkspaceId = string | null | undefined;

const NO_ROLES: Readonly<Record<string, string>> = {};

/** The viewer's role by subgroup id; the object keeps its identity while the roles do not change. */
export function useSubgroupRoleMap(orgId: WorkspaceId): Readonly<Record<string, string>> {
  return useWorkspaceSnapshot(orgId)?.subgroupRoles ?? NO_ROLES;
}

/** Not reactive: components also call `useSubgroupRoleMap`, which re-renders them when the roles change. */
function areSubgroupRolesPending(orgId: WorkspaceId): boolean {
  return Boolean(orgId) && !getWorkspaceSnapshot(orgId)?.resolved;
}

/** What the viewer may do in the selected workspace; nothing until its snapshot has loaded. */
export function useWorkspacePermissions() {
  const orgId = useSelectedWorkspaceStore((state) => state.organization?.id);
  const myRole = useSelectedWorkspaceStore((state) => state.myRole);
  const roleChecking = useSelectedWorkspaceStore((state) => state.roleChecking);
  const isOnline = usePageOnline();
  const may = useWorkspaceSnapshot(orgId)?.capabilities ?? workspaceRoleCapabilities(null);
  return {
    canOnboardUser: may.canInviteMembers,
    canCreateGroupChat: may.canOnboardChats,
    canImportGroupChat: may.canOnboardChats,
    canCreateSubgroup: may.canCreateSubgroup,
    canUpdateOrganization: may.canUpdateOrganization,
    canManageContactVocabulary: may.canManageContactVocabulary,
    myRole,
    isOwner: may.canDeleteOrganization,
    isAdmin: may.canUpdateOrganization && !may.canDeleteOrganization,
    permissionsLoading: roleChecking,
    permissionsOffline: !isOnline,
  };
}

/** What the viewer may do in one subgroup. */
export function useSubgroupPermissions(subgroup?: Pick<Subgroup, 'id' | 'organizationId'> | null) {
  const { myRole, permissionsLoading: roleChecking, permissionsOffline } = useWorkspacePermissions();
  const snapshot = useWorkspaceSnapshot(subgroup?.organizationId ?? '');
  const may = (subgroup && snapshot?.subgroupCapabilities[subgroup.id]) || subgroupCapabilities(null, null);
  // The rights of owners and admins do not depend on their roles in subgroups.
  const isLoading =
    roleChecking || (myRole === 'member' && areSubgroupRolesPending(subgroup?.organizationId));
  return {
    canAddMember: may.canAddMembers,
    canCreateChat: may.canAttachChats,
    canImportChat: may.canAttachChats,
    canEditSubgroupInfo: may.canEditInfo,
    canDeleteSubgroup: may.canDelete,
    permissionsLoading: isLoading,
    permissionsOffline,
  };
}
