import type { ContactRecord } from '../../../shared/contact-records';
import { ConfirmDialog } from '../../foundation/ui';
import { buildContactAccessMembers } from './accessMembers';
import { deleteContactQuestion } from './DeleteContactDialog';
import { ManageContactAccessDialog } from './ManageContactAccessDialog';
import { TransferContactOwnershipDialog } from './TransferContactOwnershipDialog';
import type { ContactDetail } from './useContactDetail';

/** The one dialog that is open over the drawer, if any. */
export function DrawerDialogs({
  controller,
  onChanged,
}: {
  controller: ContactDetail;
  onChanged(contact: ContactRecord | null): void;
}) {
  const { contact, dialog, labels, busy, people } = controller;
  const close = () => controller.setDialog(null);
  const question = (dismiss: () => void) =>
    ({
      isOpen: true,
      heading: 'Are you sure?',
      confirmVariant: 'danger',
      isConfirming: busy,
      error: controller.message,
      onClose: () => busy || dismiss(),
    }) as const;

  if (labels.optionAction) {
    const { option, name } = labels.optionAction;
    const isRename = name !== undefined;
    return (
      <ConfirmDialog
        {...question(labels.dismissOptionAction)}
        title={isRename ? `Rename ‘${option.name}’ to ‘${name}’?` : `Delete ‘${option.name}’?`}
        message="This tag is being used on other contacts."
        confirmLabel={isRename ? 'Rename option' : 'Delete option'}
        confirmVariant={isRename ? 'primary' : 'danger'}
        onConfirm={labels.confirmOptionAction}
      />
    );
  }

  switch (dialog?.kind) {
    case undefined:
      return null;
    case 'access':
      return (
        <ManageContactAccessDialog
          contact={{ ...contact, includedPeople: people.included }}
          members={buildContactAccessMembers(people, controller.currentUserId)}
          membersReady={people.areReady}
          onClose={close}
          onChanged={onChanged}
        />
      );
    case 'transfer':
      return <TransferContactOwnershipDialog contact={contact} onClose={close} onChanged={onChanged} />;
    case 'delete_note':
      return (
        <ConfirmDialog
          {...question(close)}
          title="Delete note?"
          message="This note will be removed from the contact timeline."
          confirmLabel="Delete note"
          onConfirm={() => void controller.notes.deleteNote(dialog.noteId, close)}
        />
      );
    case 'delete_workspace_contact':
      return (
        <ConfirmDialog
          {...question(close)}
          {...deleteContactQuestion(contact)}
          onConfirm={() => void controller.remove()}
        />
      );
    case 'remove_my_access':
      return (
        <ConfirmDialog
          {...question(close)}
          title="Remove this contact?"
          message={
            <>
              You will no longer be included or listed under Known by. You can explicitly re-import later.{' '}
              <strong>Your Telegram chat history is untouched.</strong>
            </>
          }
          confirmLabel="Remove access"
          onConfirm={() => void controller.removeMyAccess()}
        />
      );
  }
}
