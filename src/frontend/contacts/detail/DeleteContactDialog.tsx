/*
 * Asks for confirmation and then deletes a contact from the workspace. The wording comes from
 * `deleteContactQuestion`, which other dialogs can reuse without this component. On confirmation
 * the contact is read again, and the delete command is sent only if that fresh copy still permits
 * it.
 */
import type { ContactRecord } from '../../../shared/contact-records';
import { useAsyncAction } from '../../foundation/kit';
import { ConfirmDialog } from '../../foundation/ui';
import { contactsClient, describeContactError, scopeOf } from '../model';

const DELETE_CONTACT_WARNING =
  'Removes this contact, data, and notes for everyone. Your Telegram messages are untouched.';

/**
 * `as const` keeps the variants as literal types instead of widening them to `string`.
 */
export function deleteContactQuestion(contact: ContactRecord) {
  return {
    title: `Delete ${contact.name} from the workspace?`,
    heading: 'Are you sure?',
    message: DELETE_CONTACT_WARNING,
    cancelVariant: 'hover',
    confirmVariant: 'danger',
    confirmLabel: 'Delete contact',
  } as const;
}

/** The list may be outdated, so the permission is checked again before deleting. */
async function deleteIfStillAllowed(contact: ContactRecord): Promise<void> {
  const current = await contactsClient.read(scopeOf(contact));
  // A contact that can no longer be read gives undefined here, which differs from 'fresh' and so
  // is refused like stale capabilities. The thrown error ends up in the dialog through the
  // action's failure handling.
  if (current?.capabilityFreshness !== 'fresh' || !current.viewerCapabilities.canDeleteFromWorkspace)
    throw new Error('Contact deletion permissions changed. Refresh and try again.');
  await contactsClient.delete(contact);
}

export function DeleteContactDialog({
  contact,
  onClose,
  onDeleted,
}: {
  contact: ContactRecord;
  onClose(): void;
  onDeleted(): void;
}) {
  const { run, busy, error } = useAsyncAction(deleteIfStillAllowed, {
    done: 'Contact deleted',
    failed: `${contact.name} could not be deleted`,
    describeError: describeContactError,
    // Runs after a successful deletion; a refusal leaves the dialog open with its error.
    onSuccess() {
      onDeleted();
      onClose();
    },
  });
  const question = deleteContactQuestion(contact);
  return (
    <ConfirmDialog
      {...question}
      isOpen
      confirmLabel={busy ? 'Deleting…' : question.confirmLabel}
      isConfirming={busy}
      error={error}
      holdWhileBusy
      onClose={onClose}
      onConfirm={() => run(contact)}
    />
  );
}
