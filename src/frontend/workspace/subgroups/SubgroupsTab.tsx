/*
 * Lists the subgroups of a workspace as cards and opens what is chosen on them. A card's click or
 * menu sets chosen, and the matching subgroup is looked up in the current list at each render, so
 * the open panel or dialog follows changes and disappears with the subgroup. The health filter
 * narrows the list by ids from the overview. One deletion state serves the cards, the panel and
 * the prompt; its callback closes what is open and shows a message.
 */
import { memo, useMemo, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { isWorkspaceManagerRole } from '../../../shared/roles';
import type { Subgroup } from '../../../shared/workspace-records';
import { Add, AddGroupChat, AddUsersIcon, Delete, Edit, Info } from '../../foundation/icons';
import {
  activeSubgroupsOf,
  useDashboardTabsStore,
  useOrganizationsStore,
  useWorkspaceSnapshot,
} from '../../foundation/stores';
import { type BasicMenuItem, Button, Snackbar } from '../../foundation/ui';
import { SubgroupDialog } from '../../workspace-kit/entity-details';
import { useWorkspacePermissions } from '../../workspace-kit/permissions';
import { SubgroupDeletionPrompt, useSubgroupDeletion } from '../../workspace-kit/privileged';
import {
  BusyCardOverlay,
  CardGrid,
  type GridMetrics,
  HealthFilterPill,
  TabToolbar,
  useCloseWhenGone,
  useWorkspaceLoading,
  WorkspaceList,
} from '../common';
import { useDashboardOverview } from '../overview';
import { SubgroupCard } from './SubgroupCard';
import { type SubgroupFlow, SubgroupFlows } from './SubgroupFlows';
import { SubgroupSidePanel } from './SubgroupSidePanel';
import { useSubgroupFigures } from './useSubgroupFigures';

const METRICS: GridMetrics = { minColumnWidth: 400, rowHeight: 116 };

/**
 * The const assertion keeps flow and right as literal types, so they can be used as a SubgroupFlow
 * and as a key of the capabilities.
 */
const FLOW_ITEMS = [
  { label: 'Add Chats', icon: <AddGroupChat />, flow: 'add-chats', right: 'canAttachChats' },
  { label: 'Add Users', icon: <AddUsersIcon />, flow: 'add-members', right: 'canAddMembers' },
  { label: 'Edit', icon: <Edit />, flow: 'edit', right: 'canEditInfo' },
] as const;

export const SubgroupsTab = memo(function SubgroupsTab({ orgId }: { orgId: string }) {
  // useShallow keeps the former array while its elements are the same, so groups below is not
  // rebuilt for unrelated changes in the store.
  const subgroups = useOrganizationsStore(useShallow((state) => activeSubgroupsOf(state, orgId)));
  const snapshot = useWorkspaceSnapshot(orgId);
  const { myRole, canCreateSubgroup, permissionsOffline } = useWorkspacePermissions();
  const isFiltered = useDashboardTabsStore(
    (state) => state.healthFilters.subgroups === 'subgroups_without_team_lead',
  );
  const clearHealthFilter = useDashboardTabsStore((state) => state.clearHealthFilter);
  const overview = useDashboardOverview(orgId, isFiltered);
  const figuresOf = useSubgroupFigures(orgId);

  const [isCreating, setCreating] = useState(false);
  // The name is kept beside the id because the message about a vanished subgroup needs it when the
  // list no longer has it.
  const [chosen, setChosen] = useState<{ id: string; name: string; flow: SubgroupFlow | 'info' } | null>(
    null,
  );
  const [deleted, setDeleted] = useState<Subgroup | null>(null);
  const close = () => setChosen(null);
  // Closing here empties chosen, so a deletion made in this tab does not also count as a subgroup
  // that is gone.
  const deletion = useSubgroupDeletion(orgId, orgId, (subgroup) => {
    setDeleted(subgroup);
    close();
  });
  const chosenSubgroup = subgroups.find(({ id }) => id === chosen?.id);
  const { isKnown } = useWorkspaceLoading(orgId);
  // A missing subgroup counts as gone only when the list is known, and not while its own deletion
  // is pending. With s1 chosen and absent from a known list the result is true, but it is false if
  // deletion.pending is s1.
  const isGone = isKnown && chosen !== null && !chosenSubgroup && deletion.pending?.id !== chosen.id;
  useCloseWhenGone(isGone, `“${chosen?.name}” is no longer among the subgroups.`, close);

  // Undefined until the workspace is known and the overview has a value; a filtered list has no
  // cards until then.
  const leaderless = isKnown ? overview.value?.health.subgroupIdsWithoutTeamLead : undefined;
  const groups = useMemo(() => {
    // With the filter on, subgroups a, b and c and leaderless [b] leave only b; with it off, all
    // three stay.
    const shown = subgroups.filter(({ id }) => !isFiltered || leaderless?.includes(id));
    return [{ key: 'subgroups', cells: shown.map((subgroup) => ({ key: subgroup.id, subgroup })) }];
  }, [subgroups, isFiltered, leaderless]);

  const renderCard = ({ subgroup }: (typeof groups)[number]['cells'][number]) => {
    const { id, name } = subgroup;
    const rights = snapshot?.subgroupCapabilities[id];
    const role = snapshot?.subgroupRoles[id];
    const open = () => setChosen({ id, name, flow: 'info' });
    // A missing right leaves its item out, whereas being offline keeps the item but disables it.
    // Without a snapshot there are no rights, and only Info remains.
    const menuItems: BasicMenuItem[] = [
      ...FLOW_ITEMS.filter(({ right }) => rights?.[right]).map(({ label, icon, flow }) => ({
        label,
        icon,
        disabled: permissionsOffline,
        onClick: () => setChosen({ id, name, flow }),
      })),
      { label: 'Info', icon: <Info />, onClick: open },
    ];
    // The submitting state is shared, so one deletion under way disables Delete on each card.
    if (rights?.canDelete) {
      menuItems.push({
        label: 'Delete',
        icon: <Delete />,
        destructive: true,
        disabled: permissionsOffline || !deletion.ready || deletion.submitting,
        onClick: () => deletion.request(subgroup),
      });
    }
    // The viewer is shown as an outsider only when the membership is known and there is no role;
    // without a snapshot the card says nothing about it. The team lead tag is left out for
    // workspace managers.
    return (
      <BusyCardOverlay
        isWaitingForServer={deletion.submitting && deletion.pending?.id === id}
        isDeleting={deleted?.id === id}
      >
        <SubgroupCard
          subgroup={subgroup}
          figures={figuresOf(id)}
          hasAccess={Boolean(role) || !snapshot?.subgroupMembershipKnown[id]}
          isTeamLead={role === 'team_lead' && !isWorkspaceManagerRole(myRole)}
          menuItems={menuItems}
          onOpen={open}
        />
      </BusyCardOverlay>
    );
  };

  return (
    <>
      <TabToolbar
        actions={
          canCreateSubgroup && (
            <Button
              size="lg"
              icon={<Add />}
              // The names that are taken are not known before.
              disabled={permissionsOffline || !isKnown}
              title={permissionsOffline ? 'Reconnect to create a subgroup' : undefined}
              onClick={() => setCreating(true)}
            >
              Add Subgroup
            </Button>
          )
        }
        trailing={
          isFiltered && (
            <HealthFilterPill onClear={() => clearHealthFilter('subgroups')}>
              Without a team lead
            </HealthFilterPill>
          )
        }
      />
      <WorkspaceList
        orgId={orgId}
        noun="subgroups"
        isEmpty={groups[0]?.cells.length === 0}
        loading={overview.loading}
        error={overview.error}
        onRetry={() => void overview.refresh()}
        none={{
          icon: '👥',
          title: 'No subgroups found',
          description: 'Organize your workspace by creating subgroups',
        }}
      >
        <CardGrid label="Subgroups" groups={groups} metrics={METRICS} renderCell={renderCard} />
      </WorkspaceList>
      {isCreating && <SubgroupDialog open organizationId={orgId} onClose={() => setCreating(false)} />}
      {chosen &&
        chosenSubgroup &&
        (chosen.flow === 'info' ? (
          <SubgroupSidePanel
            subgroup={chosenSubgroup}
            figures={figuresOf(chosen.id)}
            deletion={deletion}
            onClose={close}
          />
        ) : (
          <SubgroupFlows subgroup={chosenSubgroup} flow={chosen.flow} onClose={close} />
        ))}
      <SubgroupDeletionPrompt deletion={deletion} />
      <Snackbar
        isOpen={deleted !== null}
        severity="success"
        onClose={() => setDeleted(null)}
      >{`Team "${deleted?.name}" deleted successfully!`}</Snackbar>
    </>
  );
});
