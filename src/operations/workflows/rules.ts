import { type Db, prepared } from '../../services/sqlite';
import type { MembershipWorkflowInput } from '../../shared/membership-workflows';
import { memberRoleAssignmentRules, subgroupCapabilities, subgroupMemberActions } from '../../shared/roles';
import { readOrgSyncState } from '../../sync';

const readyStatuses: ReadonlySet<string> = new Set(['SYNCED', 'CATCHING_UP', 'BASELINE_READY']);

/** What the local copy of a workspace says about a membership decision. */
export class MembershipRules {
  constructor(
    private readonly getDb: () => Db,
    private readonly viewer: () => string,
  ) {}

  /** Whether the copy holds all of the workspace's chats and members. */
  isReady(organizationId: string): boolean {
    const state = readOrgSyncState(this.getDb(), organizationId);
    return state !== null && Boolean(state.cursor) && readyStatuses.has(state.status);
  }

  isSynced(organizationId: string): boolean {
    return readOrgSyncState(this.getDb(), organizationId)?.status === 'SYNCED';
  }

  /** Fails unless the viewer may make the change. */
  authorize(input: MembershipWorkflowInput): void {
    const { organizationId, subgroupId, userIds } = input;
    const actorRole = this.actorRole(organizationId);
    if (subgroupId && !this.hasSubgroup(organizationId, subgroupId)) {
      throw new Error('Subgroup no longer exists');
    }
    if (!this.isPermitted(input, actorRole)) throw new Error('Membership operation is not permitted');
    if (input.telegramOnly && !userIds.every((userId) => this.subgroupRole(input, userId))) {
      throw new Error('Subgroup membership must be confirmed before adding Telegram access');
    }
  }

  /** Fails while the workspace is not loaded: a decision would miss the chats that are not known yet. */
  assertLoaded(organizationId: string): void {
    if (this.isReady(organizationId)) return;
    this.actorRole(organizationId); // a stranger's workspace will never be loaded
    throw new Error('Workspace data is being prepared. Please try again shortly.');
  }

  /** The chats that the input names, or else all of its subgroup or workspace. */
  captureChats({ organizationId, subgroupId, chatIds }: MembershipWorkflowInput): string[] {
    const scope = prepared<{ chatId: string }>(
      this.getDb(),
      `SELECT telegramChatId AS chatId FROM group_chats
       WHERE organizationId = @organizationId AND status = 'active' AND (@subgroupId IS NULL OR subgroupId = @subgroupId)
       ORDER BY telegramChatId`,
    )
      .all({ organizationId, subgroupId: subgroupId ?? null })
      .map(({ chatId }) => String(chatId));
    const inScope = new Set(scope);
    if (chatIds?.some((chatId) => !inScope.has(chatId))) {
      throw new Error('Chat target is no longer in this scope');
    }
    return chatIds ?? scope;
  }

  /** Whether the user is where the decision wants them: in after an addition, out after a removal. */
  holdsFor(input: MembershipWorkflowInput, userId: string): boolean {
    const role = input.subgroupId
      ? this.subgroupRole(input, userId)
      : this.workspaceRole(input.organizationId, userId);
    return (role !== null) === (input.action === 'add');
  }

  verifyMembership(input: MembershipWorkflowInput): void {
    if (input.userIds.every((userId) => this.holdsFor(input, userId))) return;
    throw new Error('Membership changed before Telegram access could be updated. Review the operation.');
  }

  private isPermitted(input: MembershipWorkflowInput, actorRole: string): boolean {
    const actorUserId = this.viewer();
    const actorSubgroupRole = this.subgroupRole(input, actorUserId);
    if (input.action === 'add') return subgroupCapabilities(actorRole, actorSubgroupRole).canAddMembers;
    return input.userIds.every((targetUserId) => {
      const targetRole = this.workspaceRole(input.organizationId, targetUserId);
      const parties = { actorUserId, actorRole, targetUserId };
      const { canRemove } = input.subgroupId
        ? subgroupMemberActions({
            ...parties,
            actorSubgroupRole,
            targetWorkspaceRole: targetRole,
            targetSubgroupRole: this.subgroupRole(input, targetUserId),
          })
        : memberRoleAssignmentRules({ ...parties, targetRole });
      return canRemove;
    });
  }

  private actorRole(organizationId: string): string {
    const role = this.workspaceRole(organizationId, this.viewer());
    if (!role) throw new Error('Workspace membership is unavailable');
    return role;
  }

  private workspaceRole(organizationId: string, userId: string): string | null {
    const row = this.membership(organizationId, 'organization', organizationId, userId);
    return row?.invitationStatus === 'accepted' ? row.role : null;
  }

  private subgroupRole(
    { organizationId, subgroupId }: MembershipWorkflowInput,
    userId: string,
  ): string | null {
    return subgroupId
      ? (this.membership(organizationId, 'subgroup', subgroupId, userId)?.role ?? null)
      : null;
  }

  private membership(...key: [organizationId: string, entityType: string, entityId: string, userId: string]) {
    return prepared<{ role: string; invitationStatus: string }>(
      this.getDb(),
      `SELECT role, invitationStatus FROM memberships
       WHERE organizationId = ? AND entityType = ? AND entityId = ? AND telegramUserId = ? AND status = 'active'`,
    ).get(...key);
  }

  private hasSubgroup(organizationId: string, subgroupId: string): boolean {
    const sql = "SELECT 1 FROM subgroups WHERE id = ? AND organizationId = ? AND status = 'active'";
    return prepared(this.getDb(), sql).get(subgroupId, organizationId) !== undefined;
  }
}
