/*
 * Builds the commands that add, remove and re-rank members and answer invitations. Small additions
 * are sent in chunks and large ones as a server job. Role changes in the workspace and invitation
 * answers are guarded: they are bound to the user who asked, and a refusal may refresh the local
 * copy before the error is passed on. The remaining commands are single mutations whose answer is
 * published with the tables it touches.
 */
import type {
  AddUsersToOrgRequest,
  AddUsersToSubgroupRequest,
  AssignSubgroupTeamLeadRequest,
  InWorkspace,
  SubgroupMemberRequest,
  UpdateOrgMemberRoleRequest,
  UpdateSubgroupMemberRoleRequest,
  WorkspaceMemberRequest,
} from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import type { SyncSupervisor, WorkspaceWatch } from '../../sync';
import { type BatchMutation, changedTables } from '../backend';
import { type BulkServices, bulkLabels, needsServerJob, runChunkedOrgOperation, runServerJob } from '../bulk';
import { uniqueIds } from '../ids';
import { reported } from '../serve';
import { type GuardedMutation, runInvitationResponse, runRoleChange } from './guarded-mutations';
import { plainCommand } from './plain-command';

export interface MemberCommandServices extends BulkServices {
  supervisor: Pick<SyncSupervisor, 'getCurrentTelegramUserId' | 'reconcileWorkspaceList'>;
  watch: Pick<WorkspaceWatch, 'recover'>;
}

export type MemberCommands = ReturnType<typeof createMemberCommands>;

/** Changes who belongs to a workspace or subgroup, and in which role, but nothing in Telegram. */
export function createMemberCommands(services: MemberCommandServices) {
  const { backend, supervisor, watch } = services;
  const tables = changedTables.members;

  /** A mutation whose answer counts only for the user who is signed in now. */
  function guarded(mutation: BatchMutation, input: object): Omit<GuardedMutation, 'reconcile'> {
    // Read when the command is called and kept, so that later checks compare against the user who
    // asked.
    const userId = supervisor.getCurrentTelegramUserId();
    return {
      // Without the first test, a command issued while nobody is signed in would count as current,
      // since two missing IDs are equal.
      isCurrent: () => Boolean(userId) && userId === supervisor.getCurrentTelegramUserId(),
      mutate: () => backend.mutate(mutation, input),
      apply: (batch) => backend.publish(batch, tables),
    };
  }

  // An invitation affects which workspaces the user sees, so the list of workspaces is refreshed,
  // not one workspace. This happens after any failure while the same user is signed in, because
  // the refresh has to succeed before the invitation may be called unavailable.
  const respondToInvitation =
    (mutation: BatchMutation) =>
    ({ organizationId }: InWorkspace) =>
      runInvitationResponse({
        ...guarded(mutation, { organizationId }),
        reconcile: () => supervisor.reconcileWorkspaceList('invitation-recovery', true, true),
      });

  async function addUsersToOrg(request: AddUsersToOrgRequest): Promise<OrgPatchBatch> {
    const { organizationId, role, suppressBulkProgress } = request;
    const invitationNote = request.invitationNote ?? null;
    // The IDs are reduced before the route is chosen, so the list that is measured is also the
    // list that is sent.
    const items = { rawItems: uniqueIds(request.targetUserTelegramIds), suppressBulkProgress };
    const batch = await (needsServerJob(items.rawItems)
      ? runServerJob(services, {
          ...items,
          family: 'membership',
          scope: { organizationId },
          settings: { invitationNote },
        })
      : runChunkedOrgOperation(services, {
          ...items,
          ...bulkLabels.addUsersToOrg,
          organizationId,
          // Each chunk repeats the role and the note, since every one is a mutation of its own.
          executeChunk: (targetUserTelegramIds) =>
            backend.mutate('addUsersToOrg', { organizationId, targetUserTelegramIds, role, invitationNote }),
        }));
    // Reached once, after the job or the last chunk, and not at all if either throws. The
    // workspace is taken from the answer.
    backend.announce(batch.orgId, tables);
    return batch;
  }

  async function addUsersToSubgroup(request: AddUsersToSubgroupRequest): Promise<OrgPatchBatch> {
    const { organizationId, subgroupId, role } = request;
    const scope = { organizationId, subgroupId };
    const rawItems = uniqueIds(request.targetUserTelegramIds);
    if (needsServerJob(rawItems)) {
      return runServerJob(services, { family: 'subgroupMembership', scope, rawItems });
    }
    const batch = await runChunkedOrgOperation(services, {
      ...bulkLabels.addUsersToSubgroup,
      organizationId,
      rawItems,
      // Spreading `scope` gives each chunk the same workspace and subgroup that the server job
      // would get.
      executeChunk: (targetUserTelegramIds) =>
        backend.mutate('addUsersToSubgroup', { ...scope, targetUserTelegramIds, role }),
    });
    backend.announce(batch.orgId, tables);
    return batch;
  }

  return {
    addUsersToOrgCommand: reported('Error adding users to organization:', addUsersToOrg),
    addUsersToSubgroupCommand: reported('Error adding users to subgroup:', addUsersToSubgroup),
    acceptInvitationCommand: respondToInvitation('acceptWorkspaceInvitation'),
    ignoreInvitationCommand: respondToInvitation('ignoreWorkspaceInvitation'),
    // Only the new role `owner` counts as a transfer of ownership. For another role a refusal is
    // passed on unchanged, without a refresh.
    updateOrgMemberRoleCommand: ({
      organizationId,
      targetUserTelegramId,
      newRole,
    }: UpdateOrgMemberRoleRequest) =>
      runRoleChange({
        ...guarded('updateOrgMemberRole', { organizationId, targetUserTelegramId, newRole }),
        isOwnershipTransfer: newRole === 'owner',
        // Runs only after a transfer was refused because of its target; a failure here is logged
        // and does not hide that refusal.
        reconcile: () => services.reconcileOrganizationIfActive(organizationId),
      }),
    // The whole request becomes the mutation's input, unlike in the plain commands, which pick
    // named fields. The mutation is awaited first, so nothing is published when it fails.
    assignSubgroupTeamLeadCommand: async (request: AssignSubgroupTeamLeadRequest) =>
      backend.publish(await backend.mutate('assignSubgroupTeamLead', request), [
        'memberships',
        'subgroups',
        'org_sync_state',
      ]),
    updateSubgroupMemberRoleCommand: plainCommand<UpdateSubgroupMemberRoleRequest>(backend, {
      mutation: 'updateSubgroupMemberRole',
      fields: ['organizationId', 'subgroupId', 'targetUserTelegramId', 'newRole'],
      tables,
      failure: 'Error updating subgroup member role:',
    }),
    removeUserFromOrgCommand: plainCommand<WorkspaceMemberRequest>(backend, {
      mutation: 'removeUserFromOrg',
      fields: ['organizationId', 'targetUserTelegramId'],
      tables,
      after({ targetUserTelegramId }) {
        // Users who remove themselves lose the workspace they may be watching, so the watch has to
        // recover; removing somebody else leaves it alone. The ID is converted first because a
        // numeric 42 would not equal the text '42'. This runs after the removal has been
        // published.
        if (String(targetUserTelegramId) === supervisor.getCurrentTelegramUserId()) watch.recover();
      },
      failure: 'Error removing user from organization:',
    }),
    removeUserFromSubgroupCommand: plainCommand<SubgroupMemberRequest>(backend, {
      mutation: 'removeUserFromSubgroup',
      fields: ['organizationId', 'subgroupId', 'targetUserTelegramId'],
      tables,
      failure: 'Error removing user from subgroup:',
    }),
  };
}
