import { type Db, prepared } from '../../services/sqlite';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../shared/membership-workflows';
import {
  getChatActionRules,
  memberRoleAssignmentRules,
  subgroupCapabilities,
  subgroupMemberActions,
} from '../../shared/roles';
import { readOrgSyncState } from '../../sync';

const readyStatuses: ReadonlySet<string> = new Set(['SYNCED', 'CATCHING_UP', 'BASELINE_READY']);

/** The part of a decision that says what should happen where, without the people. */
export type Decision = Pick<MembershipWorkflowInput, 'organizationId' | 'subgroupId' | 'action'>;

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

  /** Fails unless the viewer may make the change. */
  authorize(input: MembershipWorkflowInput): void {
    const { organizationId, subgroupId } = input;
    const actorRole = this.actorRole(organizationId);
    if (subgroupId && !this.hasSubgroup(organizationId, subgroupId)) {
      throw new Error('Subgroup no longer exists');
    }
    if (!this.isPermitted(input, actorRole)) throw new Error('Membership operation is not permitted');
  }

  /** Fails unless the backend has already made the change that only Telegram is to follow. */
  assertConfirmed(input: MembershipWorkflowInput): void {
    if (!input.telegramOnly || input.userIds.every((userId) => this.subgroupRole(input, userId))) return;
    throw new Error('Subgroup membership must be confirmed before adding Telegram access');
  }

  /** Fails while the workspace is not loaded: a decision would miss the chats that are not loaded yet. */
  assertLoaded(organizationId: string): void {
    if (this.isReady(organizationId)) return;
    this.actorRole(organizationId); // fails for a non-member, whose copy would never be loaded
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

  /** Whether the user's membership matches the decision: in after an addition, out after a removal. */
  holdsFor(input: Decision, userId: string): boolean {
    const role = input.subgroupId
      ? this.subgroupRole(input, userId)
      : this.workspaceRole(input.organizationId, userId);
    return (role !== null) === (input.action === 'add');
  }

  /** Whether somebody has taken the user out again, or back in, since the workflow began. */
  wasReversed({ input, startedAt, joinedAt }: MembershipWorkflow, userId: string): boolean {
    const place = this.place(input, userId);
    if (!place) return false;
    if (input.action === 'add') return place.status === 'removed' && place.changedAt > startedAt;
    return place.status === 'active' && joinedAt !== undefined && place.joinedAt !== joinedAt;
  }

  /** When the user joined the decision's workspace or subgroup; null for a non-member. */
  joinedAt(decision: Decision, userId: string): string | number | null {
    const place = this.place(decision, userId);
    return place?.status === 'active' ? place.joinedAt : null;
  }

  /** The user's record there, even if they were removed. */
  private place({ organizationId, subgroupId }: Decision, userId: string) {
    return prepared<{ status: string; joinedAt: string | number | null; changedAt: number }>(
      this.getDb(),
      `SELECT status, joinedAt, updated_at_ms AS changedAt FROM memberships
       WHERE organizationId = ? AND entityId = ? AND telegramUserId = ? ORDER BY rev DESC`,
    ).get(organizationId, subgroupId ?? organizationId, userId);
  }

  /** Whether the user is a member of the workspace or invited to it. */
  isInWorkspace(organizationId: string, userId: string): boolean {
    return this.membership(organizationId, 'organization', organizationId, userId) !== undefined;
  }

  /**
   * Whether the decision still applies to the user in this chat, which the workspace may know by either id.
   */
  holdsInChat(decision: Decision, userId: string, chatIds: readonly string[]): boolean {
    if (!this.holdsFor(decision, userId)) return false;
    const { organizationId, subgroupId, action } = decision;
    const places = this.subgroupsOf(organizationId, chatIds);
    if (action === 'add') {
      if (!subgroupId) return places.length > 0;
      return places.includes(subgroupId) && this.hasSubgroup(organizationId, subgroupId);
    }
    // The chat may have moved to another subgroup, to which the user may belong.
    return !places.some((place) => place && this.subgroupRole({ organizationId, subgroupId: place }, userId));
  }

  /** Whether the viewer may remove the chat from its workspace, or replace it. */
  mayOffboard(chat: { organizationId: string; onboardedByUserId: string | null }): boolean {
    const actorUserId = this.viewer();
    const { canOffboardFromWorkspace } = getChatActionRules({
      workspaceRole: this.workspaceRole(chat.organizationId, actorUserId),
      actorUserId,
      onboardedByUserId: chat.onboardedByUserId,
      hasCurrentSubgroup: false,
    });
    return canOffboardFromWorkspace;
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

  /** One entry for each of the chats that the workspace has; null or "uncategorized" for one in no subgroup. */
  private subgroupsOf(organizationId: string, chatIds: readonly string[]): Array<string | null> {
    return prepared<{ subgroupId: string | null }>(
      this.getDb(),
      `SELECT subgroupId FROM group_chats WHERE organizationId = ? AND status = 'active'
         AND telegramChatId IN (SELECT value FROM json_each(?))`,
    )
      .all(organizationId, JSON.stringify(chatIds))
      .map(({ subgroupId }) => subgroupId);
  }

  private subgroupRole(
    { organizationId, subgroupId }: Pick<Decision, 'organizationId' | 'subgroupId'>,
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
