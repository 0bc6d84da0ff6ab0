/** For component tests only: a selected workspace, and a click that waits for its button. */
import { act, fireEvent, screen } from '@testing-library/react';
import { subgroupCapabilities, type WorkspaceRole, workspaceRoleCapabilities } from '../../../shared/roles';
import type {
  Organization,
  Subgroup,
  WorkspacePresentationSnapshot,
} from '../../../shared/workspace-records';
import {
  useOrganizationsStore,
  useSelectedWorkspaceStore,
  useUserStore,
  useWorkspaceSnapshotStore,
} from '../../foundation/stores';

export const WORKSPACE_ID = 'harbour';
export const crew = { id: 'crew', organizationId: WORKSPACE_ID, name: 'Crew', status: 'active' } as Subgroup;

/** Fills the stores as the main process's snapshot would. */
export function enterWorkspace(myRole: WorkspaceRole = 'owner', subgroups = [crew]): void {
  const snapshot = {
    viewerId: '1',
    organizationId: WORKSPACE_ID,
    resolved: true,
    subgroups,
    subgroupRoles: {},
    capabilities: workspaceRoleCapabilities(myRole),
    subgroupCapabilities: Object.fromEntries(
      subgroups.map(({ id }) => [id, subgroupCapabilities(myRole, null)]),
    ),
    deletion: { ready: true, message: '' },
  } as WorkspacePresentationSnapshot;
  useUserStore.setState({ user_id: snapshot.viewerId });
  useSelectedWorkspaceStore.setState({
    organization: { id: WORKSPACE_ID } as Organization,
    myRole,
    roleChecking: false,
  });
  useOrganizationsStore.setState({ subgroups });
  useWorkspaceSnapshotStore.setState({ snapshot });
}

/** Clicks a button once it appears, and waits until immediate responses have been rendered. */
export async function press(name: string | RegExp): Promise<void> {
  const button = await screen.findByRole('button', { name });
  await act(async () => void fireEvent.click(button));
}
