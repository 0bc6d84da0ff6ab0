/*
 * Decides what the workspace page shows: a recovery message, the starter form, a prompt to select
 * a workspace, or the tabbed dashboard. The checks run in that order, and each relies on the
 * earlier ones having returned. Selection, workspace list and active tab come from stores, while
 * the name typed into the starter is held here so that it outlasts the form being replaced by the
 * loading message.
 */
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { ContactsPage } from '../../contacts/list';
import { Building } from '../../foundation/icons';
import {
  type DashboardTab,
  useDashboardTabsStore,
  useOrganizationsStore,
  useSelectedWorkspaceStore,
} from '../../foundation/stores';
import { EmptyState, PersistentView, Tabs } from '../../foundation/ui';
import { createOrganization } from '../../workspace-kit/client';
import { OrganizationChatsTab } from '../chats';
import { OrganizationMembersTab } from '../members';
import { OverviewTab } from '../overview';
import { SubgroupsTab } from '../subgroups';
import { OrganizationStarter } from './OrganizationStarter';
import styles from './page.module.css';

/**
 * `as const` keeps the ids as literals, so they can index `views`, and `satisfies` still checks
 * them against `DashboardTab`. The order here is the order passed to the tab bar.
 */
const TABS = [
  { id: 'stats', label: 'Overview' },
  { id: 'users', label: 'Team' },
  { id: 'chats', label: 'Group Chats' },
  { id: 'contacts', label: 'Contacts' },
  { id: 'subgroups', label: 'Subgroups' },
] as const satisfies ReadonlyArray<{ id: DashboardTab; label: string }>;

export function OrganizationDashboard() {
  const orgId = useSelectedWorkspaceStore((state) => state.organization?.id);
  const recoveryState = useSelectedWorkspaceStore((state) => state.recoveryState);
  const hasWorkspaces = useOrganizationsStore((state) => state.organizations.length > 0);
  const [firstName, setFirstName] = useState('');
  // Drops the typed name once a workspace exists, so a later starter begins empty. Setting state
  // during render is allowed here because the `firstName` test is false on the next pass, which
  // ends the repetition.
  if (hasWorkspaces && firstName) setFirstName('');

  // biome-ignore lint/correctness/useExhaustiveDependencies: a filter belongs to the workspace it was set in
  useLayoutEffect(() => useDashboardTabsStore.getState().clearAllHealthFilters(), [orgId]);

  // Without this check the starter would invite the user to create a workspace while existing ones
  // are still being recovered. When a workspace is selected and the list is filled, a recovery
  // does not hide the dashboard.
  if ((!orgId || !hasWorkspaces) && recoveryState !== 'idle') {
    const text =
      recoveryState === 'error'
        ? 'Could not load your workspaces. Retrying automatically…'
        : 'Loading your workspace…';
    return <EmptyState tone="loading" title={text} />;
  }
  if (!hasWorkspaces)
    return (
      <OrganizationStarter
        name={firstName}
        onNameChange={setFirstName}
        onCreateOrganization={createOrganization}
      />
    );
  if (!orgId)
    return (
      <EmptyState icon={<Building />} title="Select a workspace from the menu above to open its dashboard." />
    );
  // The key remounts the tabs for another workspace, so local state in them is not carried across.
  return <WorkspaceTabs key={orgId} orgId={orgId} />;
}

function WorkspaceTabs({ orgId }: { orgId: string }) {
  const activeTab = useDashboardTabsStore((state) => state.activeTab);
  const setActiveTab = useDashboardTabsStore((state) => state.setActiveTab);
  // The `Record` type makes a missing view for a tab a compile error. Contacts takes no `orgId`;
  // it is told whether it is active instead, and is the one view mounted with
  // `mountOnFirstActive`.
  const views: Record<DashboardTab, ReactNode> = {
    stats: <OverviewTab orgId={orgId} />,
    users: <OrganizationMembersTab orgId={orgId} />,
    chats: <OrganizationChatsTab orgId={orgId} />,
    contacts: <ContactsPage active={activeTab === 'contacts'} />,
    subgroups: <SubgroupsTab orgId={orgId} />,
  };
  return (
    <div className={styles.page}>
      <Tabs
        aria-label="Workspace"
        className={styles.tabs}
        tabs={TABS}
        activeTab={activeTab}
        onChange={setActiveTab}
      />
      <div className={styles.views}>
        {TABS.map(({ id }) => (
          <PersistentView
            key={id}
            mode="measured"
            active={id === activeTab}
            mountOnFirstActive={id === 'contacts'}
          >
            <div role="tabpanel" id={`tabpanel-${id}`} aria-labelledby={`tab-${id}`} className={styles.page}>
              {views[id]}
            </div>
          </PersistentView>
        ))}
      </div>
    </div>
  );
}
