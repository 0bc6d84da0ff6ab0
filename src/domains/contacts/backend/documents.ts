/** The GraphQL operations of the contacts: what each is called, which arguments it takes and what it selects. */
import type { ContactMutationKey } from '../../../shared/contact-requests';
import { completeDocument } from '../../../shared/graphql/document';

/**
 * Selected in two places, for the viewer's own access inside the overlay and for the pages of
 * included people, so a field added here travels in both.
 */
const accessEntry = `id organizationId contactId telegramUserId isRecordOwner hasImportedAccess hasGrantedAccess
  importedAt grantedAt grantedByUserId telegramState blockedAt rev
  capabilities { canRemoveGrant canTransferOwnershipTo }`;
const overlay = `contactId viewerId privateNotesRev overlayRev viewerAccessGranted viewerAccessRev
  viewerAccess { ${accessEntry} }`;
/**
 * The fields of a label as live events carry them. `option` below adds the two that tell how a
 * change or a deletion went, for snapshots, catch-ups and mutations.
 */
const liveOption = 'id organizationId type name normalizedName status rev createdAt updatedAt';
const option = `${liveOption} deleted mutationStatus`;
/**
 * This is only the spread of a fragment. A document that uses it is valid only together with the
 * definition, which `operation` supplies through `completeDocument`.
 */
const bundle = '...ContactProjectionBundleFields';
/**
 * The events inside a mutation's answer. The `sync` query spells its own list out because it also
 * selects `tsMs`.
 */
const mutationEvents = `events { id op contactId rev changeKind eventKind granted bundle { ${bundle} } }`;
const notes = `items { id authorTelegramUserId body visibility createdAt updatedAt rev capabilities { canEdit canDelete } }
  sharedCount privateCount sharedNotesRev privateNotesRev policyRevision integrityHash hashVersion`;
/**
 * Shared by the timeline and the activity query. `payload` has no selection of its own, so it has
 * to be a leaf value in the schema and arrives unstructured as far as GraphQL is concerned.
 */
const timeline = 'items { id kind payload } nextToken';
/**
 * One selection for both subscriptions, so their batches can be handled alike. An event may
 * concern a label, the shared core, the viewer's overlay or a whole bundle.
 */
const liveBatch = `organizationId viewerId events {
  id op contactId rev changeKind eventKind granted option { ${liveOption} } sharedCore { ...ContactSharedCoreFields }
  viewerOverlay { ${overlay} } bundle { ${bundle} } }`;

/**
 * The fragments build on one another: the mutation payload spreads the bundle, and the bundle
 * spreads the shared core. A document with `...ContactMutationPayloadFields` therefore needs all
 * three definitions, and GraphQL refuses one that spreads an undefined fragment. Each key repeats
 * the name in its definition, and the two have to stay equal.
 */
const fragments = {
  ContactSharedCoreFields: `fragment ContactSharedCoreFields on ContactSharedCore {
    firstName lastName knownByUserIds id organizationId telegramUserId name username telegramAccountState
    lifecycleRev sharedRev visibilityMode accessCount accessRev recordOwnerId companyOptionIds positionOptionIds
    subgroupAssignment { id organizationId contactId subgroupId rev } sharedNotesRev createdAt updatedAt rev }`,
  ContactProjectionBundleFields: `fragment ContactProjectionBundleFields on ContactProjectionBundle {
    policyRevision sharedCore { ...ContactSharedCoreFields } viewerOverlay { ${overlay} }
    capabilities { canView canEditFields canAddNote canStartChat canManageVisibility canManageIncludedPeople
      canModerateSharedNotes canTransferOwnership canDeleteFromWorkspace canRemoveSelf isRecordOwner
      hasImportedAccess hasGrantedAccess assignableSubgroupIds removableSubgroupIds }
    workspaceAccess { granted rev } viewerAccess { granted rev } }`,
  ContactMutationPayloadFields: `fragment ContactMutationPayloadFields on ContactMutationPayload {
    status ${mutationEvents} }`,
};

interface ContactOperation {
  /** The field of the answer that holds the result. */
  rootField: string;
  /**
   * The finished text with the fragments it needs, ready to be sent.
   */
  document: string;
}

