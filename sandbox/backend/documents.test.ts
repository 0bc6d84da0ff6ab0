/*
 * Checks that the schema accepts the documents that a client sends, without checking any result.
 * Tables pair each field with its arguments and selection, the tests build a complete document
 * from each row, and `faultsOf` sends it to one shared backend without variables and keeps just
 * the validation errors. An empty list therefore means that each field, argument and input type in
 * the document is known. The selection texts are shared between rows, so a change to one of them
 * affects many tests.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { ask } from './client';
import { type Backend, createBackend } from './index';

// Sends every operation of the program with all its fields, which the schema must know.

const organization =
  'id name creatorTelegramId creationDate subgroupsCount chatsCount usersCount avatarType avatarColor avatarIcon avatarImage';
const subgroup =
  'id organizationId name creatorTelegramId creationDate chatsCount usersCount avatarType avatarColor avatarIcon avatarImage rev status';
const groupChat =
  'id organizationId telegramChatId onboardedByOrgId onboardedByUserId subgroupAddedByUserId subgroupId creationDate type rev status';
const membership =
  'id organizationId entityId entityType telegramUserId role joinedAt invitationStatus invitedByTelegramId invitedAt invitationNote rev status';
const links = 'id displayText url description iconType iconValue';

/**
 * Rewrites a shorthand into inline fragments: `Membership(id rev)` becomes `... on Membership {id
 * rev}`. Every parenthesis is replaced, so a payload text cannot contain a field with arguments.
 */
const event = (payload: string) =>
  `op entityType entityId cursor tsMs payload { __typename ${payload.replace(/(\w+)\(/g, '... on $1 {').replaceAll(')', '}')} }`;
/**
 * For fields whose events may carry any of the four entity types.
 */
const allKinds = `Organization(${organization} quickLinks { ${links} } rev status) Subgroup(${subgroup})
  GroupChat(${groupChat}) Membership(${membership})`;
const batch = (payload: string) => `orgId events { ${event(payload)} }`;
const pageInfo = 'pageInfo { nextToken }';
/**
 * Used by both activity queries and by the mutation that marks activity as read, which return the
 * same page.
 */
const activityPage = `entries { id cursor position tsMs audience contactId payload unread }
  invalidations { scope contactId eventId } cursor olderCursor hasMore reset readPosition unreadCount`;
const readState = 'orgId telegramUserId readCursor readAtMs latestCursor unreadCount';
/**
 * Adds `avatarImageUrl`, which the plain `organization` selection lacks.
 */
const uploadedAvatar = `Organization(${organization} avatarImageUrl rev status)`;

/**
 * Write the arguments as `name: Type`, separated by a comma and one space, because the test splits
 * this text to declare and pass the variables. The last rows are generated: the family
 * `Membership` with item `Item` gives `getBulkMembershipJob` with `expectedItemCount` and
 * `uploadedItemCount`.
 */
const queries: [field: string, args: string, selection: string][] = [
  ['bootstrap', '', `organizations { ${organization} rev status } memberships { ${membership} }`],
  ['snapshotStart', 'orgId: ID!', 'orgId snapshotId baselineCursor startedAtMs'],
  ['organizationQuickLinks', 'orgId: ID!', `linksIsSet organizationId revision links { ${links} }`],
  ['snapshotSubgroups', 'orgId: ID!, snapshotId: ID!', subgroup],
  [
    'snapshotChats',
    'orgId: ID!, snapshotId: ID!, nextToken: AWSJSON, limit: Int',
    `items { ${groupChat} } ${pageInfo}`,
  ],
  [
    'snapshotMemberships',
    'orgId: ID!, snapshotId: ID!, nextToken: AWSJSON, limit: Int',
    `items { ${membership} } ${pageInfo}`,
  ],
  [
    'syncOrganization',
    'orgId: ID!, cursor: String, limit: Int',
    `orgId tipCursor nextCursor events { ${event(allKinds)} }`,
  ],
  [
    'integrityStart',
    'orgId: ID!',
    'auditId orgId auditCursor hashVersion rootHash counts createdAtMs expiresAt rootStatus latestTipCursor computedAtMs',
  ],
  [
    'integrityManifest',
    'orgId: ID!, auditId: ID!, nextToken: AWSJSON, limit: Int',
    `auditCursor items { entityType entityId rev integrityHash } ${pageInfo}`,
  ],
  [
    'integrityEntities',
    'orgId: ID!, auditId: ID!, entityIds: [String!]!',
    'auditCursor items { entityType entityId rev integrityHash payload }',
  ],
  ['syncWorkspaceActivity', 'orgId: ID!, cursor: String', activityPage],
  ['workspaceActivityHistory', 'orgId: ID!, beforeCursor: String', activityPage],
  [
    'listOrgChangeLog',
    'orgId: ID!, beforeCursor: String, limit: Int',
    'items { orgId cursor tsMs op entityType entityId payload } nextCursor',
  ],
  ['getOrgNotificationReadState', 'orgId: ID!', readState],
  ['accountDeletionEligibility', '', 'eligible blockingOwnedWorkspaces { id name }'],
  ...(
    [
      ['ChatOnboarding', 'type', 'Item', 'changedChatCount alreadyActiveCount'],
      ['Membership', '', 'Item', 'changedMemberCount'],
      ['SubgroupMembership', 'subgroupId', 'Member', 'changedMemberCount alreadyAssignedCount'],
      ['SubgroupChatAssignment', 'subgroupId', 'Chat', 'changedChatCount alreadyAssignedCount'],
    ] as const
  ).map(([family, own, item, counts]): [string, string, string] => [
    `getBulk${family}Job`,
    'organizationId: ID!, jobId: ID!',
    `jobId organizationId ${own} status expected${item}Count uploaded${item}Count ${counts}
      finalTipCursor errorCode errorDetails createdAt updatedAt completedAt`,
  ]),
];

