import { useEffect, useMemo, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import { onWorkspaceChange } from '../../foundation/clients';
import { activeSubgroupsOf, useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import type { Classification } from './categories';

/** The options for showing only the selected workspace. */
export interface ScopeControls {
  /** Whether a workspace is selected. */
  workspaceScopeAvailable: boolean;
  workspaceOnly: boolean;
  groupBySubgroup: boolean;
  classification: Classification;
  /** Switching it off also switches off the grouping and the classification. */
  setWorkspaceOnly(isOn: boolean): void;
  /** Switching it on also switches on `workspaceOnly`. */
  setGroupBySubgroup(isOn: boolean): void;
  setClassification(classification: Classification): void;
}

const UNSCOPED = { workspaceOnly: false, groupBySubgroup: false, classification: 'all' as Classification };
const CHANGE_BATCH_MS = 100;
const MEMBERSHIP_TABLES = [
  'group_chats',
  'memberships',
  'workspace_contacts',
  'workspace_contact_subgroups',
  'workspace_contact_access_paths',
  'workspace_contact_lifecycle',
  'contact_projection_state',
];

/** Changes whenever the workspace's chats, members or contacts may have changed. */
function useMembershipRevision(workspaceId: string | undefined): unknown {
  const groupChats = useOrganizationsStore((state) => (workspaceId ? state.groupChats : null));
  const [tick, setTick] = useState(0);
  useEffect(() => {
    if (!workspaceId) return;
    const timer = new CoalescingTimer(systemClock, CHANGE_BATCH_MS, () => setTick((last) => last + 1));
    const unsubscribe = onWorkspaceChange(workspaceId, MEMBERSHIP_TABLES, () => timer.schedule());
    return () => {
      unsubscribe();
      timer.cancel();
    };
  }, [workspaceId]);
  return useMemo(() => [groupChats, tick], [groupChats, tick]);
}

export function useWorkspaceScope(isViewActive: boolean) {
  const selectedId = useSelectedWorkspaceStore((state) => state.organization?.id);
  const [choices, setChoices] = useState(UNSCOPED);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a classification holds for one visit to one workspace.
  useEffect(() => {
    setChoices((last) => (last.classification === 'all' ? last : { ...last, classification: 'all' }));
  }, [selectedId, isViewActive]);

  const controls = useMemo<ScopeControls>(
    () => ({
      ...choices,
      workspaceScopeAvailable: Boolean(selectedId),
      setWorkspaceOnly: (isOn) => setChoices(isOn ? { ...choices, workspaceOnly: true } : UNSCOPED),
      setGroupBySubgroup: (isOn) =>
        setChoices({ ...choices, groupBySubgroup: isOn, workspaceOnly: choices.workspaceOnly || isOn }),
      setClassification: (classification) => setChoices({ ...choices, classification }),
    }),
    [choices, selectedId],
  );

  const workspaceId = (choices.workspaceOnly && selectedId) || undefined;
  return {
    controls,
    /** The workspace that the list is limited to. */
    workspaceId,
    subgroups: useOrganizationsStore(useShallow((state) => activeSubgroupsOf(state, workspaceId))),
    membershipRevision: useMembershipRevision(isViewActive ? workspaceId : undefined),
  };
}
