import type { WorkspaceRole } from '../../../shared/roles';
import type {
  GroupChat,
  Organization,
  RecoveryState,
  Subgroup,
  WorkspaceInvitation,
  WorkspacePresentationSnapshot,
} from '../../../shared/workspace-records';
import { createStore } from './createStore';
import { useUserStore } from './user';

/** The latest snapshot of the viewer's workspaces. Screens read it through `useWorkspaceSnapshot`. */
export const useWorkspaceSnapshotStore = createStore<{ snapshot: WorkspacePresentationSnapshot | null }>(
  'account',
  () => ({ snapshot: null }),
);

type WorkspaceId = string | null | undefined;

function snapshotFor(
  snapshot: WorkspacePresentationSnapshot | null,
  orgId: WorkspaceId,
  userId: string | null,
) {
  return snapshot && snapshot.organizationId === orgId && snapshot.viewerId === userId ? snapshot : null;
}

/** The snapshot, if it belongs to this workspace and to the signed-in user. */
export function useWorkspaceSnapshot(orgId: WorkspaceId): WorkspacePresentationSnapshot | null {
  const userId = useUserStore((state) => state.user_id);
  return useWorkspaceSnapshotStore((state) => snapshotFor(state.snapshot, orgId, userId));
}

/** Like `useWorkspaceSnapshot`, for code outside React. */
export function getWorkspaceSnapshot(orgId: WorkspaceId): WorkspacePresentationSnapshot | null {
  return snapshotFor(useWorkspaceSnapshotStore.getState().snapshot, orgId, useUserStore.getState().user_id);
}

interface SelectedWorkspaceState {
  organization: Organization | null;
  myRole: WorkspaceRole | 'team_lead' | null;
  /** True while the viewer's role in the selected workspace is not known yet. */
  roleChecking: boolean;
  recoveryState: RecoveryState;
  /** An updated record of the same workspace keeps the role; another workspace resets it. */
  setOrganization(organization: Organization | null): void;
}

export const useSelectedWorkspaceStore = createStore<SelectedWorkspaceState>('account', (set) => ({
  organization: null,
  myRole: null,
  roleChecking: false,
  recoveryState: 'loading', // until the first snapshot arrives
  setOrganization: (organization) =>
    set((state) =>
      organization && organization.id === state.organization?.id
        ? { organization }
        : { organization, myRole: null, roleChecking: organization !== null },
    ),
}));

interface OrganizationsState {
  organizations: readonly Organization[];
  subgroups: readonly Subgroup[];
  groupChats: readonly GroupChat[];
  workspaceInvitations: readonly WorkspaceInvitation[];
  setGroupChats(groupChats: readonly GroupChat[]): void;
}

export const useOrganizationsStore = createStore<OrganizationsState>('account', (set) => ({
  organizations: [],
  subgroups: [],
  groupChats: [],
  workspaceInvitations: [],
  setGroupChats: (groupChats) => set({ groupChats }),
}));

function activeIn<Row extends Subgroup | GroupChat>(rows: readonly Row[], orgId: WorkspaceId): Row[] {
  return rows.filter((row) => row.organizationId === orgId && row.status === 'active');
}

/** Returns a new list at every call: as a selector, wrap it in `useShallow`. */
export function activeSubgroupsOf(
  state: Pick<OrganizationsState, 'subgroups'>,
  orgId: WorkspaceId,
): Subgroup[] {
  return activeIn(state.subgroups, orgId);
}

/** Returns a new list at every call: as a selector, wrap it in `useShallow`. */
export function activeGroupChatsOf(
  state: Pick<OrganizationsState, 'groupChats'>,
  orgId: WorkspaceId,
): GroupChat[] {
  return activeIn(state.groupChats, orgId);
}

// One user's permissions must never be shown to the next.
useUserStore.subscribe((state, previous) => {
  if (state.user_id === previous.user_id) return;
  useWorkspaceSnapshotStore.setState({ snapshot: null });
  useSelectedWorkspaceStore.setState(({ organization }) => ({
    myRole: null,
    roleChecking: organization !== null,
  }));
});