/** The variables of an operation with their types; each is passed as the argument of the same name. */
type Variables = Record<string, string>;

/**
 * Writes the document from its parts, so that declared variables and passed arguments cannot drift
 * apart. For `notes` the body starts `query ContactNotes($organizationId: ID!,$contactId: ID!) {
 * contactNotes(organizationId: $organizationId,contactId: $contactId ) { items`. `rootField` is
 * returned as well, because the caller needs it to find the result in the answer.
 */
function operation(
  head: string,
  rootField: string,
  variables: Variables,
  selection: string,
  literalArguments = '',
): ContactOperation {
  // Both lists are arrays that the templates below turn into text, which joins them with commas.
  const declared = Object.entries(variables).map(([name, type]) => `$${name}: ${type}`);
  const passed = Object.keys(variables).map((name) => `${name}: $${name}`);
  // An empty `selection` yields no braces at all, as a field with leaf values requires; `{ }`
  // would be a syntax error. The literal arguments follow after a space only, which is enough
  // because commas are optional in GraphQL.
  const field = `${rootField}(${passed} ${literalArguments}) ${selection && `{ ${selection} }`}`;
  return {
    rootField,
    document: completeDocument(`${head}(${declared}) { ${field} }`, fragments),
  };
}

/**
 * The variable sets build on each other by spreading. A type without `!` may be left out by the
 * caller, as the token and limit on a first page or the cursor of a catch-up.
 */
const workspace = { organizationId: 'ID!' };
const contact = { ...workspace, contactId: 'ID!' };
const paging = { nextToken: 'String', limit: 'Int' };
/**
 * Pages are addressed by the snapshot and not by the contact, also for included people, so a start
 * operation has to come first to obtain the `snapshotId`.
 */
const snapshotPage = { ...workspace, snapshotId: 'ID!', ...paging };
const catchUp = { ...workspace, cursor: 'String', limit: 'Int' };
/**
 * Written into the document as a constant, so callers neither pass it nor can forget it. The
 * catch-up and the integrity check of the labels both carry it and should keep doing so together.
 */
const withDeletions = 'supportsDeletion: true';

/**
 * Contacts and labels follow the same pattern: a start that returns a snapshot and a baseline
 * cursor, pages of that snapshot, a catch-up from a cursor, and an integrity start with a count
 * and a hash. The two subscriptions at the end differ in that one also names the viewer.
 */
const syncOperations = {
  snapshotStart: operation(
    'query ContactSnapshotStart',
    'contactSnapshotStart',
    workspace,
    'snapshotId organizationId baselineCursor policyRevision startedAtMs expiresAt',
  ),
  snapshotPage: operation(
    'query SnapshotContacts',
    'snapshotContacts',
    snapshotPage,
    `items { ${bundle} } nextToken`,
  ),
  integrityStart: operation(
    'query ContactIntegrityStart',
    'contactIntegrityStart',
    workspace,
    'auditId organizationId auditCursor policyRevision rootHash count hashVersion expiresAt',
  ),
  sync: operation(
    'query SyncContacts',
    'syncContacts',
    catchUp,
    `events { id op contactId rev tsMs changeKind eventKind granted bundle { ${bundle} } }
     nextCursor tipCursor policyRevision`,
  ),
  attributeSnapshotStart: operation(
    'query ContactAttributeSnapshotStart',
    'contactAttributeSnapshotStart',
    workspace,
    'snapshotId baselineCursor startedAtMs expiresAt',
  ),
  attributeSnapshotPage: operation(
    'query SnapshotContactAttributes',
    'snapshotContactAttributes',
    snapshotPage,
    `items { ${option} } nextToken`,
  ),
  attributeSync: operation(
    'query SyncContactAttributes',
    'syncContactAttributes',
    catchUp,
    `events { op option { ${option} } } nextCursor tipCursor`,
    withDeletions,
  ),
  attributeIntegrityStart: operation(
    'query ContactAttributeIntegrityStart',
    'contactAttributeIntegrityStart',
    workspace,
    'auditCursor count rootHash',
    withDeletions,
  ),
  onWorkspaceChanged: operation(
    'subscription OnContactWorkspaceProjectionChanged',
    'onContactWorkspaceProjectionChanged',
    workspace,
    liveBatch,
  ),
  onViewerChanged: operation(
    'subscription OnMyContactProjectionChanged',
    'onMyContactProjectionChanged',
    { ...workspace, viewerId: 'String!' },
    liveBatch,
  ),
};

