/*
 * Holds the named fragments from which the GraphQL documents take their selections. They build on
 * one another: a batch spreads its events, an event spreads its payload, and the payload picks the
 * fragment for the type of record that it holds. `completeDocument` follows these spreads by key,
 * so each key has to equal the name inside its fragment's text. The order of the keys is also the
 * order in which fragments are appended to a document.
 */
import type { Fragments } from './document';

/**
 * Shared by `OrganizationFields` and `BootstrapOrganizationFields`; only the first adds
 * `quickLinks`. The template that inserts this text indents its first line, while the later lines
 * carry their own two spaces. Other spacing would break the test that compares each document with
 * its printed form.
 */
const organizationFields = `id
  name
  creatorTelegramId
  creationDate
  subgroupsCount
  chatsCount
  usersCount
  avatarType
  avatarColor
  avatarIcon
  avatarImage`;

/**
 * These fields stand one level deeper, inside `quickLinks`, so the lines after the first carry
 * four spaces.
 */
const quickLinkFields = `id
    displayText
    url
    description
    iconType
    iconValue`;

/** The selections for a workspace's records, changes and pages. */
export const workspaceFragments: Fragments = {
  OrganizationFields: `fragment OrganizationFields on Organization {
  ${organizationFields}
  quickLinks {
    ${quickLinkFields}
  }
  rev
  status
}`,
  SubgroupFields: `fragment SubgroupFields on Subgroup {
  id
  organizationId
  name
  creatorTelegramId
  creationDate
  chatsCount
  usersCount
  avatarType
  avatarColor
  avatarIcon
  avatarImage
  rev
  status
}`,
  GroupChatFields: `fragment GroupChatFields on GroupChat {
  id
  organizationId
  telegramChatId
  onboardedByOrgId
  onboardedByUserId
  subgroupAddedByUserId
  subgroupId
  creationDate
  type
  rev
  status
}`,
  MembershipFields: `fragment MembershipFields on Membership {
  id
  organizationId
  entityId
  entityType
  telegramUserId
  role
  joinedAt
  invitationStatus
  invitedByTelegramId
  invitedAt
  invitationNote
  rev
  status
}`,
  OrgPatchPayloadFields: `fragment OrgPatchPayloadFields on OrgPatchPayload {
  __typename
  ... on Organization {
    ...OrganizationFields
  }
  ... on Subgroup {
    ...SubgroupFields
  }
  ... on GroupChat {
    ...GroupChatFields
  }
  ... on Membership {
    ...MembershipFields
  }
}`,
  OrgPatchEventFields: `fragment OrgPatchEventFields on OrgPatchEvent {
  op
  entityType
  entityId
  cursor
  tsMs
  payload {
    ...OrgPatchPayloadFields
  }
}`,
  OrgPatchBatchFields: `fragment OrgPatchBatchFields on OrgPatchBatch {
  orgId
  events {
    ...OrgPatchEventFields
  }
}`,
  UserOrgPatchBatchFields: `fragment UserOrgPatchBatchFields on UserOrgPatchBatch {
  telegramUserId
  events {
    ...OrgPatchEventFields
  }
}`,
  BootstrapOrganizationFields: `fragment BootstrapOrganizationFields on Organization {
  ${organizationFields}
  rev
  status
}`,
  SnapshotStartFields: `fragment SnapshotStartFields on SnapshotStart {
  orgId
  snapshotId
  baselineCursor
  startedAtMs
}`,
  SnapshotPageInfoFields: `fragment SnapshotPageInfoFields on SnapshotPageInfo {
  nextToken
}`,
  GroupChatPageFields: `fragment GroupChatPageFields on GroupChatPage {
  items {
    ...GroupChatFields
  }
  pageInfo {
    ...SnapshotPageInfoFields
  }
}`,
  MembershipPageFields: `fragment MembershipPageFields on MembershipPage {
  items {
    ...MembershipFields
  }
  pageInfo {
    ...SnapshotPageInfoFields
  }
}`,
  SyncOrganizationResponseFields: `fragment SyncOrganizationResponseFields on SyncOrganizationResponse {
  orgId
  tipCursor
  nextCursor
  events {
    ...OrgPatchEventFields
  }
}`,
};
