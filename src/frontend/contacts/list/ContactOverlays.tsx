import { Snackbar } from '../../foundation/ui';
import { AssignContactSubgroupDialog, ContactDetailDrawer, DeleteContactDialog } from '../detail';
import { contactsClient } from '../model';
import type { ContactList } from './useContactList';

/** The drawer and dialogs that a list opens for one contact, and the notice that it is gone. */
export function ContactOverlays({ list }: { list: ContactList }) {
  return (
    <>
      <OpenedContact list={list} />
      <Snackbar key={list.lostName} isOpen={list.lostName !== null} onClose={list.forgetLost}>
        {list.lostName} is no longer among your contacts.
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