/**
 * Queries for single views of a contact and for notifications. Included people are read in two
 * steps: the start announces count and hash, the pages then bring the entries.
 * `transferCandidates` selects nothing because its answer is a plain list of ids.
 */
const serviceQueries = {
  timeline: operation('query ContactTimeline', 'contactTimeline', { ...contact, ...paging }, timeline),
  notes: operation('query ContactNotes', 'contactNotes', contact, notes),
  activity: operation('query ContactActivity', 'contactActivity', { ...contact, ...paging }, timeline),
  includedPeopleStart: operation(
    'query ContactAccessSnapshotStart',
    'contactAccessSnapshotStart',
    contact,
    'snapshotId accessRevision policyRevision count rootHash expiresAt',
  ),
  includedPeoplePage: operation(
    'query SnapshotContactAccess',
    'snapshotContactAccess',
    snapshotPage,
    `items { ${accessEntry} } nextToken`,
  ),
  transferCandidates: operation('query ContactTransferCandidates', 'contactTransferCandidates', contact, ''),
  notifications: operation(
    'query ContactNotifications',
    'contactNotifications',
    { ...workspace, beforeCursor: 'String', limit: 'Int' },
    'id contactId contactName eventType createdAt actorId subgroupId subgroupName',
  ),
};

/**
 * Derives the rest from the operation's name: `UpdateContact` gives the root field `updateContact`
 * and the variable `$input: UpdateContactInput!`. `inputType` is for a schema type that does not
 * follow the name, as with `AddContactNote`, which takes `ContactNoteInput`.
 */
function mutation(name: string, selection: string, inputType = `${name}Input`): ContactOperation {
  const rootField = name.charAt(0).toLowerCase() + name.slice(1);
  return operation(`mutation ${name}`, rootField, { input: `${inputType}!` }, selection);
}

const contactChange = '...ContactMutationPayloadFields';
/**
 * A note change also brings the notes after the change, with their revisions, so they can be
 * stored without a second query.
 */
const noteChange = `status ${mutationEvents} notes { ${notes} }`;

/**
 * `satisfies` makes the compiler reject a key that is absent or superfluous, while the exact keys
 * remain known for the lookup in the gateway. `updateAccess` has a selection of its own because it
 * may cost the viewer their access, which `accessLost` reports beside the contact.
 */
const mutations = {
  import: mutation('ImportContacts', contactChange),
  update: mutation('UpdateContact', contactChange),
  setAttributeOptions: mutation('SetContactAttributeOptions', contactChange),
  updateAccess: mutation('UpdateContactAccess', `accessLost status contact { ${bundle} } ${mutationEvents}`),
  removeMyAccess: mutation('RemoveMyContactAccess', contactChange),
  setSubgroup: mutation('SetContactSubgroup', contactChange),
  addNote: mutation('AddContactNote', noteChange, 'ContactNoteInput'),
  updateNote: mutation('UpdateContactNote', noteChange, 'ContactNoteInput'),
  deleteNote: mutation('DeleteContactNote', noteChange),
  transferOwnership: mutation('TransferContactOwnership', contactChange),
  delete: mutation('DeleteContact', contactChange),
  createAttributeOption: mutation('CreateContactAttributeOption', option),
  deleteAttributeOption: mutation('DeleteContactAttributeOption', option),
  renameAttributeOption: mutation('RenameContactAttributeOption', option),
  setAttributeOptionArchived: mutation('SetContactAttributeOptionArchived', option),
} satisfies Record<ContactMutationKey, ContactOperation>;

/**
 * `Object.keys` is typed as plain strings; the cast holds because `satisfies` above admits no
 * other keys.
 */
export const contactMutationKeys = Object.keys(mutations) as ContactMutationKey[];

/**
 * Merged into one table for lookup by key. In a spread a later key silently replaces an equal
 * earlier one, so a key must stay unique across the three groups.
 */
export const contactOperationDocuments = { ...syncOperations, ...serviceQueries, ...mutations };
