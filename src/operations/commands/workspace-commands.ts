/*
 * Builds the commands through which workspaces and subgroups are changed at the backend. Typically
 * a command picks the fields it may send, runs a mutation and hands the returned batch on together
 * with the tables it touched. Workspace commands are written out because they need extra steps,
 * such as merging links or caching avatars, while subgroup commands are described as data for
 * `plainCommand`. Starting a privileged session only asks the backend and publishes nothing.
 */
import { startPrivilegedSessionDocument } from '../../shared/graphql';
import type {
  AvatarUploadInput,
  CreateOrganizationRequest,
  CreateSubgroupRequest,
  InSubgroup,
  InWorkspace,
  Privileged,
  PrivilegedSession,
  PrivilegedSessionRequest,
  UpdateOrganizationRequest,
  UpdateSubgroupRequest,
} from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import type { WorkspaceWatch } from '../../sync';
import { changedTables, type WorkspaceBackend } from '../backend';
import { reported } from '../serve';
import { uploadAvatar } from './avatar-upload';
import { pick, plainCommand } from './plain-command';
import { onPresentLinks } from './quick-links';

const appearance = ['name', 'avatarType', 'avatarColor', 'avatarIcon', 'avatarImage'] as const;

/**
 * Derived from the function, so a new command becomes part of the type by itself.
 */
export type WorkspaceCommands = ReturnType<typeof createWorkspaceCommands>;

/** The commands that make, change and delete workspaces and their subgroups. */
export function createWorkspaceCommands(backend: WorkspaceBackend, watch: WorkspaceWatch) {
  // Shared by creation and deletion, which change the list of workspaces itself. The batch is
  // applied before the announcement, so that whoever reads on hearing it can find the change.
  const publishListChange = (batch: OrgPatchBatch) => {
    backend.apply(batch);
    backend.announce(null, changedTables.workspaceList);
  };
  // The avatars are cached first, and the batch that comes back from that is the one published.
  const publishAvatar = async (batch: OrgPatchBatch) =>
    backend.publish(await backend.cacheReturnedAvatars(batch), changedTables.workspace);

  return {
    createOrganizationCommand: reported(
      'Error creating organization:',
      async (request: CreateOrganizationRequest) => {
        // Callers may pass more than the mutation takes: `saveOrganization` spreads its whole
        // request, upload included, and `pick` leaves the rest behind.
        const batch = await backend.mutate('createOrganization', pick(request, appearance));
        publishListChange(batch);
        return { ok: true as const, orgId: batch.orgId };
      },
    ),
    updateOrganizationCommand: reported(
      'Error updating organization:',
      async (request: UpdateOrganizationRequest) => {
        // A full link list throws here, before the mutation, so nothing is changed then.
        // `knownQuickLinks` serves the merge only and is not sent.
        const change = pick(await onPresentLinks(backend, request), [
          'organizationId',
          ...appearance,
          'quickLinks',
        ]);
        return backend.publish(await backend.mutate('updateOrganization', change), changedTables.workspace);
      },
    ),
    deleteOrganizationCommand: reported(
      'Error deleting organization:',
      async ({ organizationId, privSessionId }: InWorkspace & Privileged) => {
        const batch = await backend.mutate('deleteOrganization', { organizationId, privSessionId });
        publishListChange(batch);
        // Reached only after the deletion has succeeded and its batch has been applied.
        watch.recover();
        return batch;
      },
    ),
    uploadOrganizationAvatarCommand: reported(
      'Error uploading organization avatar:',
      async (upload: AvatarUploadInput) => publishAvatar(await uploadAvatar(backend, upload)),
    ),
    removeOrganizationAvatarCommand: reported(
      'Error removing organization avatar:',
      async ({ organizationId }: InWorkspace) =>
        publishAvatar(await backend.mutate('removeOrganizationAvatar', { organizationId })),
    ),
    createSubgroupCommand: plainCommand<CreateSubgroupRequest>(backend, {
      mutation: 'createSubgroup',
      fields: ['organizationId', ...appearance],
      tables: ['subgroups', 'memberships', 'org_sync_state'],
      failure: 'Error creating subgroup:',
    }),
    updateSubgroupCommand: plainCommand<UpdateSubgroupRequest>(backend, {
      mutation: 'updateSubgroup',
      fields: ['organizationId', 'subgroupId', ...appearance],
      tables: ['subgroups', 'org_sync_state'],
      failure: 'Error updating subgroup:',
    }),
    deleteSubgroupCommand: plainCommand<InSubgroup & Privileged>(backend, {
      // `watch.service` is read when a subgroup is deleted, not when the commands are created.
      before: (request) => watch.service.assertCanDeleteSubgroup(request.organizationId, request.subgroupId),
      mutation: 'deleteSubgroup',
      fields: ['organizationId', 'subgroupId', 'privSessionId'],
      tables: ['subgroups', 'group_chats', 'memberships', 'org_sync_state'],
      failure: 'Error deleting subgroup:',
    }),
    startPrivilegedSessionCommand: reported(
      'Error starting privileged session:',
      ({ scope, organizationId }: PrivilegedSessionRequest) =>
        backend.request<PrivilegedSession>(startPrivilegedSessionDocument, {
          input: { scope, organizationId: organizationId ?? null },
        }),
    ),
  };
}
