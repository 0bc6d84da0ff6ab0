import { useAsyncAction, useScopeGuard } from '../../foundation/kit';
import { closeChat } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import { ConfirmDialog } from '../../foundation/ui';
import {
  type ChatInfoMenuOption,
  deleteGroup,
  invokeSetChatMessageAutoDeleteTime,
  invokeTransferChatOwnership,
  isChannelChat,
  leaveGroup,
} from '../../telegram/data';
import { AutoDeleteTimerView, LeaveGroupView } from '../../telegram/dialogs';
import { AddToFolderDialog } from '../folders';
import { useFailureReport } from '../panel';
import type { ShownGroup } from './shownGroup';

export type GroupDialogKey = ChatInfoMenuOption['id'];

interface GroupDialogsProps {
  group: ShownGroup;
  open: GroupDialogKey | null;
  onClose(): void;
  /** The group was left or deleted. */
  onGone?: () => void;
  /** The main chat view is then left as it is. */
  staysInSection: boolean;
}

/** The dialogs about the group as a whole. */
export function GroupDialogs({ group, open, onClose, onGone, staysInSection }: GroupDialogsProps) {
  const { chat, viewerId } = group;
  const report = useFailureReport();
  const guard = useScopeGuard(chat.id);

  /** The panel may be closed before Telegram answers; a chat that was opened meanwhile stays open. */
  async function partWith(request: (chatId: number) => Promise<void>): Promise<void> {
    const isStillShown = guard.begin();
    await request(chat.id);
    const closesChat = isStillShown() || useMainChatStore.getState().mainSelectedChatId === chat.id;
    if (isStillShown()) onGone?.();
    if (closesChat && !staysInSection) closeChat();
  }

  const leave = useAsyncAction(() =>
    partWith(leaveGroup).then(onClose, report('[GroupInfo] leaveChat error:', "Couldn't leave the chat")),
  );
  const currentTime = chat.message_auto_delete_time ?? 0;
  const setTimer = useAsyncAction((seconds: number) => invokeSetChatMessageAutoDeleteTime(chat.id, seconds), {
    scope: open,
    onSuccess: onClose,
  });

  switch (open) {
    case 'auto_delete':
      return (
        <AutoDeleteTimerView
          currentTime={currentTime}
          canSave={group.isChatRead}
          onSave={(seconds) => (seconds === currentTime ? onClose() : setTimer.run(seconds))}
          isSaving={setTimer.busy}
          error={setTimer.error}
          onBack={onClose}
          onCancel={onClose}
        />
      );
    case 'add_to_folder':
      return <AddToFolderDialog chatId={chat.id} onBack={onClose} onCancel={onClose} />;
    case 'leave_group':
      return (
        <LeaveGroupView
          groupName={chat.title}
          isOwner={group.capabilities.isOwner}
          isChannel={isChannelChat(chat)}
          canTransfer={chat.type._ === 'chatTypeSupergroup'}
          members={group.members.rows.map(({ user }) => user).filter((user) => user.id !== viewerId)}
          onTransferOwnership={async (userId, password) => {
            await invokeTransferChatOwnership(chat.id, userId, password);
          }}
          onConfirm={leave.run}
          isLeaving={leave.busy}
          onBack={onClose}
        />
      );
    case 'delete_group':
      return (
        <ConfirmDialog
          isOpen
          title="Delete Group"
          message={
            <>
              This will permanently delete the group <strong>{chat.title}</strong> for all members. This
              action cannot be undone.
            </>
          }
          confirmLabel="Delete"
          confirmVariant="danger"
          onClose={onClose}
          onConfirm={() => {
            onClose();
            partWith(deleteGroup).catch(report('[GroupInfo] deleteChat error:', "Couldn't delete the group"));
          }}
        />
      );
    default:
      return null;
  }
}
