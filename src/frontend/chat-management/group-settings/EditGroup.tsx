import { type ComponentType, useState } from 'react';
import { openChat, type UserStays } from '../../foundation/routes';
import type { ShownGroup } from '../group-data';
import type { SettingsViewProps } from './frame/settingsView';
import { ChatHistoryVisibilityView } from './general/ChatHistoryVisibilityView';
import { GroupAppearanceView } from './general/GroupAppearanceView';
import { GroupTopicsView } from './general/GroupTopicsView';
import { RecentActionsView } from './general/RecentActionsView';
import { GroupTypeView } from './links/GroupTypeView';
import { InviteLinksView } from './links/InviteLinksView';
import { AdministratorsView } from './members/AdministratorsView';
import { ExceptionsView } from './members/ExceptionsView';
import { GroupMembersView } from './members/GroupMembersView';
import { RemovedUsersView } from './members/RemovedUsersView';
import { GroupPermissionsView } from './permissions/GroupPermissionsView';
import { GroupReactionsView } from './reactions/GroupReactionsView';

/** The views that open no other view and need no further props. */
const PLAIN_VIEWS = {
  appearance: GroupAppearanceView,
  recentActions: RecentActionsView,
  chatHistoryForNewMembers: ChatHistoryVisibilityView,
  groupType: GroupTypeView,
  topics: GroupTopicsView,
  reactions: GroupReactionsView,
  admins: AdministratorsView,
  members: GroupMembersView,
  inviteLinks: InviteLinksView,
} satisfies Record<string, ComponentType<SettingsViewProps>>;

export type GroupSettingsViewKey = keyof typeof PLAIN_VIEWS | 'permissions' | 'exceptions' | 'removedUsers';

interface EditGroupProps {
  group: ShownGroup;
  defaultView: GroupSettingsViewKey;
  onClose(): void;
  /** Called when the group was upgraded to another chat, which is being opened. */
  onUpgraded?: () => void;
}

/** The settings editor: a whole dialog that shows one view at a time. It must be keyed by the chat. */
export function EditGroup({ group, defaultView, onClose, onUpgraded }: EditGroupProps) {
  const [view, setView] = useState(defaultView);

  function onUpgrade(newChatId: number, stays: UserStays) {
    onClose();
    onUpgraded?.();
    openChat(newChatId, stays);
  }
  const props: SettingsViewProps = { group, onClose, onUpgrade };

  if (defaultView === 'removedUsers')
    return <RemovedUsersView group={group} onBack={onClose} onCancel={onClose} />;
  if (view === 'permissions' || view === 'exceptions' || view === 'removedUsers') {
    const inner = { group, onBack: () => setView('permissions'), onCancel: onClose };
    return (
      <>
        {/* Stays mounted behind the two lists, so that a look at them loses no unsaved switch. */}
        <GroupPermissionsView {...props} isShown={view === 'permissions'} onOpen={setView} />
        {view === 'exceptions' && <ExceptionsView {...inner} />}
        {view === 'removedUsers' && <RemovedUsersView {...inner} />}
      </>
    );
  }
  const View = PLAIN_VIEWS[view];
  return <View {...props} />;
}
