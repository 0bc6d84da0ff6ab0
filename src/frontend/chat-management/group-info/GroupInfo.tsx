import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { always, openChat } from '../../foundation/routes';
import { useGroup } from '../group-data';
import { EditGroup, type GroupSettingsViewKey } from '../group-settings';
import { type GroupDialogKey, GroupDialogs } from './GroupDialogs';
import { GroupInfoView } from './GroupInfoView';
import { ManageGroupView } from './ManageGroupView';
import { MemberSection } from './MemberSection';

interface GroupInfoProps {
  /** A basic group, supergroup or channel; may be built from a summary. */
  chat: Td.chat;
  /** Replaces the default action of "Message", which opens the chat. */
  onMessageClick?: () => void;
  /** Closes the surrounding dialog; also called after the group was left, deleted or upgraded. */
  onClose?: () => void;
  initialManageView?: boolean;
  /** Whether the main chat view stays as it is after leaving or deleting the group. */
  stayInCurrentSectionOnLeave?: boolean;
  /** False hides "Message" and the members. */
  hasAccess?: boolean;
}

/**
 * A group's panel. It has its own surface and scrolling, so it can be placed directly into a `ModalDialog`.
 */
export function GroupInfo(props: GroupInfoProps) {
  return <GroupPanel key={props.chat.id} {...props} />;
}

function GroupPanel({
  chat: given,
  onMessageClick,
  onClose,
  initialManageView = false,
  stayInCurrentSectionOnLeave = false,
  hasAccess = true,
}: GroupInfoProps) {
  const group = useGroup(given);
  const { chat, capabilities } = group;

  /** False once the management was left. */
  const [isManaging, setManaging] = useState<boolean | undefined>(initialManageView || undefined);
  const [settingsView, setSettingsView] = useState<GroupSettingsViewKey | null>(null);
  const [dialog, setDialog] = useState<GroupDialogKey | null>(null);

  const opensOnManagement = initialManageView && capabilities.canManage;
  useEffect(() => {
    if (opensOnManagement) setManaging(true);
  }, [opensOnManagement]);

  return (
    <>
      {isManaging ? (
        <ManageGroupView
          group={group}
          onOpenSettings={setSettingsView}
          onDelete={() => setDialog('delete_group')}
          onClose={() => setManaging(false)}
        />
      ) : (
        <GroupInfoView
          group={group}
          followsForm={isManaging === false}
          onMessageClick={hasAccess ? (onMessageClick ?? (() => openChat(chat.id, always))) : undefined}
          onOpenManage={() => setManaging(true)}
          onOpenDialog={setDialog}
          onClose={onClose}
          renderMembers={(scroller) =>
            hasAccess && <MemberSection group={group} scroller={scroller} onLeavePanel={onClose} />
          }
        />
      )}
      {settingsView && (
        <EditGroup
          group={group}
          defaultView={settingsView}
          onClose={() => setSettingsView(null)}
          onUpgraded={onClose}
        />
      )}
      <GroupDialogs
        group={group}
        open={dialog}
        onClose={() => setDialog(null)}
        onGone={onClose}
        staysInSection={stayInCurrentSectionOnLeave}
      />
    </>
  );
}
