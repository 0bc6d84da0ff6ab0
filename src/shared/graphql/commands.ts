import { fieldOf } from './document';

// A subscriber gets no other fields than the change's sender asked for.
const organization = `... on Organization {
  id name creatorTelegramId creationDate subgroupsCount chatsCount usersCount
  avatarType avatarColor avatarIcon avatarImage avatarImageUrl rev status
  quickLinks { id displayText url description iconType iconValue }
}`;
const subgroup = `... on Subgroup {
  id organizationId name creatorTelegramId creationDate chatsCount usersCount
  avatarType avatarColor avatarIcon avatarImage rev status
}`;
const groupChat = `... on GroupChat {
  id organizationId telegramChatId onboardedByOrgId onboardedByUserId subgroupAddedByUserId subgroupId
  creationDate type rev status
}`;
const seat = 'id organizationId entityId entityType telegramUserId role joinedAt';
const invitation = 'invitationStatus invitedByTelegramId invitedAt invitationNote';
const membership = `... on Membership { ${seat} ${invitation} rev status }`;
const subgroupMembership = `... on Membership { ${seat} rev status }`;
const readState = 'orgId telegramUserId readCursor readAtMs latestCursor unreadCount';
const blockingWorkspaces = 'blockingOwnedWorkspaces { id name }';

function mutation(operation: string, selection: string, inputType = `${operation}Input`): string {
  return `mutation ${operation}($input: ${inputType}!) { ${fieldOf(operation)}(input: $input) { ${selection} } }`;
}

/** Every variable is passed on as the argument of the same name. */
function query(operation: string, variables: Record<string, string>, selection: string): string {
  const list = (write: (name: string, type: string) => string) => {
    const entries = Object.entries(variables).map(([name, type]) => write(name, type));
    return entries.length > 0 ? `(${entries.join(', ')})` : '';
  };
  const declared = list((name, type) => `$${name}: ${type}`);
  const passed = list((name) => `${name}: $${name}`);
  return `query ${operation}${declared} { ${fieldOf(operation)}${passed} { ${selection} } }`;
}

function patchBatch(...records: string[]): string {
  return `orgId events { op entityType entityId cursor tsMs payload { __typename ${records.join(' ')} } }`;
}

const invitationInput = 'WorkspaceInvitationResponseInput';

/** Mutations that return an `OrgPatchBatch` with only the kinds of record that they change, by root field. */
export const narrowWorkspaceMutations = {
  addUsersToOrg: mutation('AddUsersToOrg', patchBatch(membership)),
  acceptWorkspaceInvitation: mutation('AcceptWorkspaceInvitation', patchBatch(membership), invitationInput),
  ignoreWorkspaceInvitation: mutation('IgnoreWorkspaceInvitation', patchBatch(membership), invitationInput),
  addUsersToSubgroup: mutation('AddUsersToSubgroup', patchBatch(subgroupMembership, subgroup)),
  addChatsToSubgroup: mutation('AddChatsToSubgroup', patchBatch(groupChat, subgroup)),
  removeOrganizationAvatar: mutation('RemoveOrganizationAvatar', patchBatch(organization)),
  setOrganizationAvatarFromUpload: mutation('SetOrganizationAvatarFromUpload', patchBatch(organization)),
} as const;

/** The commands' other documents, by root field. */
export const commandDocuments = {
  createAvatarUploadUrl: mutation(
    'CreateAvatarUploadUrl',
    'uploadUrl method fields objectKey contentType expiresAt',
  ),
  accountDeletionEligibility: query('AccountDeletionEligibility', {}, `eligible ${blockingWorkspaces}`),
  deleteMyAccount: mutation('DeleteMyAccount', `status requestedAt ${blockingWorkspaces}`),
  listOrgChangeLog: query(
    'ListOrgChangeLog',
    { orgId: 'ID!', beforeCursor: 'String', limit: 'Int' },
    'items { orgId cursor tsMs op entityType entityId payload } nextCursor',
  ),
  getOrgNotificationReadState: query('GetOrgNotificationReadState', { orgId: 'ID!' }, readState),
  markOrgNotificationsRead: mutation('MarkOrgNotificationsRead', readState),
} as const;

/** The four documents of one family of the backend's bulk jobs, such as "BulkMembershipJob". */
function bulkJob(family: string, fields: string) {
  const selection = `jobId organizationId ${fields} finalTipCursor errorCode errorDetails createdAt updatedAt completedAt`;
  return {
    create: mutation(`Create${family}`, selection),
    upload: mutation(`Upload${family}Items`, selection),
    commit: mutation(`Commit${family}`, selection),
    poll: query(`Get${family}`, { organizationId: 'ID!', jobId: 'ID!' }, selection),
  };
}

export const bulkJobDocuments = {
  chatOnboarding: bulkJob(
    'BulkChatOnboardingJob',
    'type status expectedItemCount uploadedItemCount changedChatCount alreadyActiveCount',
  ),
  membership: bulkJob('BulkMembershipJob', 'status expectedItemCount uploadedItemCount changedMemberCount'),
  subgroupMembership: bulkJob(
    'BulkSubgroupMembershipJob',
    'subgroupId status expectedMemberCount uploadedMemberCount changedMemberCount alreadyAssignedCount',
  ),
  subgroupChatAssignment: bulkJob(
    'BulkSubgroupChatAssignmentJob',
    'subgroupId status expectedChatCount uploadedChatCount changedChatCount alreadyAssignedCount',
  ),
} as const;
