/** The page's requests to change a workspace, and their results. */
import type { SubgroupRole, WorkspaceRole } from './roles';
import type { GroupChatType, OrgPatchBatch, QuickLink } from './workspace-records';

/** A Telegram user or chat id; the main process turns it into text. */
export type TelegramId = string | number;

export interface InWorkspace {
  organizationId: string;
}

export interface InSubgroup extends InWorkspace {
  subgroupId: string;
}

// ------------------------------------------------------------------------------------ workspaces and subgroups

/** A field that is absent stays as it is; null clears it. */
export interface AvatarFields {
  avatarType?: string | null;
  avatarColor?: string | null;
  avatarIcon?: string | null;
  avatarImage?: string | null;
}

export type QuickLinkInput = Pick<QuickLink, 'id' | 'displayText' | 'url'> & Partial<QuickLink>;

/** For each workspace. */
export const MAX_QUICK_LINKS = 4;
export const QUICK_LINKS_FULL_TEXT = `A workspace has room for ${MAX_QUICK_LINKS} quick links. Clear one of them first.`;

export interface CreateOrganizationRequest extends AvatarFields {
  name: string;
}

export interface UpdateOrganizationRequest extends InWorkspace, AvatarFields {
  name?: string;
  quickLinks?: QuickLinkInput[] | null;
  /** The list that the user has changed into `quickLinks`. With it, what colleagues changed meanwhile is kept. */
  knownQuickLinks?: QuickLinkInput[];
}

export interface CreateSubgroupRequest extends InWorkspace, AvatarFields {
  name: string;
}

export interface UpdateSubgroupRequest extends InSubgroup, AvatarFields {
  name?: string;
}

/** An image that the user has picked. */
export interface AvatarUpload {
  bytes: Uint8Array | ArrayBuffer;
  /** "image/png", "image/webp" or "image/jpeg"; it must be what the bytes are. */
  contentType: string;
  fileSizeBytes: number;
  fileName?: string;
}

export interface AvatarUploadInput extends InWorkspace, AvatarUpload {}

export interface OrganizationSaveRequest extends AvatarFields {
  /** A new workspace needs one. */
  name?: string;
  /** 1 to 128 characters; a repeated id gets the first answer. */
  requestId: string;
  /** Absent or null creates a workspace. */
  organizationId?: string | null;
  quickLinks?: QuickLinkInput[] | null;
  removeAvatar?: boolean;
  upload?: AvatarUpload | null;
}

export type OrganizationSaveStep = 'removeAvatar' | 'update' | 'create' | 'uploadAvatar';

export interface OrganizationSaveResult {
  ok: boolean;
  /** Set as soon as the workspace exists, also when a later step failed. */
  orgId: string | null;
  completed: OrganizationSaveStep[];
  error: string | null;
}

// --------------------------------------------------------------------------------------- what cannot be undone

export interface PrivilegedSessionRequest {
  scope: 'ACCOUNT_DELETE' | 'ORG_DELETE' | 'SUBGROUP_DELETE';
  organizationId?: string | null;
}

/** Granted shortly after the user has typed their password again. */
export interface PrivilegedSession {
  id: string;
  expiresAt: string;
}

export interface Privileged {
  privSessionId: string;
}

export interface BlockingWorkspace {
  id: string;
  name: string;
}

export interface AccountDeletionEligibility {
  eligible: boolean;
  /** The user owns these, and must hand them over or delete them first. */
  blockingOwnedWorkspaces: BlockingWorkspace[];
}

export interface AccountDeletionAnswer {
  /** "REQUESTED" when the backend has accepted, "BLOCKED" while workspaces stand in the way. */
  status: string;
  requestedAt: string | null;
  blockingOwnedWorkspaces: BlockingWorkspace[];
}

/** A value of the backend that is kept current; a failed load leaves the last value standing. */
export interface RefreshableSnapshotState<Value> {
  revision: number;
  value: Value | null;
  refreshing: boolean;
  error: string | null;
}

export interface DeletionEligibilityEvent {
  subscriptionId: string;
  snapshot: RefreshableSnapshotState<AccountDeletionEligibility>;
}

// -------------------------------------------------------------------------------------------------------- chats

export interface WorkspaceChatRequest extends InWorkspace {
  /** A Telegram chat id, or the id of the workspace's record of the chat. */
  chatId: TelegramId;
}

export interface UpdateChatTypeRequest extends WorkspaceChatRequest {
  type: GroupChatType;
}

