import { type Db, prepared } from '../../services/sqlite';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../shared/membership-workflows';
import {
  getChatActionRules,
  isWorkspaceManagerRole,
  memberRoleAssignmentRules,
  subgroupCapabilities,
  subgroupMemberActions,
} from '../../shared/roles';
import { readOrgSyncState } from '../../sync';

const readyStatuses: ReadonlySet<string> = new Set(['SYNCED', 'CATCHING_UP', 'BASELINE_READY']);

const NO_MEMBER = 'Workspace membership is unavailable';

/** While a workspace is being loaded, the user's own membership may be missing: an unknown answer counts as accepted. */
const IS_JOINED = `workspace.status = 'active' AND NOT EXISTS (
  SELECT 1 FROM memberships AS own
  WHERE own.organizationId = workspace.id AND own.entityType = 'organization' AND own.entityId = workspace.id
    AND own.telegramUserId = @viewer AND own.status = 'active' AND own.invitationStatus <> 'accepted')`;

/** The part of a decision that says what should happen where, without the people. */
export type Decision = Pick<MembershipWorkflowInput, 'organizationId' | 'subgroupId' | 'action'>;

/** Where a workspace has a chat; without a subgroup, in the workspace as a whole. */
interface ChatPlace {
  organizationId: string;
  subgroupId: string | null;
}

/** What the local copies of the workspaces say about membership decisions. */
export class MembershipRules {
  constructor(
    private readonly getDb: () => Db,
    private readonly viewer: () => string,
  ) {}

  /** The workspaces that the user has, as far as the stored list knows; not those that they are only invited to. */
  joinedWorkspaces(): string[] {
    const sql = `SELECT id FROM organizations AS workspace WHERE ${IS_JOINED}`;
    return prepared<{ id: string }>(this.getDb(), sql)
      .all({ viewer: this.viewer() })
      .map(({ id }) => id);
  }

  /** Whether the copy is whole: while the workspace is being loaded, whoever is missing may still come. */
  isLoaded(organizationId: string): boolean {
    return Boolean(readOrgSyncState(this.getDb(), organizationId)?.cursor);
  }

  /** Whether the copy is whole and follows the backend, so that an interrupted workflow can go on. */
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

  /** The people whom only Telegram is to follow: those who are in the subgroup already. Fails when nobody is. */
  confirmedUsers(input: MembershipWorkflowInput): string[] {
    const confirmed = input.userIds.filter((userId) => this.subgroupRole(input, userId));
    if (confirmed.length > 0) return confirmed;
    throw new Error('Subgroup membership must be confirmed before adding Telegram access');
  }

  /** Fails while the workspace is not loaded: a decision would miss the chats that are not loaded yet. */
  assertLoaded(organizationId: string): void {
    if (this.isLoaded(organizationId)) return;
    if (!this.joinedWorkspaces().includes(organizationId)) throw new Error(NO_MEMBER);
    throw new Error('Workspace data is being prepared. Please try again shortly.');
  }

  /** All chats of the input's subgroup or workspace, or those among them that it names. */
  captureChats({ organizationId, subgroupId, chatIds }: MembershipWorkflowInput): string[] {
    const scope = prepared<{ chatId: string }>(
      this.getDb(),
      `SELECT telegramChatId AS chatId FROM group_chats
       WHERE organizationId = @organizationId AND status = 'active' AND (@subgroupId IS NULL OR subgroupId = @subgroupId)
       ORDER BY telegramChatId`,
    )
      .all({ organizationId, subgroupId: subgroupId ?? null })
      .map(({ chatId }) => String(chatId));
    return chatIds ? scope.filter((chatId) => chatIds.includes(chatId)) : scope;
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

  /**
   * Whether the person may have been in the subgroup and removed since the workflow began: a copy that was loaded
   * later has no record of that.
   */
  mayHaveBeenReversed({ input, startedAt }: MembershipWorkflow, userId: string): boolean {
    const loadedAt = readOrgSyncState(this.getDb(), input.organizationId)?.loaded_at_ms ?? 0;
    return input.action === 'add' && loadedAt > startedAt && !this.place(input, userId);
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
   * Whether the person may be added to, or taken out of, the chat now, by the newest decisions in all workspaces that
   * have it. Each may know the chat by any of the ids.
   */
  holdsInChat(decision: Decision, userId: string, chatIds: readonly string[]): boolean {
    const { organizationId, subgroupId, action } = decision;
    const places = this.placesOf(chatIds);
    const own = places.filter((place) => place.organizationId === organizationId);
    // Whoever is back in the workspace need not be back in all of its subgroups.
    if ((action === 'add' || subgroupId) && !this.holdsFor(decision, userId)) return false;
    if (action === 'add') return own.some((place) => !subgroupId || place.subgroupId === subgroupId);
    const isOwnDeparture = userId === this.viewer() && !this.workspaceRole(organizationId, userId);
    return (own.length > 0 || isOwnDeparture) && !places.some((place) => this.keeps(place, decision, userId));
  }

  /** Whether somebody has been taken out of the chat's workspace or subgroup since then, and belongs in it no more. */
  hasLostChatSince(chatId: string, userId: string, sinceMs: number): boolean {
    const places = this.placesOf([chatId]);
    const wasRemoved = ({ organizationId, subgroupId }: ChatPlace) =>
      [organizationId, subgroupId ?? organizationId].some((entityId) => {
        const place = this.place({ organizationId, subgroupId: entityId, action: 'add' }, userId);
        return place?.status === 'removed' && place.changedAt > sinceMs;
      });
    const belongs = (place: ChatPlace) =>
      this.keeps(place, { organizationId: place.organizationId, action: 'remove' }, userId);
    return places.some(wasRemoved) && !places.some(belongs);
  }

  /** The workspaces that have the chat. */
  workspacesOf(chatIds: readonly string[]): string[] {
    return this.placesOf(chatIds).map(({ organizationId }) => organizationId);
  }

  /**
   * Whether somebody belongs in a chat of that place although the decision removes them: as a member of its subgroup,
   * or as an administrator, who need not be in the subgroup.
   */
  private keeps(place: ChatPlace, removal: Decision, userId: string): boolean {
    if (place.subgroupId && this.subgroupRole(place, userId)) return true;
    const isOwn = place.organizationId === removal.organizationId;
    if (isOwn && removal.subgroupId) return false; // the person's role in the workspace did not change
    const role = this.workspaceRole(place.organizationId, userId);
    return isWorkspaceManagerRole(role) || (isOwn && !place.subgroupId && role !== null);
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
    if (!role) throw new Error(NO_MEMBER);
    return role;
  }

  private workspaceRole(organizationId: string, userId: string): string | null {
    const row = this.membership(organizationId, 'organization', organizationId, userId);
    return row?.invitationStatus === 'accepted' ? row.role : null;
  }

  private placesOf(chatIds: readonly string[]): ChatPlace[] {
    return prepared<ChatPlace>(
      this.getDb(),
      `SELECT record.organizationId, subgroup.id AS subgroupId
       FROM organizations AS workspace
       JOIN group_chats AS record ON record.organizationId = workspace.id AND record.status = 'active'
         AND record.telegramChatId IN (SELECT value FROM json_each(@chatIds))
       LEFT JOIN subgroups AS subgroup ON subgroup.id = record.subgroupId AND subgroup.status = 'active'
       WHERE ${IS_JOINED}`,
    ).all({ chatIds: JSON.stringify(chatIds), viewer: this.viewer() });
  }

  private subgroupRole(
    { organizationId, subgroupId }: { organizationId: string; subgroupId?: string | null },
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
