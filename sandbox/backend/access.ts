import { refusals } from './errors';
import type { LinkedViewer } from './operations/family';
import type { GroupChat, Membership, Subgroup } from './records';
import type { Workspace } from './workspace';
import type { BackendWorld } from './world';

// Who may do what. Managers are the owner and the administrators of a workspace.

const workspaceRights = {
  createSubgroup: ['owner', 'admin'],
  onboardChats: ['owner', 'admin', 'member'],
  updateOrganization: ['owner', 'admin'],
  deleteOrganization: ['owner'],
  inviteMembers: ['owner', 'admin'],
  changeRoles: ['owner', 'admin'],
  changeChatTypes: ['owner', 'admin'],
} satisfies Record<string, Membership['role'][]>;
export type WorkspaceRight = keyof typeof workspaceRights;

/** Managers have every right in every subgroup; these are the subgroup roles that also have it. */
const subgroupRights = {
  editInfo: ['team_lead'],
  delete: [],
  addMembers: ['team_lead'],
  removeMembers: ['team_lead'],
  updateMemberRoles: [],
  attachChats: ['team_lead', 'member'],
} satisfies Record<string, Membership['role'][]>;
export type SubgroupRight = keyof typeof subgroupRights;

/** A viewer's accepted membership of a workspace, which every workspace operation requires. */
export interface Seat {
  workspace: Workspace;
  membership: Membership;
  userId: string;
  isManager: boolean;
}

/** Fails unless the workspace exists and the viewer has accepted the invitation to it. */
export function seatOf(world: BackendWorld, viewer: LinkedViewer, organizationId: string): Seat {
  const workspace = existingWorkspace(world, organizationId);
  const membership = workspace.memberOf(viewer.telegramUserId);
  if (membership?.invitationStatus !== 'accepted') {
    throw refusals.forbidden('you are not a member of this workspace');
  }
  const isManager = isManagerRole(membership.role);
  return { workspace, membership, userId: viewer.telegramUserId, isManager };
}

function existingWorkspace(world: BackendWorld, organizationId: string): Workspace {
  const workspace = world.workspace(organizationId);
  if (workspace?.organization.status !== 'active') throw refusals.unknownWorkspace(organizationId);
  return workspace;
}

export function isManagerRole(role: Membership['role'] | undefined): boolean {
  return role === 'owner' || role === 'admin';
}

export function requireRight(seat: Seat, right: WorkspaceRight): void {
  const roles: Membership['role'][] = workspaceRights[right];
  if (!roles.includes(seat.membership.role)) {
    throw refusals.forbidden(`this needs the role ${roles.join(' or ')}`);
  }
}

/** Returns the subgroup; fails unless it exists and the viewer has the right in it. */
export function requireSubgroupRight(seat: Seat, subgroupId: string, right: SubgroupRight): Subgroup {
  const subgroup = existingSubgroup(seat.workspace, subgroupId);
  const role = seat.workspace.subgroupMemberOf(subgroupId, seat.userId)?.role;
  const roles: Membership['role'][] = subgroupRights[right];
  if (!seat.isManager && !(role && roles.includes(role))) {
    throw refusals.forbidden('your role in this subgroup does not allow it');
  }
  return subgroup;
}

export function existingSubgroup(workspace: Workspace, subgroupId: string): Subgroup {
  const subgroup = workspace.find('subgroup', subgroupId);
  if (subgroup?.status !== 'active') throw refusals.unknownSubgroup(subgroupId);
  return subgroup;
}

/** Finds a workspace chat by the workspace's own id of it. */
export function existingChat(workspace: Workspace, chatId: string): GroupChat {
  const chat = workspace.find('group_chat', chatId);
  if (chat?.status !== 'active') throw refusals.unknownChat(chatId);
  return chat;
}

export function existingMember(workspace: Workspace, telegramUserId: string): Membership {
  const membership = workspace.memberOf(telegramUserId);
  if (!membership) throw refusals.unknownMember();
  return membership;
}
