/*
 * Shows what a list has open for one contact, and a notice once that contact is lost. Both follow
 * the list's opened and lost fields, and closing goes back through the list, so nothing is kept
 * here. The purpose of the opening chooses between the move dialog, the deletion dialog and the
 * drawer.
 */
import { Snackbar } from '../../foundation/ui';
import { AssignContactSubgroupDialog, ContactDetailDrawer, DeleteContactDialog } from '../detail';
import { contactsClient } from '../model';
import type { ContactList } from './useContactList';

/** The drawer and dialogs that a list opens for one contact, and the notice that it is gone. */
export function ContactOverlays({ list }: { list: ContactList }) {
  const { lost, forgetLost } = list;
  // The text of an unposted note, if any. It adds a Copy action, so that the user can save the
  // words before the notice is dismissed.
  const words = lost?.words;
  return (
    <>
      <OpenedContact list={list} />
      <Snackbar
        key={lost?.contactId}
        isOpen={lost !== null}
        duration={words ? 0 : undefined}
        action={
          words ? { label: 'Copy', onClick: () => void navigator.clipboard.writeText(words) } : undefined
        }
        onClose={forgetLost}
      >
        {lost?.name} is no longer among your contacts.
        {words && ` Your note was not posted: “${words}”`}
      </Snackbar>
    </>
  );
}

function OpenedContact({ list }: { list: ContactList }) {
  const { opened, subgroups, close, changed } = list;
  if (!opened) return null;
  const { contact, purpose, requestId } = opened;
  if (purpose === 'move')
    return (
      <AssignContactSubgroupDialog
        contact={contact}
        subgroups={subgroups}
        onClose={close}
        onAssign={(subgroupId) => contactsClient.setSubgroup(contact, subgroupId)}
      />
    );
  if (purpose === 'delete_from_workspace')
    return <DeleteContactDialog contact={contact} onClose={close} onDeleted={() => changed(null)} />;
  // Any other purpose becomes the drawer's intent. The key gives another contact a fresh drawer.
  return (
    <ContactDetailDrawer
      key={contact.id}
      contact={contact}
      initialIntent={purpose}
      intentRequestId={requestId}
      currentUserId={list.currentUserId}
      subgroups={subgroups}
      onClose={close}
      onChanged={changed}
    />
  );
}
