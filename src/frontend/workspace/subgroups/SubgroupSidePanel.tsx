/*
 * Shows one subgroup in a drawer, with a menu, tabs and the dialogs that its actions open. The
 * permissions decide which menu items are enabled and which toolbar buttons exist, and the current
 * tab picks both the buttons and the body. Most actions set flow, which mounts SubgroupFlows until
 * that dialog closes; adding contacts has its own flag, which is handed to the contacts panel.
 * Deletion is only requested here, and its state comes from the parent.
 */
import { useState } from 'react';
import type { Subgroup } from '../../../shared/workspace-records';
import { SubgroupContactsPanel } from '../../contacts/list';
import {
  Add,
  AddGroupChat,
  AddUsersIcon,
  ChevronLeft,
  ChevronRight,
  Close,
  ContactBook,
  Delete,
  Edit,
} from '../../foundation/icons';
import {
  type BasicMenuItem,
  Button,
  classNames,
  Drawer,
  IconButton,
  OverflowMenu,
  Tabs,
} from '../../foundation/ui';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import { useSubgroupPermissions } from '../../workspace-kit/permissions';
import type { useSubgroupDeletion } from '../../workspace-kit/privileged';
import { SubgroupChatsPanel } from '../chats';
import { TabToolbar } from '../common';
import { SubgroupMembersPanel } from '../members';
import { Figures } from './SubgroupCard';
import { type SubgroupFlow, SubgroupFlows } from './SubgroupFlows';
import styles from './subgroups.module.css';
import type { Figure } from './useSubgroupFigures';

/**
 * The ids must match the tab names in the actions and in the body below; a tab whose id matches
 * neither would have no buttons and no content.
 */
const TABS = [
  { id: 'members', label: 'Team' },
  { id: 'group-chats', label: 'Group Chats' },
  // Element ids are built from these, and the dashboard behind the panel also has a tab "contacts".
  { id: 'subgroup-contacts', label: 'Contacts' },
];

interface SubgroupSidePanelProps {
  subgroup: Subgroup;
  figures: readonly Figure[];
  /** Owned by the tab, because this panel is unmounted when its subgroup is deleted. */
  deletion: ReturnType<typeof useSubgroupDeletion>;
  onClose(): void;
}

/** The side panel of one subgroup: its figures, its actions, and its people, chats and contacts. */
export function SubgroupSidePanel({ subgroup, figures, deletion, onClose }: SubgroupSidePanelProps) {
  const { canAddMember, canCreateChat, canImportChat, canEditSubgroupInfo, canDeleteSubgroup } =
    useSubgroupPermissions(subgroup);
  const [tab, setTab] = useState('members');
  const [isExpanded, setExpanded] = useState(false);
  const [flow, setFlow] = useState<SubgroupFlow | null>(null);
  // Kept here because the button is in this panel's toolbar, while the contacts panel acts on the
  // flag and has it reset through onExternalAddClose.
  const [isAddingContacts, setAddingContacts] = useState(false);

  // The menu offers this on each tab, so the Team tab is selected as well, and the members are in
  // view when the dialog closes.
  const addMembers = () => {
    setTab('members');
    setFlow('add-members');
  };
  // An item without its permission stays in the menu, disabled, while the toolbar below leaves
  // such actions out. Delete also waits until the deletion is ready and not submitting, and shows
  // the deletion's message as its label when there is one.
  const menuItems: BasicMenuItem[] = [
    { label: 'Add members', icon: <AddUsersIcon />, disabled: !canAddMember, onClick: addMembers },
    {
      label: 'Edit Subgroup',
      icon: <Edit />,
      disabled: !canEditSubgroupInfo,
      onClick: () => setFlow('edit'),
    },
    {
      label: deletion.message || 'Delete Subgroup',
      icon: <Delete />,
      destructive: true,
      separatorBefore: true,
      disabled: !canDeleteSubgroup || !deletion.ready || deletion.submitting,
      onClick: () => deletion.request(subgroup),
    },
  ];
  // Only the actions of the current tab that the viewer may run are kept, and the first one left
  // becomes the primary button. On Group Chats with canCreateChat false and canImportChat true,
  // Add Chats moves to index 0 and is primary. When none is left, the toolbar gets false instead
  // of an empty list.
  const actions = [
    { tab: 'members', label: 'Add Member', icon: <AddUsersIcon />, isOffered: canAddMember, run: addMembers },
    {
      tab: 'group-chats',
      label: 'Create Chat',
      icon: <Add />,
      isOffered: canCreateChat,
      run: () => setFlow('create-chat'),
    },
    {
      tab: 'group-chats',
      label: 'Add Chats',
      icon: <AddGroupChat />,
      isOffered: canImportChat,
      run: () => setFlow('add-chats'),
    },
    {
      tab: 'subgroup-contacts',
      label: 'Add Contacts',
      icon: <ContactBook />,
      isOffered: canImportChat,
      run: () => setAddingContacts(true),
    },
  ].filter((action) => action.tab === tab && action.isOffered);

  // Going to a chat from the members or the chats closes the drawer, because onClose is also
  // passed as onNavigateToChat.
  return (
    <Drawer
      isOpen
      title={subgroup.name}
      className={classNames(styles.panel, isExpanded && styles.expanded)}
      onClose={onClose}
    >
      <header className={styles.header}>
        <OrganizationAvatar organization={subgroup} size={104} />
        <div className={styles.texts}>
          <p className={classNames(styles.name, styles.heading)} dir="auto" title={subgroup.name}>
            {subgroup.name}
          </p>
          <Figures figures={figures} />
        </div>
        <div className={styles.buttons}>
          <IconButton
            size="sm"
            aria-label={isExpanded ? 'Collapse subgroup panel' : 'Expand subgroup panel'}
            onClick={() => setExpanded(!isExpanded)}
          >
            {isExpanded ? <ChevronRight /> : <ChevronLeft />}
          </IconButton>
          <OverflowMenu ariaLabel="Subgroup options" menuItems={menuItems} />
          <IconButton size="sm" aria-label="Close" onClick={onClose}>
            <Close />
          </IconButton>
        </div>
      </header>
      <Tabs aria-label="Subgroup" className={styles.tabs} tabs={TABS} activeTab={tab} onChange={setTab} />
      <TabToolbar
        actions={
          actions.length > 0 &&
          actions.map(({ label, icon, run }, index) => (
            <Button key={label} icon={icon} variant={index === 0 ? 'primary' : 'secondary'} onClick={run}>
              {label}
            </Button>
          ))
        }
      />
      <div role="tabpanel" id={`tabpanel-${tab}`} aria-labelledby={`tab-${tab}`} className={styles.body}>
        {tab === 'members' && <SubgroupMembersPanel subgroup={subgroup} onNavigateToChat={onClose} />}
        {tab === 'group-chats' && <SubgroupChatsPanel subgroup={subgroup} onNavigateToChat={onClose} />}
        {tab === 'subgroup-contacts' && (
          <SubgroupContactsPanel
            subgroup={subgroup}
            expanded={isExpanded}
            canManage={canImportChat}
            externalAddOpen={isAddingContacts}
            onExternalAddClose={() => setAddingContacts(false)}
          />
        )}
      </div>
      {flow && <SubgroupFlows subgroup={subgroup} flow={flow} onClose={() => setFlow(null)} />}
    </Drawer>
  );
}
