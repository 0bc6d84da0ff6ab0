import type {
  InvitationStatus,
  ManagedChatType,
  QuickLink,
  SubgroupRole,
  WorkspaceRole,
} from '../world/types';

// The workspace records as they are transferred. `rev` sorts like the change cursors: a later version of a
// record has a higher one. Records are never changed in place, so a snapshot only keeps references.

interface Versioned {
  rev: string;
  status: 'active' | 'removed';
}

interface WithAvatar {
  avatarType: string | null;
  avatarColor: string | null;
  avatarIcon: string | null;
  avatarImage: string | null;
}

export interface Organization extends Versioned, WithAvatar {
  __typename: 'Organization';
  id: string;
  name: string;
  creatorTelegramId: string;
  creationDate: string;
  subgroupsCount: number;
  chatsCount: number;
  usersCount: number;
  /** Null while they have never been set. */
  quickLinks: QuickLink[] | null;
}

export interface Subgroup extends Versioned, WithAvatar {
  __typename: 'Subgroup';
  id: string;
  organizationId: string;
  name: string;
  creatorTelegramId: string;
  creationDate: string;
  chatsCount: number;
  usersCount: number;
}

export interface GroupChat extends Versioned {
  __typename: 'GroupChat';
  id: string;
  organizationId: string;
  telegramChatId: string;
  onboardedByOrgId: string;
  onboardedByUserId: string;
  subgroupAddedByUserId: string | null;
  /** Null before the first subgroup; `noSubgroup` once it was removed from one. */
  subgroupId: string | null;
  creationDate: string;
  type: ManagedChatType;
}

/** The value of `GroupChat.subgroupId` after a chat was removed from its subgroup. */
export const noSubgroup = 'uncategorized';

export interface Membership extends Versioned {
  __typename: 'Membership';
  id: string;
  organizationId: string;
  entityId: string;
  entityType: 'organization' | 'subgroup';
  telegramUserId: string;
  role: WorkspaceRole | SubgroupRole;
  joinedAt: string | null;
  invitationStatus: InvitationStatus;
  invitedByTelegramId: string | null;
  invitedAt: string | null;
  invitationNote: string | null;
}

/** The kinds of record, under the names that change events use. */
export interface RecordKinds {
  organization: Organization;
  subgroup: Subgroup;
  group_chat: GroupChat;
  membership: Membership;
}
export type EntityType = keyof RecordKinds;
export type WorkspaceRecord = RecordKinds[EntityType];

export const entityTypeOf: Record<WorkspaceRecord['__typename'], EntityType> = {
  Organization: 'organization',
  Subgroup: 'subgroup',
  GroupChat: 'group_chat',
  Membership: 'membership',
};

export interface OrgPatchEvent {
  /** Removed records are sent as an upsert with the status `removed`. */
  op: 'UPSERT';
  entityType: EntityType;
  entityId: string;
  cursor: string;
  tsMs: number;
  payload: WorkspaceRecord;
}

export interface OrgPatchBatch {
  orgId: string;
  events: OrgPatchEvent[];
}

export function membershipId(entityId: string, telegramUserId: string): string {
  return `${entityId}:${telegramUserId}`;
}
