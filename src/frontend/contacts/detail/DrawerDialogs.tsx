/*
 * Chooses and renders the dialog that belongs to the drawer's current intent, plus a separate
 * question about changing a shared label. The confirmations go through `Question`, which takes its
 * busy state and error from the shared `operations`. The access and transfer dialogs run their own
 * commands and report back through `onChanged` and `onClose`.
 */
import { useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useScopeGuard } from '../../foundation/kit';
import { ConfirmDialog, type ConfirmDialogProps } from '../../foundation/ui';
import { contactsClient, useUserDisplayNames } from '../model';
import { buildContactAccessMembers, type ContactPeople, holdersOf } from './accessMembers';
import { deleteContactQuestion } from './DeleteContactDialog';
import type { DrawerDialog } from './intents';
import { ManageContactAccessDialog } from './ManageContactAccessDialog';
import { TransferContactOwnershipDialog } from './TransferContactOwnershipDialog';
import type { LabelOptions } from './useLabelOptions';
import type { Operations } from './useOperations';

type QuestionProps = Pick<
  ConfirmDialogProps,
  'title' | 'message' | 'cancelVariant' | 'confirmLabel' | 'confirmVariant'
> & {
  operations: Operations;
  onDismiss(): void;
  /** `close` does nothing once the question has been closed. */
  onConfirm(close: () => void): void;
};

/** Stays open until the operation has succeeded or the user no longer waits for it, and shows why it failed. */
function Question({ operations, onDismiss, onConfirm, ...texts }: QuestionProps) {
  const { busy, message } = operations;
  const guard = useScopeGuard();
  function confirm(): void {
    // Taken when the user confirms, before the operation starts. An operation that succeeds late
    // then finds its question gone and does not call `onDismiss`, which could otherwise close a
    // dialog opened in the meantime.
    const isAsked = guard.begin();
    onConfirm(() => isAsked() && onDismiss());
  }
  // The order of the props matters: `confirmVariant` comes before the spread so that a caller can
  // replace it, as the rename question does with “primary”. The busy state, error and handlers
  // come after it and cannot be replaced.
  return (
    <ConfirmDialog
      isOpen
      confirmVariant="danger"
      {...texts}
      isConfirming={busy}
      error={message}
      holdWhileBusy
      onConfirm={confirm}
      onClose={onDismiss}
    />
  );
}

/** Asks before a label is changed that other contacts carry. */
export function LabelQuestion({ labels, operations }: { labels: LabelOptions; operations: Operations }) {
  if (!labels.optionAction) return null;
  const { option, name } = labels.optionAction;
  // The absence of a new name marks a deletion, the same convention that `changeOption` follows in
  // the label picker.
  const isRename = name !== undefined;
  return (
    <Question
      operations={operations}
      title={isRename ? `Rename ‘${option.name}’ to ‘${name}’?` : `Delete ‘${option.name}’?`}
      message="This tag is being used on other contacts."
      confirmLabel={isRename ? 'Rename option' : 'Delete option'}
      confirmVariant={isRename ? 'primary' : 'danger'}
      onDismiss={labels.dismissOptionAction}
      onConfirm={labels.confirmOptionAction}
    />
  );
}

interface AccessDialogProps {
  contact: ContactRecord;
  people: ContactPeople;
  currentUserId: string | null;
  onClose(): void;
  onChanged(contact: ContactRecord | null): void;
}

function AccessDialog({ contact, people, currentUserId, ...callbacks }: AccessDialogProps) {
  const ids = [...people.included, ...people.members].map((person) => person.telegramUserId);
  const names = useUserDisplayNames(ids, 'Unknown member');
  // Nobody changes places under the mouse while a colleague gives or takes access.
  const [firstHolders, setFirstHolders] = useState<ReadonlySet<string> | null>(null);
  // Sets state during rendering, which React allows for a component's own state and answers with
  // an immediate new render. The `!firstHolders` check stops it from repeating, and an empty set
  // counts as set. Until people are ready, the order follows the current holders; from then on it
  // is fixed for as long as the dialog stays mounted.
  if (people.areReady && !firstHolders) setFirstHolders(holdersOf(people));
  // The contact's own `includedPeople` is replaced by the list from `people`, because the dialog
  // needs the complete one.
  return (
    <ManageContactAccessDialog
      {...callbacks}
      contact={{ ...contact, includedPeople: people.included }}
      members={buildContactAccessMembers(people, names, currentUserId, firstHolders ?? holdersOf(people))}
      membersReady={people.areReady}
    />
  );
}

interface DrawerDialogsProps extends AccessDialogProps {
  dialog: DrawerDialog | null;
  operations: Operations;
  deleteNote(noteId: string, onDone: () => void): void;
  giveUp(command: (contact: ContactRecord) => Promise<unknown>): void;
}

/** The one dialog that is open over the drawer, if any. */
export function DrawerDialogs({ dialog, operations, deleteNote, giveUp, ...access }: DrawerDialogsProps) {
  const { contact, onClose, onChanged } = access;
  const question = { operations, onDismiss: onClose };
  // A null dialog gives the kind undefined, which has its own case below.
  switch (dialog?.kind) {
    case undefined:
      return null;
    case 'access':
      return <AccessDialog {...access} />;
    case 'transfer':
      return <TransferContactOwnershipDialog contact={contact} onClose={onClose} onChanged={onChanged} />;
    case 'delete_note':
      return (
        <Question
          {...question}
          title="Delete note?"
          message={
            <>
              “{dialog.note.body}”
              <br />
              This note will be removed from the contact timeline.
            </>
          }
          confirmLabel="Delete note"
          onConfirm={(close) => deleteNote(dialog.note.id, close)}
        />
      );
    // Unlike the note question, this one ignores `close` and hands over just the command, so
    // closing is left to `giveUp`. The method is passed as a bare function, without
    // `contactsClient` bound as `this`; the same goes for `removeMyAccess` below.
    case 'delete_workspace_contact':
      return (
        <Question
          {...question}
          {...deleteContactQuestion(contact)}
          onConfirm={() => giveUp(contactsClient.delete)}
        />
      );
    case 'remove_my_access':
      return (
        <Question
          {...question}
          title="Remove this contact?"
          message={
            <>
              You will no longer be included or listed under Known by. You can explicitly re-import later.{' '}
              <strong>Your Telegram chat history is untouched.</strong>
            </>
          }
          confirmLabel="Remove access"
          onConfirm={() => giveUp(contactsClient.removeMyAccess)}
        />
      );
  }
}
