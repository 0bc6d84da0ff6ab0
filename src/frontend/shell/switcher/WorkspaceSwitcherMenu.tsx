/*
 * Renders the popover for switching workspaces and answering invitations. One search text filters
 * both lists, and the active tab decides which of them is shown. Choosing a workspace writes it to
 * the selection store, while creating, editing and deleting are handed to the parent. These
 * actions close the popover, but answering an invitation leaves it open, so that the progress and
 * any error stay visible.
 */
import { type ReactElement, useState } from 'react';
import { nameMatcher } from '../../../shared/fold';
import { isWorkspaceRole } from '../../../shared/roles';
import type { Organization } from '../../../shared/workspace-records';
import { Add, AddUsersIcon, Building, Delete, Edit, Settings } from '../../foundation/icons';
import {
  useOrganizationsStore,
  useSelectedWorkspaceStore,
  useWorkspaceSnapshot,
} from '../../foundation/stores';
import {
  Alert,
  BasicMenu,
  type BasicMenuItem,
  Button,
  EmptyState,
  Popover,
  RoleTag,
  SearchBar,
  Tabs,
} from '../../foundation/ui';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import { useInvitationAnswers } from './useInvitationAnswers';
import { WorkspaceInvitationCard } from './WorkspaceInvitationCard';
import styles from './WorkspaceSwitcherMenu.module.css';

interface WorkspaceSwitcherMenuProps {
  /** The button that opens and closes the menu. */
  trigger: ReactElement;
  onNewWorkspace(): void;
  /** Absent if the user may not edit; the control is then hidden. */
  onEditWorkspace?(): void;
  /**
   * Absent if the user may not delete; the settings menu then has no such item.
   */
  onDeleteWorkspace?(): void;
}

/** The user's workspaces and invitations. The search, tab and error are kept while it is closed. */
export function WorkspaceSwitcherMenu({
  trigger,
  onNewWorkspace,
  onEditWorkspace,
  onDeleteWorkspace,
}: WorkspaceSwitcherMenuProps) {
  const selected = useSelectedWorkspaceStore((state) => state.organization);
  const setOrganization = useSelectedWorkspaceStore((state) => state.setOrganization);
  const allWorkspaces = useOrganizationsStore((state) => state.organizations);
  const allInvitations = useOrganizationsStore((state) => state.workspaceInvitations);
  // The roles come from the selected workspace's snapshot but are looked up by the id of each
  // listed workspace. They are undefined when there is no snapshot.
  const roles = useWorkspaceSnapshot(selected?.id)?.workspaceRoles;
  const { running, error, respondToInvitation } = useInvitationAnswers();
  const [open, setOpen] = useState(false);
  const [search, setSearch] = useState('');
  const [tab, setTab] = useState('workspaces');

  // The same matcher serves both lists, so a search stays in force when the tab changes.
  const matches = nameMatcher(search);
  const workspaces = allWorkspaces.filter(({ name }) => matches(name));
  const invitations = allInvitations.filter(({ organization }) => matches(organization.name));
  // A role that is missing or not recognised is displayed as 'member'. The result only feeds the
  // tag in the list; what the user may do is decided by the parent, through the optional
  // callbacks.
  const roleIn = ({ id }: Organization) => {
    const role = roles?.[id];
    return isWorkspaceRole(role) ? role : 'member';
  };
  // Wraps an action so that the popover closes after it, and a dialog the action opens isn't left
  // competing with the menu. It returns a handler and runs nothing while rendering.
  const closing = (action: () => void) => () => {
    action();
    setOpen(false);
  };

  // Filled from the callbacks that are present, so an action that isn't permitted has no item
  // instead of a disabled one.
  const settings: BasicMenuItem[] = [];
  if (onEditWorkspace)
    settings.push({ label: 'Edit Workspace', icon: <Edit />, onClick: closing(onEditWorkspace) });
  if (onDeleteWorkspace)
    settings.push({
      label: 'Delete Workspace',
      icon: <Delete />,
      destructive: true,
      onClick: closing(onDeleteWorkspace),
    });
  // Shared by both branches below. Only one panel is rendered at a time, and its id and label
  // follow the active tab, for example tabpanel-invitations labelled by tab-invitations. The tab
  // ids given to Tabs must keep matching these.
  const panel = {
    role: 'tabpanel',
    id: `tabpanel-${tab}`,
    'aria-labelledby': `tab-${tab}`,
    className: styles.list,
  };
  // Counts the unfiltered list: with three invitations and a search that matches one, the badge
  // still says 3. At zero it is left out.
  const invitationsLabel = (
    <>
      Invitations {allInvitations.length > 0 && <span className={styles.count}>{allInvitations.length}</span>}
    </>
  );

  return (
    <Popover
      trigger={trigger}
      label="Switch organization"
      align="start"
      sideOffset={8}
      open={open}
      onOpenChange={setOpen}
      className={styles.menu}
    >
      <div className={styles.row}>
        {selected && <OrganizationAvatar organization={selected} size={48} />}
        <h2 className={styles.name} dir="auto">
          {selected?.name || 'Workspace'}
        </h2>
        {onEditWorkspace && (
          <BasicMenu icon={<Settings />} ariaLabel="Workspace settings" menuItems={settings} />
        )}
      </div>
      <SearchBar
        autoFocus
        fullWidth
        showClearButton
        placeholder="Search"
        aria-label="Search"
        value={search}
        onSearch={setSearch}
        onClear={() => setSearch('')}
      />
      <Button variant="secondary" fullWidth icon={<Add />} onClick={closing(onNewWorkspace)}>
        New workspace
      </Button>
      <Tabs
        aria-label="Workspace lists"
        tabs={[
          { id: 'workspaces', label: 'Workspaces' },
          { id: 'invitations', label: invitationsLabel },
        ]}
        activeTab={tab}
        onChange={setTab}
      />
      {tab === 'workspaces' ? (
        <div {...panel}>
          {workspaces.length === 0 && (
            <EmptyState compact icon={<Building />} title="No workspaces available" />
          )}
          {workspaces.map((workspace) => (
            <button
              key={workspace.id}
              type="button"
              className={styles.workspace}
              aria-current={workspace.id === selected?.id}
              onClick={closing(() => setOrganization(workspace))}
            >
              <OrganizationAvatar organization={workspace} size={48} />
              <span className={styles.name} dir="auto">
                {workspace.name}
              </span>
              <RoleTag variant={roleIn(workspace)} />
            </button>
          ))}
        </div>
      ) : (
        <div {...panel}>
          {invitations.length === 0 && (
            <EmptyState compact icon={<AddUsersIcon />} title="No pending invitations" />
          )}
          {invitations.map((invitation) => {
            // The organization's id identifies the invitation throughout: it is the React key, the
            // argument of the answer and the value compared with running. This relies on one
            // invitation per organization. While 'w2' is being accepted, the card of 'w2' gets
            // 'accept' and the others get null.
            const { id } = invitation.organization;
            return (
              <WorkspaceInvitationCard
                key={id}
                invitation={invitation}
                busyAction={running?.organizationId === id ? running.action : null}
                onAccept={() => respondToInvitation(id, 'accept')}
                onIgnore={() => respondToInvitation(id, 'ignore')}
              />
            );
          })}
        </div>
      )}
      {error && <Alert severity="error">{error}</Alert>}
    </Popover>
  );
}
