/** The contact side of the backend's schema, one text for each family of operations. */

export const syncSchema = /* GraphQL */ `
  enum ContactAttributeType {
    company
    position
  }

  enum ContactVisibility {
    workspace
    limited
    private
  }

  type ContactSubgroupAssignment {
    id: ID!
    organizationId: ID!
    contactId: ID!
    subgroupId: ID!
    rev: String!
  }

  type ContactSharedCore {
    id: ID!
    organizationId: ID!
    telegramUserId: String!
    name: String!
    firstName: String
    lastName: String
    username: String
    knownByUserIds: [String!]!
    telegramAccountState: String!
    lifecycleRev: String!
    sharedRev: String!
    visibilityMode: ContactVisibility!
    accessCount: Int!
    accessRev: String!
    recordOwnerId: String!
    companyOptionIds: [ID!]!
    positionOptionIds: [ID!]!
    subgroupAssignment: ContactSubgroupAssignment
    sharedNotesRev: String
    createdAt: String!
    updatedAt: String!
    rev: String!
  }

  type ContactAccessCapabilities {
    canRemoveGrant: Boolean!
    canTransferOwnershipTo: Boolean!
  }

  type ContactAccessEntry {
    id: ID!
    organizationId: ID!
    contactId: ID!
    telegramUserId: String!
    isRecordOwner: Boolean!
    hasImportedAccess: Boolean!
    hasGrantedAccess: Boolean!
    importedAt: String
    grantedAt: String
    grantedByUserId: String
    telegramState: String!
    blockedAt: String
    rev: String!
    capabilities: ContactAccessCapabilities
  }

  type ContactViewerOverlay {
    contactId: ID!
    viewerId: String!
    privateNotesRev: String
    overlayRev: String!
    viewerAccessGranted: Boolean!
    viewerAccessRev: String!
    viewerAccess: ContactAccessEntry
  }

  type ContactCapabilities {
    canView: Boolean!
    canEditFields: Boolean!
    canAddNote: Boolean!
    canStartChat: Boolean!
    canManageVisibility: Boolean!
    canManageIncludedPeople: Boolean!
    canModerateSharedNotes: Boolean!
    canTransferOwnership: Boolean!
    canDeleteFromWorkspace: Boolean!
    canRemoveSelf: Boolean!
    isRecordOwner: Boolean!
    hasImportedAccess: Boolean!
    hasGrantedAccess: Boolean!
    assignableSubgroupIds: [ID!]!
    removableSubgroupIds: [ID!]!
  }

  type ContactAccessPath {
    granted: Boolean!
    rev: String!
  }

  type ContactProjectionBundle {
    policyRevision: String!
    sharedCore: ContactSharedCore!
    viewerOverlay: ContactViewerOverlay!
    capabilities: ContactCapabilities!
    workspaceAccess: ContactAccessPath!
    viewerAccess: ContactAccessPath!
  }

  type ContactAttributeOption {
    id: ID!
    organizationId: ID!
    type: ContactAttributeType!
    name: String!
    normalizedName: String!
    status: String!
    rev: String!
    createdAt: String!
    updatedAt: String!
    deleted: Boolean!
    mutationStatus: String
  }

  type ContactProjectionEvent {
    id: ID!
    op: String!
    contactId: ID
    rev: String!
    tsMs: Float
    changeKind: String!
    eventKind: String!
    granted: Boolean
    option: ContactAttributeOption
    sharedCore: ContactSharedCore
    viewerOverlay: ContactViewerOverlay
    bundle: ContactProjectionBundle
  }

  type ContactLiveBatch {
    organizationId: ID!
    viewerId: String
    events: [ContactProjectionEvent!]!
  }

  type ContactSnapshot {
    snapshotId: ID!
    organizationId: ID!
    baselineCursor: String!
    policyRevision: String!
    startedAtMs: Float!
    expiresAt: String!
  }

  type ContactSnapshotPage {
    items: [ContactProjectionBundle!]!
    nextToken: String
  }

  type ContactSyncPage {
    events: [ContactProjectionEvent!]!
    nextCursor: String
    tipCursor: String
    policyRevision: String!
  }

  type ContactAudit {
    auditId: ID!
    organizationId: ID!
    auditCursor: String!
    policyRevision: String!
    rootHash: String!
    count: Int!
    hashVersion: Int!
    expiresAt: String!
  }

  type ContactAttributeSnapshot {
    snapshotId: ID!
    baselineCursor: String!
    startedAtMs: Float!
    expiresAt: String!
  }

  type ContactAttributeSnapshotPage {
    items: [ContactAttributeOption!]!
    nextToken: String
  }

  type ContactAttributeEvent {
    op: String!
    option: ContactAttributeOption!
  }

  type ContactAttributeSyncPage {
    events: [ContactAttributeEvent!]!
    nextCursor: String
    tipCursor: String
  }

  type ContactAttributeAudit {
    auditCursor: String!
    count: Int!
    rootHash: String!
  }

  extend type Query {
    contactSnapshotStart(organizationId: ID!): ContactSnapshot!
    snapshotContacts(organizationId: ID!, snapshotId: ID!, nextToken: String, limit: Int): ContactSnapshotPage!
    syncContacts(organizationId: ID!, cursor: String, limit: Int): ContactSyncPage!
    contactIntegrityStart(organizationId: ID!): ContactAudit!
    contactAttributeSnapshotStart(organizationId: ID!): ContactAttributeSnapshot!
    snapshotContactAttributes(organizationId: ID!, snapshotId: ID!, nextToken: String, limit: Int): ContactAttributeSnapshotPage!
    syncContactAttributes(organizationId: ID!, cursor: String, limit: Int, supportsDeletion: Boolean): ContactAttributeSyncPage!
    contactAttributeIntegrityStart(organizationId: ID!, supportsDeletion: Boolean): ContactAttributeAudit!
  }

  extend type Subscription {
    onContactWorkspaceProjectionChanged(organizationId: ID!): ContactLiveBatch
    onMyContactProjectionChanged(organizationId: ID!, viewerId: String!): ContactLiveBatch
  }
`;

