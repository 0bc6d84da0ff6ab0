import { lazy, Suspense, useEffect } from 'react';
import { useStore } from 'zustand';
import { ForwardDialog } from '../../chat-management/forward';
import { ReportChatDialog } from '../../chat-management/report';
import { ConfirmDialog, ModalDialog } from '../../foundation/ui';
import { NoticeSnackbar, selectedMessagesText } from '../../telegram/content';
import { useTelegramUpdate } from '../../telegram/data';
import { HISTORY_UPDATES } from '../history';
import type { ActionsController } from './actionsController';
import { SelectionToolbar } from './SelectionToolbar';

const UserProfileContainer = lazy(async () => ({
  default: (await import('../../chat-management/profile')).UserProfileContainer,
}));

function deletionQuestion(deletable: number, selected: number): string {
  if (deletable < selected) {
    return `Only ${deletable} of the ${selected} selected messages can be deleted. They will be deleted.`;
  }
  return deletable === 1 ? 'This message will be deleted.' : `These ${deletable} messages will be deleted.`;
}

/** Everything that the controller's state puts on screen. */
export function ActionDialogs({ controller }: { controller: ActionsController }) {
  const {
    selected,
    pendingForward,
    deletable,
    stopPollTarget,
    isConfirming,
    reportTarget,
    profileUser,
    notice,
  } = useStore(controller.state);
  const isSelecting = selected.length > 0;
  const closeProfile = () => controller.set({ profileUser: null });

  useTelegramUpdate(HISTORY_UPDATES, isSelecting ? 'all' : null, (update) => controller.follow(update));
  useEffect(() => {
    if (!isSelecting) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      // The key is used up: it must not close the chat as well.
      event.preventDefault();
      controller.cancelSelection();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [controller, isSelecting]);

  return (
    <>
      {isSelecting && (
        <SelectionToolbar
          count={selected.length}
          canCopy={selectedMessagesText(selected) !== ''}
          onCopy={() => void controller.copySelection()}
          onForward={() => void controller.askToForward()}
          onDelete={() => void controller.askToDeleteSelection()}
          onCancel={() => controller.cancelSelection()}
        />
      )}
      {deletable.length > 0 && (
        <ConfirmDialog
          isOpen
          title="Delete messages"
          message={deletionQuestion(deletable.length, selected.length)}
          confirmLabel="Delete"
          confirmVariant="danger"
          isConfirming={isConfirming}
          onConfirm={() => void controller.confirmDeletion()}
          onClose={() => controller.set({ deletable: [] })}
        />
      )}
      {stopPollTarget && (
        <ConfirmDialog
          isOpen
          title="Stop poll"
          message="Stop this poll? Nobody will be able to vote in it anymore. This can't be undone."
          confirmLabel="Stop poll"
          confirmVariant="danger"
          isConfirming={isConfirming}
          onConfirm={() => void controller.stopPoll(stopPollTarget)}
          onClose={() => controller.set({ stopPollTarget: null })}
        />
      )}
      {reportTarget && (
        <ReportChatDialog
          chatId={reportTarget.chat_id}
          messageIds={[reportTarget.id]}
          onClose={() => controller.set({ reportTarget: null })}
        />
      )}
      {pendingForward.length > 0 && (
        <ForwardDialog
          open
          message={pendingForward[0]}
          onForward={(destinations) => void controller.forward(pendingForward, destinations)}
          onClose={() => controller.set({ pendingForward: [] })}
        />
      )}
      {profileUser && (
        <Suspense>
          <ModalDialog isOpen title="User profile" onClose={closeProfile}>
            <UserProfileContainer user={profileUser} onMessageClick={closeProfile} onClose={closeProfile} />
          </ModalDialog>
        </Suspense>
      )}
      <NoticeSnackbar
        open={notice !== null}
        message={notice}
        severity="warning"
        onClose={() => controller.set({ notice: null })}
      />
    </>
  );
}
