/*
 * Draws what the `ActionsController` holds in its store: the selection toolbar, at most one dialog
 * and a notice. Data flows one way, from the store into these components, and every button calls
 * back into the controller, which changes the store. Telegram updates are passed to the controller
 * as well, while it holds messages that may change.
 */
import { Fragment } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { ForwardDialog } from '../../chat-management/forward';
import { ReportChatDialog } from '../../chat-management/report';
import { ConfirmDialog, lazyScreen, ModalDialog } from '../../foundation/ui';
import { NoticeSnackbar, selectedMessagesText } from '../../telegram/content';
import { useTelegramUpdate } from '../../telegram/data';
import { useResolvedSenderName } from '../../telegram/media';
import { senderKey } from '../bubble';
import { HISTORY_UPDATES } from '../history';
import type { ActionDialog, ActionsController } from './actionsController';
import { SelectionToolbar } from './SelectionToolbar';

/**
 * Loaded by a dynamic import, apart from this module's own code.
 */
const UserProfileContainer = lazyScreen(
  async () => (await import('../../chat-management/profile')).UserProfileContainer,
);

/**
 * With 2 of 5 deletable it says "Only 2 of the 5"; with 3 of 3, "These 3 messages". The partial
 * case is tested first, so 1 of 3 is not described as a single message.
 */
function deletionQuestion(deletable: number, asked: number): string {
  if (deletable < asked) {
    return `Only ${deletable} of the ${asked} selected messages can be deleted. They will be deleted.`;
  }
  return deletable === 1 ? 'This message will be deleted.' : `These ${deletable} messages will be deleted.`;
}

/** Such as "From Ada Byron (3), Ben Oak (1)": a selection may reach far beyond the messages in view. */
function Authors({ messages }: { messages: readonly Td.message[] }) {
  // A map keeps the place of a key that is set again, so the authors are listed in the order of
  // their first message: Ada, Ben, Ada gives Ada (2), Ben (1).
  const counts = new Map<string, { sender: Td.MessageSender; count: number }>();
  for (const { sender_id: sender } of messages) {
    const key = senderKey(sender);
    counts.set(key, { sender, count: (counts.get(key)?.count ?? 0) + 1 });
  }
  return (
    <p>
      From{' '}
      {[...counts].map(([key, { sender, count }], index) => (
        <Fragment key={key}>
          {index > 0 && ', '}
          <AuthorName sender={sender} /> ({count})
        </Fragment>
      ))}
    </p>
  );
}

/**
 * A component of its own, because the name comes from a hook and the number of authors varies.
 * `bdi` keeps a right-to-left name from reordering the count and commas around it.
 */
const AuthorName = ({ sender }: { sender: Td.MessageSender }) => (
  <bdi>{useResolvedSenderName(sender) ?? '…'}</bdi>
);

/** The dialogs and notices for the controller's state. */
export function ActionDialogs({ controller }: { controller: ActionsController }) {
  const { selected, dialog, isConfirming, notice } = useStore(controller.state);
  // The delete dialog counts too, since it holds its own list of messages and can be open without
  // a selection.
  const isFollowing = selected.length > 0 || dialog?.type === 'delete';
  useTelegramUpdate(HISTORY_UPDATES, isFollowing ? 'all' : null, (update) => controller.follow(update));

  // The toolbar, the dialog and the notice depend on separate fields of the state, so they can be
  // on screen together.
  return (
    <>
      {selected.length > 0 && (
        <SelectionToolbar
          count={selected.length}
          canCopy={selectedMessagesText(selected) !== ''}
          onCopy={() => void controller.copySelection()}
          onForward={() => void controller.askToForward()}
          onDelete={() => void controller.askToDelete()}
          onCancel={() => controller.cancelSelection()}
        />
      )}
      {dialog && <OpenDialog controller={controller} dialog={dialog} isConfirming={isConfirming} />}
      <NoticeSnackbar
        open={notice !== null}
        message={notice}
        severity="warning"
        onClose={() => controller.dismissNotice()}
      />
    </>
  );
}

interface OpenDialogProps {
  controller: ActionsController;
  dialog: ActionDialog;
  isConfirming: boolean;
}

/**
 * Chooses the dialog by its `type`, which also narrows the other fields. All of them close through
 * the controller, so the store alone decides whether a dialog is open.
 */
function OpenDialog({ controller, dialog, isConfirming }: OpenDialogProps) {
  const onClose = () => controller.closeDialog();
  switch (dialog.type) {
    case 'delete':
      // `messages` are those asked for and `deletions` those that can go, so the question compares
      // the two lengths. The authors are counted over everything asked for, and may add up to more
      // than will be deleted.
      return (
        <ConfirmDialog
          isOpen
          title="Delete messages"
          message={
            <>
              {deletionQuestion(dialog.deletions.length, dialog.messages.length)}
              <Authors messages={dialog.messages} />
            </>
          }
          confirmLabel="Delete"
          confirmVariant="danger"
          isConfirming={isConfirming}
          onConfirm={() => void controller.confirmDeletion()}
          onClose={onClose}
        />
      );
    case 'stopPoll':
      return (
        <ConfirmDialog
          isOpen
          title="Stop poll"
          message="Stop this poll? Nobody will be able to vote in it anymore. This can't be undone."
          confirmLabel="Stop poll"
          confirmVariant="danger"
          isConfirming={isConfirming}
          onConfirm={() => void controller.stopPoll(dialog.message)}
          onClose={onClose}
        />
      );
    case 'report': {
      const { chat_id, id } = dialog.message;
      return <ReportChatDialog chatId={chat_id} messageIds={[id]} onClose={onClose} />;
    }
    case 'forward':
      // The dialog is given the first message only, while the forwarding takes the whole list.
      return (
        <ForwardDialog
          open
          message={dialog.messages[0]}
          onForward={(destinations) => void controller.forward(dialog.messages, destinations)}
          onClose={onClose}
        />
      );
    case 'profile':
      // The frame is drawn here, outside the lazy part, so the dialog is open and can take the
      // focus while the profile loads.
      return (
        <ModalDialog isOpen title="User profile" onClose={onClose}>
          <UserProfileContainer user={dialog.user} onClose={onClose} />
        </ModalDialog>
      );
  }
}