/**
 * Has no column for arguments: each of these takes a single `input`, whose type is named after the
 * field. A mutation that breaks this pattern needs a test of its own.
 */
const mutations: [field: string, selection: string][] = [
  ...[
    'createOrganization',
    'updateOrganization',
    'deleteOrganization',
    'createSubgroup',
    'updateSubgroup',
    'deleteSubgroup',
    'onboardChats',
    'offboardChat',
    'updateChatType',
    'addChatToSubgroup',
    'removeChatFromSubgroup',
    'updateOrgMemberRole',
    'updateSubgroupMemberRole',
    'removeUserFromOrg',
    'removeUserFromSubgroup',
    'assignSubgroupTeamLead',
  ].map((field): [string, string] => [field, batch(allKinds)]),
  ['addUsersToOrg', batch(`Membership(${membership})`)],
  ['addUsersToSubgroup', batch(`Membership(${membership}) Subgroup(${subgroup})`)],
  ['addChatsToSubgroup', batch(`GroupChat(${groupChat}) Subgroup(${subgroup})`)],
  ['removeOrganizationAvatar', batch(uploadedAvatar)],
  ['setOrganizationAvatarFromUpload', batch(uploadedAvatar)],
  ['createAvatarUploadUrl', 'uploadUrl method fields objectKey contentType expiresAt'],
  ['startPrivilegedSession', 'id expiresAt'],
  ['deleteMyAccount', 'status requestedAt blockingOwnedWorkspaces { id name }'],
  ['markOrgNotificationsRead', readState],
  ['submitBetaFeedback', 'feedbackId deliveredAt'],
];

let backend: Backend;
beforeAll(async () => {
  // One backend with a single small workspace is enough, since the tests look at documents and not
  // at data.
  backend = await createBackend({ world: generateWorld({ workspaceSizes: [40] }) });
});
afterAll(() => backend.close());

/**
 * The field name must not be empty, because the first character is asserted to exist.
 */
const upper = (field: string) => field[0]!.toUpperCase() + field.slice(1);

/** Omits all variables: a valid document fails only because they are missing. */
async function faultsOf(document: string): Promise<string[]> {
  // Errors of another type, such as those for the missing variables, are expected and dropped by
  // the filter below.
  const { errors } = await ask(backend, { telegramUserId: '1' }, document);
  return errors.filter((error) => error.errorType === 'ValidationError').map((error) => error.message);
}

it.each(queries)('knows the query %s', async (field, args, selection) => {
  // Splitting an empty text gives one empty name, which `filter(Boolean)` removes. Without that, a
  // query such as `bootstrap` would get a nameless argument.
  const names = args
    .split(', ')
    .filter(Boolean)
    .map((arg) => arg.split(':')[0]!);
  // In the replacement `$$` stands for a dollar sign and `$1` for the name, so `orgId: ID!`
  // becomes `$orgId: ID!`. Without arguments the parentheses are left out too, as GraphQL does not
  // allow an empty pair.
  const head = names.length > 0 ? `(${args.replace(/(\w+):/g, '$$$1:')})` : '';
  const call = names.length > 0 ? `(${names.map((name) => `${name}: $${name}`).join(', ')})` : '';
  // The row for `snapshotStart` gives `query SnapshotStart($orgId: ID!) { snapshotStart(orgId:
  // $orgId) { … } }`. Comparing with an empty list, not a length, shows the messages when the test
  // fails.
  expect(await faultsOf(`query ${upper(field)}${head} { ${field}${call} { ${selection} } }`)).toEqual([]);
});

it.each(mutations)('knows the mutation %s', async (field, selection) => {
  // For `createSubgroup` this declares `$input: CreateSubgroupInput!`, so a differently named
  // input type in the schema is reported as a fault.
  const head = `mutation ${upper(field)}($input: ${upper(field)}Input!)`;
  expect(await faultsOf(`${head} { ${field}(input: $input) { ${selection} } }`)).toEqual([]);
});

it('knows the answers to invitations and the activity mark, whose inputs have other names', async () => {
  // Both answers share one input type, so the name cannot be derived from the field as in the
  // table above.
  for (const field of ['acceptWorkspaceInvitation', 'ignoreWorkspaceInvitation']) {
    const head = `mutation ${upper(field)}($input: WorkspaceInvitationResponseInput!)`;
    const selection = batch(`Membership(${membership})`);
    expect(await faultsOf(`${head} { ${field}(input: $input) { ${selection} } }`)).toEqual([]);
  }
  // Takes two plain arguments instead of an `input`, so the document is written out.
  const mark = `mutation WorkspaceActivityRead($orgId: ID!, $cursor: String!) {
    markWorkspaceActivityRead(orgId: $orgId, cursor: $cursor) { ${activityPage} }
  }`;
  expect(await faultsOf(mark)).toEqual([]);
});

// Guards the other tests: if `faultsOf` stopped recognising validation errors, they would all pass
// with empty lists, and this one would fail. `bootstrap` has no arguments, so the unknown field is
// the single fault.
it('refuses a field that it does not know', async () => {
  expect(await faultsOf('query Bootstrap { bootstrap { secrets } }')).toHaveLength(1);
});