/**
 * Depends on `syncSchema`: `ContactAccessPage` lists its `ContactAccessEntry`, and `extend type
 * Query` requires a root `Query` that is defined elsewhere in the assembled schema. The reads page
 * in different ways. `contactNotes` has no token and returns its list whole, with counts,
 * revisions and a hash to compare a copy against. Timeline and activity continue through
 * `nextToken`. The access list takes two steps: `contactAccessSnapshotStart` yields a `snapshotId`
 * with the count and root hash, and `snapshotContactAccess` then needs that id for its pages. A
 * `null` in `nextToken` is valid in each page type.
 */
export const readSchema = /* GraphQL */ `
  enum ContactNoteVisibility {
    shared
    only_me
  }

  type ContactNoteCapabilities {
    canEdit: Boolean!
    canDelete: Boolean!
  }

  type ContactNote {
    id: ID!
    authorTelegramUserId: String!
    body: String!
    visibility: ContactNoteVisibility!
    createdAt: String!
    updatedAt: String!
    rev: String!
    capabilities: ContactNoteCapabilities!
  }

  type ContactNotesPayload {
    items: [ContactNote!]!
    sharedCount: Int!
    privateCount: Int!
    sharedNotesRev: String
    privateNotesRev: String
    policyRevision: String!
    integrityHash: String!
    hashVersion: Int!
  }

  type ContactTimelineItem {
    id: ID!
    kind: String!
    payload: AWSJSON!
  }

  type ContactTimelinePage {
    items: [ContactTimelineItem!]!
    nextToken: String
  }

  type ContactAccessSnapshot {
    snapshotId: ID!
    accessRevision: String!
    policyRevision: String!
    count: Int!
    rootHash: String!
    expiresAt: String!
  }

  type ContactAccessPage {
    items: [ContactAccessEntry!]!
    nextToken: String
  }

  type ContactNotification {
    id: ID!
    contactId: ID!
    contactName: String
    eventType: String!
    createdAt: String!
    actorId: String
    subgroupId: ID
    subgroupName: String
  }

  extend type Query {
    contactNotes(organizationId: ID!, contactId: ID!): ContactNotesPayload!
    contactTimeline(organizationId: ID!, contactId: ID!, nextToken: String, limit: Int): ContactTimelinePage!
    contactActivity(organizationId: ID!, contactId: ID!, nextToken: String, limit: Int): ContactTimelinePage!
    contactAccessSnapshotStart(organizationId: ID!, contactId: ID!): ContactAccessSnapshot!
    snapshotContactAccess(organizationId: ID!, snapshotId: ID!, nextToken: String, limit: Int): ContactAccessPage!
    contactTransferCandidates(organizationId: ID!, contactId: ID!): [String!]!
    contactNotifications(organizationId: ID!, beforeCursor: String, limit: Int): [ContactNotification!]!
  }
`;

/**
 * Needs both earlier texts: the payloads use `ContactProjectionEvent` and
 * `ContactProjectionBundle` from `syncSchema`, and the notes use `ContactNotesPayload` and
 * `ContactNoteVisibility` from `readSchema`. Adding and updating a note share one input, so
 * `noteId` is nullable and the schema itself cannot insist on it for an update; deletion has its
 * own input, where it is required. `updateContact` demands both names, so a caller that changes
 * one must send the other too. `grantedUserIds` is also required, and an empty list names nobody.
 * `contact` in the access payload may be null, whereas `accessLost` must have a value.
 */
