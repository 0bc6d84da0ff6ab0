/** Restores the selected workspace at the next start. */
import { useEffect, useLayoutEffect } from 'react';
import type { Organization } from '../../../shared/workspace-records';
import { SELECTED_WORKSPACE_KEY } from '../../foundation/session';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';

function readStoredWorkspace(): Organization | null {
  try {
    const stored = JSON.parse(localStorage.getItem(SELECTED_WORKSPACE_KEY) ?? 'null');
    return stored?.id ? stored : null;
  } catch {
    return null; // unreadable: the first workspace is selected later
  }
}

export function storeSelectedWorkspace(): void {
  const { organization } = useSelectedWorkspaceStore.getState();
  if (organization) localStorage.setItem(SELECTED_WORKSPACE_KEY, JSON.stringify(organization));
  else localStorage.removeItem(SELECTED_WORKSPACE_KEY);
}

/** Selects the workspace of the last run at once, and updates its record once the list has loaded. */
export function useRestoreSelectedWorkspace(): void {
  const organizations = useOrganizationsStore((state) => state.organizations);

  // Runs before the watch begins, so that it requests this workspace from the start.
  useLayoutEffect(() => {
    const { organization, setOrganization } = useSelectedWorkspaceStore.getState();
    const stored = readStoredWorkspace();
    if (stored && !organization) setOrganization(stored);
  }, []);

  useEffect(() => {
    const storedId = readStoredWorkspace()?.id;
    const fresh = organizations.find(({ id }) => id === storedId);
    const { organization, setOrganization } = useSelectedWorkspaceStore.getState();
    // A workspace selected a moment ago is not stored yet, and must not be replaced by the stored one.
    if (!fresh || (organization && organization.id !== storedId)) return;
    setOrganization(fresh);
    storeSelectedWorkspace();
  }, [organizations]);
}
