/*
 * Shows at most one dialog about the whole group, picked by `open`; the parent holds that key and
 * clears it through `onClose`. The timer dialog stays up until its save has succeeded, whereas
 * deletion closes its dialog first and carries on without it.
 */
import { useScopeGuard } from '../../foundation/kit';
import { closeChat } from '../../foundation/routes';
import { ConfirmDialog } from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import {
  type ChatInfoMenuOption,
  deleteGroup,
  invokeSetChatMessageAutoDeleteTime,
} from '../../telegram/data';
import { AutoDeleteTimerView, LeaveGroupView, useTelegramAction } from '../../telegram/dialogs';
import { AddToFolderDialog } from '../folders';
import type { ShownGroup } from '../group-data';

export type GroupDialogKey = ChatInfoMenuOption['id'];

interface GroupDialogsProps {
  group: ShownGroup;
  open: GroupDialogKey | null;
  onClose(): void;
  /** Called when the group was left or deleted. */
  onGone?: () => void;
  /** Whether the main chat view stays as it is after that. */
  staysInSection: boolean;
}

/** The dialogs that concern the whole group. */
export function GroupDialogs({ group, open, onClose, onGone, staysInSection }: GroupDialogsProps) {
  const { chat } = group;
  const report = useFailureReport();
  const guard = useScopeGuard(chat.id);

  /** The panel may be closed before Telegram responds. */
  async function remove(): Promise<void> {
    // Begun before the request and asked after it, so that `onGone` is not called on behalf of a
    // panel that has gone in the meantime.
    const isStillShown = guard.begin();
    // A failure throws here, which skips both steps below and reaches the `catch` at the confirm
    // button.
    await deleteGroup(chat.id);
    if (isStillShown()) onGone?.();
    // Not tied to the guard: a deleted chat has to leave the main view even when the panel is
    // already closed.
    if (!staysInSection) closeChat(chat.id);
  }

  // A chat built from a summary may give 0 merely because the setting is missing, so saving waits
  // for `isChatRead`.
  const currentTime = chat.message_auto_delete_time ?? 0;
  // Created above the switch because hooks must run on every render, whichever dialog is open.
  const setTimer = useTelegramAction(
    (seconds: number) => invokeSetChatMessageAutoDeleteTime(chat.id, seconds),
    {
      scope: open,
      done: 'Auto-delete timer saved',
      failed: "Couldn't save the auto-delete timer",
      onSuccess: onClose,
    },
  );

  switch (open) {
    // Choosing the time that is already set, say 86400 again, closes the dialog without a request.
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
      return <LeaveGroupView chat={chat} onClose={onClose} onLeft={onGone} keepsChatOpen={staysInSection} />;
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
            remove().catch(report('[GroupInfo] deleteChat error:', "Couldn't delete the group"));
          }}
        />
      );
    default:
      return null;
  }
}