export const changeSchema = /* GraphQL */ `
  type ContactMutationPayload {
    status: String!
    events: [ContactProjectionEvent!]!
  }

  type ContactAccessMutationPayload {
    accessLost: Boolean!
    status: String!
    contact: ContactProjectionBundle
    events: [ContactProjectionEvent!]!
  }

  type ContactNoteMutationPayload {
    status: String!
    events: [ContactProjectionEvent!]!
    notes: ContactNotesPayload!
  }

  input ImportedContactInput {
    telegramUserId: String!
    name: String!
    firstName: String
    lastName: String
    username: String
    isBot: Boolean
    sharingMode: ContactVisibility
  }

  input ImportContactsInput {
    organizationId: ID!
    contacts: [ImportedContactInput!]!
  }

  input UpdateContactInput {
    organizationId: ID!
    contactId: ID!
    firstName: String!
    lastName: String!
  }

  input SetContactAttributeOptionsInput {
    organizationId: ID!
    contactId: ID!
    type: ContactAttributeType!
    optionIds: [ID!]!
  }

  input UpdateContactAccessInput {
    organizationId: ID!
    contactId: ID!
    mode: ContactVisibility!
    grantedUserIds: [String!]!
  }

  input RemoveMyContactAccessInput {
    organizationId: ID!
    contactId: ID!
  }

  input SetContactSubgroupInput {
    organizationId: ID!
    contactId: ID!
    subgroupId: ID
  }

  input ContactNoteInput {
    organizationId: ID!
    contactId: ID!
    noteId: ID
    body: String!
    visibility: ContactNoteVisibility!
  }

  input DeleteContactNoteInput {
    organizationId: ID!
    contactId: ID!
    noteId: ID!
  }

  input TransferContactOwnershipInput {
    organizationId: ID!
    contactId: ID!
    targetUserId: String!
  }

  input DeleteContactInput {
    organizationId: ID!
    contactId: ID!
  }

  extend type Mutation {
    importContacts(input: ImportContactsInput!): ContactMutationPayload!
    updateContact(input: UpdateContactInput!): ContactMutationPayload!
    setContactAttributeOptions(input: SetContactAttributeOptionsInput!): ContactMutationPayload!
    removeMyContactAccess(input: RemoveMyContactAccessInput!): ContactMutationPayload!
    setContactSubgroup(input: SetContactSubgroupInput!): ContactMutationPayload!
    transferContactOwnership(input: TransferContactOwnershipInput!): ContactMutationPayload!
    deleteContact(input: DeleteContactInput!): ContactMutationPayload!
    updateContactAccess(input: UpdateContactAccessInput!): ContactAccessMutationPayload!
    addContactNote(input: ContactNoteInput!): ContactNoteMutationPayload!
    updateContactNote(input: ContactNoteInput!): ContactNoteMutationPayload!
    deleteContactNote(input: DeleteContactNoteInput!): ContactNoteMutationPayload!
  }
`;

/**
 * Uses `ContactAttributeType` and `ContactAttributeOption` from `syncSchema`, and adds to the same
 * `Mutation` root as `changeSchema`, so no field name may occur in both. Each mutation returns the
 * option itself, not a list of events. Deleting and renaming require `expectedRev` and
 * `requestId`, while `confirmInUse` may be left out, so a resolver has to cope with true, false,
 * null and absent. Archiving takes the wanted state as a Boolean, not a toggle: sending `archived:
 * true` twice asks for the same result both times.
 */
export const labelSchema = /* GraphQL */ `
  input CreateContactAttributeOptionInput {
    organizationId: ID!
    type: ContactAttributeType!
    name: String!
  }

  input DeleteContactAttributeOptionInput {
    organizationId: ID!
    optionId: ID!
    type: ContactAttributeType!
    expectedRev: String!
    requestId: ID!
    confirmInUse: Boolean
  }

  input RenameContactAttributeOptionInput {
    organizationId: ID!
    optionId: ID!
    type: ContactAttributeType!
    expectedRev: String!
    requestId: ID!
    confirmInUse: Boolean
    name: String!
  }

  input SetContactAttributeOptionArchivedInput {
    organizationId: ID!
    optionId: ID!
    type: ContactAttributeType!
    archived: Boolean!
  }

  extend type Mutation {
    createContactAttributeOption(input: CreateContactAttributeOptionInput!): ContactAttributeOption!
    deleteContactAttributeOption(input: DeleteContactAttributeOptionInput!): ContactAttributeOption!
    renameContactAttributeOption(input: RenameContactAttributeOptionInput!): ContactAttributeOption!
    setContactAttributeOptionArchived(input: SetContactAttributeOptionArchivedInput!): ContactAttributeOption!
  }
`;
