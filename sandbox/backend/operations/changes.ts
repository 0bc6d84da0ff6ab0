/*
 * Declares the GraphQL record types and patch batches that the mutations of other families answer
 * with, and decides who may open the two subscriptions. It has no resolvers of its own: an
 * admission lets the viewer in by returning and turns them away by throwing. Changes of one
 * workspace require a seat in it, while the personal list of workspaces requires the viewer's own
 * user id.
 */
import { seatOf } from '../access';
import { refusals } from '../errors';
import type { OperationFamily, Services } from './family';

/** The record types that the other families return, and the subscriptions to changes. */
export function changeOperations({ world }: Services): OperationFamily {
  return {
    schema,
    resolvers: {},
    admissions: {
      // Called for its check; the same lookup guards the queries and mutations on a workspace.
      onOrgChange: ({ orgId }: { orgId: string }, { viewer }) => seatOf(world, viewer, orgId),
      onMyOrgsChange({ telegramUserId }: { telegramUserId: string }, { viewer }) {
        // The id is an argument chosen by the client, so it must equal the viewer's own.
        if (telegramUserId !== viewer.telegramUserId) {
          throw refusals.forbidden('this is the workspace list of somebody else');
        }
      },
    },
  };
}

/**
 * Schemas of other families name OrgPatchBatch without declaring it, so they are valid only when
 * combined with this one. The payload is a union, so clients select its fields through fragments
 * on the concrete types. A field added to one of these records has to be declared here before
 * clients can ask for it.
 */
const schema = /* GraphQL */ `
  type QuickLink {
    id: ID!
    displayText: String!
    url: String!
    description: String
    iconType: String
    iconValue: String
  }

  type Organization {
    id: ID!
    name: String!
    creatorTelegramId: String
    creationDate: String
    subgroupsCount: Int
    chatsCount: Int
    usersCount: Int
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
    avatarImageUrl: String
    quickLinks: [QuickLink!]
    rev: String!
    status: String!
  }

  type Subgroup {
    id: ID!
    organizationId: ID!
    name: String!
    creatorTelegramId: String
    creationDate: String
    chatsCount: Int
    usersCount: Int
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
    rev: String!
    status: String!
  }

  type GroupChat {
    id: ID!
    organizationId: ID!
    telegramChatId: String!
    onboardedByOrgId: ID!
    onboardedByUserId: String!
    subgroupAddedByUserId: String
    subgroupId: ID
    creationDate: String
    type: String!
    rev: String!
    status: String!
  }

  type Membership {
    id: ID!
    organizationId: ID!
    entityId: ID!
    entityType: String!
    telegramUserId: String!
    role: String!
    joinedAt: String
    invitationStatus: String
    invitedByTelegramId: String
    invitedAt: String
    invitationNote: String
    rev: String!
    status: String!
  }

  union OrgPatchPayload = Organization | Subgroup | GroupChat | Membership

  type OrgPatchEvent {
    op: String!
    entityType: String!
    entityId: ID!
    cursor: String!
    tsMs: Float!
    payload: OrgPatchPayload
  }

  type OrgPatchBatch {
    orgId: ID!
    events: [OrgPatchEvent!]!
  }

  type UserOrgPatchBatch {
    telegramUserId: String!
    events: [OrgPatchEvent!]!
  }

  extend type Subscription {
    onOrgChange(orgId: ID!): OrgPatchBatch
    onMyOrgsChange(telegramUserId: String!): UserOrgPatchBatch
  }
`;