export interface SubgroupChatRequest extends WorkspaceChatRequest, InSubgroup {}

export interface AddChatsToSubgroupRequest extends InSubgroup {
  chatIds: readonly TelegramId[];
}

export interface OnboardChatsRequest extends InWorkspace {
  telegramChatIds: readonly TelegramId[];
  /** Default: "external". */
  type?: GroupChatType;
  suppressBulkProgress?: boolean;
}

/** A chat for which no chat that a workspace can manage was found. */
export interface UpgradeFailure {
  chatId: string;
  code: string;
  error: string;
}

export interface OnboardChatsResult extends OrgPatchBatch {
  /** From an asked chat id to that of its supergroup, where they differ. */
  chatIdMappings: Record<string, string>;
  upgradeFailures: UpgradeFailure[];
}

/** Several steps on Telegram and the backend that the user asked for with one action. */
export type ChatCommand = InWorkspace & {
  /** 1 to 128 characters; a repeated id gets the first answer. */
  requestId: string;
} & (
    | { kind: 'create'; title: string; description?: string; subgroupId?: string | null }
    | {
        kind: 'attach';
        chatIds: readonly TelegramId[];
        /** Those of `chatIds` that the workspace does not have yet. */
        newChatIds?: readonly TelegramId[];
        subgroupId?: string | null;
        /** Members of the subgroup who are to be added to the chats. */
        userIds?: readonly TelegramId[];
      }
    | { kind: 'offboard'; chatIds: readonly TelegramId[] }
    | { kind: 'delete'; chatId: TelegramId }
  );

export interface ChatCommandResult {
  /** The chat that was created. */
  chatId?: number;
  chatIds: string[];
  /** The names of the steps that were done, in order. */
  completed: string[];
  error: string | null;
  upgradeFailures: UpgradeFailure[];
}

// ------------------------------------------------------------------------------------------------------ members

export interface AddUsersToOrgRequest extends InWorkspace {
  targetUserTelegramIds: readonly TelegramId[];
  role?: WorkspaceRole;
  invitationNote?: string | null;
  suppressBulkProgress?: boolean;
}

export interface AddUsersToSubgroupRequest extends InSubgroup {
  targetUserTelegramIds: readonly TelegramId[];
  role?: SubgroupRole;
}

export interface WorkspaceMemberRequest extends InWorkspace {
  targetUserTelegramId: TelegramId;
}

export interface SubgroupMemberRequest extends WorkspaceMemberRequest, InSubgroup {}

export interface UpdateOrgMemberRoleRequest extends WorkspaceMemberRequest {
  /** "owner" hands the workspace over. */
  newRole: WorkspaceRole;
}

export interface UpdateSubgroupMemberRoleRequest extends SubgroupMemberRequest {
  newRole: SubgroupRole;
}

export interface AssignSubgroupTeamLeadRequest extends WorkspaceMemberRequest {
  subgroupIds: readonly string[];
  /** The role that the page showed; the backend refuses when it has changed. */
  expectedWorkspaceRole: string;
  confirmAdminDemotion?: boolean;
  requestId: string;
}

// --------------------------------------------------------------------------------------------------- change log

export interface OrgChangeLogRequest {
  orgId: string;
  beforeCursor?: string | null;
  /** 1 to 100; default 100. */
  limit?: number;
}

export interface OrgChangeLogItem {
  orgId: string;
  cursor: string;
  tsMs: number;
  op: string;
  entityType: string;
  entityId: string;
  /** A record, or its JSON text. */
  payload: unknown;
}

export interface OrgChangeLogPage {
  /** Newest first. */
  items?: OrgChangeLogItem[];
  nextCursor?: string | null;
}

export interface OrgNotificationReadState {
  orgId: string;
  telegramUserId: string;
  readCursor: string | null;
  readAtMs: number | null;
  latestCursor: string | null;
  unreadCount: number;
}

/** The message of every failure for want of a connection. */
export const SERVER_UNREACHABLE_TEXT =
  'The Zulvo server could not be reached. Check your connection and try again.';

/** The backend's refusal of a new owner, and the text that the user sees. */
export const OWNERSHIP_TRANSFER_TARGET_INELIGIBLE = 'OWNERSHIP_TRANSFER_TARGET_INELIGIBLE';
export const INELIGIBLE_OWNER_TEXT =
  'Ownership can only be transferred to an active member who has accepted their invitation.';
