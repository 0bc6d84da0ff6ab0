/*
 * Ties the selected workspace's unread count to a title bar button and to the dialog that the
 * button opens. The count comes from the activity hook, and whether the dialog is open is local
 * state.
 */
import { useState } from 'react';
import { Notification } from '../../foundation/icons';
import { useSelectedWorkspaceStore } from '../../foundation/stores';
import { useOrganizationActivity, WorkspaceNotificationsDialog } from '../../workspace/activity';
import { TitleBarButton } from './TitleBarButton';

/** Shows the number of unread notifications in the selected workspace. Only its dialog marks them as read. */
export function WorkspaceNotificationsButton() {
  const workspace = useSelectedWorkspaceStore((state) => state.organization);
  // Hooks must run in the same order on each render, so this call stays above the early return and
  // gets false as its second argument while no workspace is selected.
  const { state } = useOrganizationActivity(workspace?.id ?? '', workspace !== null, 0);
  const [isOpen, setIsOpen] = useState(false);
  if (!workspace) return null;
  return (
    <>
      <TitleBarButton
        aria-label="Open workspace notifications"
        tooltip="Workspace Notifications"
        count={state.unreadCount}
        tone="error"
        spokenCount={`Workspace notifications: ${state.unreadCount} unread`}
        onClick={() => setIsOpen(true)}
      >
        <Notification size={18} />
      </TitleBarButton>
      <WorkspaceNotificationsDialog
        orgId={workspace.id}
        orgName={workspace.name}
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}
