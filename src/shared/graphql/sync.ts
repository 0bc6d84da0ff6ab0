/*
 * Builds the texts of the sync queries, the subscriptions and the privileged-session mutation
 * once, while the module loads. Each operation is written in printed form and goes through
 * `document`, which appends the fragments that it spreads; one without spreads, such as
 * `OrganizationQuickLinks`, stays as written. The later snapshot queries take a `snapshotId`,
 * which `SnapshotStart` selects, and the later integrity queries take an `auditId`, which
 * `IntegrityStart` selects. Queries that accept a `nextToken` also select one in their page
 * information. `SyncOrganization` and both subscriptions share the same event fragment, so changes
 * have one shape whether fetched or streamed.
 */
import { completeDocument } from './document';
import { workspaceFragments } from './fragments';

/**
 * A misspelt spread throws as soon as this module is imported, not when the operation is first
 * sent. For example, `OnOrgChange` spreads only `OrgPatchBatchFields`, but that leads to the
 * event, the payload and the four record fragments. Its text therefore ends with seven fragments,
 * the records first and the batch last, as the keys of `workspaceFragments` are ordered.
 */
const document = (operation: string) => completeDocument(operation, workspaceFragments);

/** The documents that keep the local copy of the workspaces current. */
export const syncDocuments = {
  bootstrap: document(`query Bootstrap {
  bootstrap {
    organizations {
      ...BootstrapOrganizationFields
    }
    memberships {
      ...MembershipFields
    }
  }
}`),
  snapshotStart: document(`query SnapshotStart($orgId: ID!) {
  snapshotStart(orgId: $orgId) {
    ...SnapshotStartFields
  }
}`),
  organizationQuickLinks: document(`query OrganizationQuickLinks($orgId: ID!) {
  organizationQuickLinks(orgId: $orgId) {
    linksIsSet
    organizationId
    revision
    links {
      id
      displayText
      url
      description
      iconType
      iconValue
    }
  }
}`),
  snapshotSubgroups: document(`query SnapshotSubgroups($orgId: ID!, $snapshotId: ID!) {
  snapshotSubgroups(orgId: $orgId, snapshotId: $snapshotId) {
    ...SubgroupFields
  }
}`),
  snapshotChats:
    document(`query SnapshotChats($orgId: ID!, $snapshotId: ID!, $nextToken: AWSJSON, $limit: Int) {
  snapshotChats(
    orgId: $orgId
    snapshotId: $snapshotId
    nextToken: $nextToken
    limit: $limit
  ) {
    ...GroupChatPageFields
  }
}`),
  snapshotMemberships:
    document(`query SnapshotMemberships($orgId: ID!, $snapshotId: ID!, $nextToken: AWSJSON, $limit: Int) {
  snapshotMemberships(
    orgId: $orgId
    snapshotId: $snapshotId
    nextToken: $nextToken
    limit: $limit
  ) {
    ...MembershipPageFields
  }
}`),
  syncOrganization: document(`query SyncOrganization($orgId: ID!, $cursor: String, $limit: Int) {
  syncOrganization(orgId: $orgId, cursor: $cursor, limit: $limit) {
    ...SyncOrganizationResponseFields
  }
}`),
  integrityStart: document(`query IntegrityStart($orgId: ID!) {
  integrityStart(orgId: $orgId) {
    auditId
    orgId
    auditCursor
    hashVersion
    rootHash
    counts
    createdAtMs
    expiresAt
    rootStatus
    latestTipCursor
    computedAtMs
  }
}`),
  integrityManifest:
    document(`query IntegrityManifest($orgId: ID!, $auditId: ID!, $nextToken: AWSJSON, $limit: Int) {
  integrityManifest(
    orgId: $orgId
    auditId: $auditId
    nextToken: $nextToken
    limit: $limit
  ) {
    auditCursor
    items {
      entityType
      entityId
      rev
      integrityHash
    }
    pageInfo {
      nextToken
    }
  }
}`),
  integrityEntities: document(`query IntegrityEntities($orgId: ID!, $auditId: ID!, $entityIds: [String!]!) {
  integrityEntities(orgId: $orgId, auditId: $auditId, entityIds: $entityIds) {
    auditCursor
    items {
      entityType
      entityId
      rev
      integrityHash
      payload
    }
  }
}`),
} as const;

/** Starts a short period in which the backend accepts deletions. */
export const startPrivilegedSessionDocument =
  document(`mutation StartPrivilegedSession($input: StartPrivilegedSessionInput!) {
  startPrivilegedSession(input: $input) {
    id
    expiresAt
  }
}`);

/**
 * The real-time streams: the changes of one workspace, and the changes of the signed-in person's list of
 * workspaces.
 */
export const workspaceSubscriptions = {
  onOrgChange: document(`subscription OnOrgChange($orgId: ID!) {
  onOrgChange(orgId: $orgId) {
    ...OrgPatchBatchFields
  }
}`),
  onMyOrgsChange: document(`subscription OnMyOrgsChange($telegramUserId: String!) {
  onMyOrgsChange(telegramUserId: $telegramUserId) {
    ...UserOrgPatchBatchFields
  }
}`),
} as const;
