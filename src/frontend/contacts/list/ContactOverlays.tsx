import { AssignContactSubgroupDialog, ContactDetailDrawer, DeleteContactDialog } from '../detail';
import { contactsClient } from '../model';
import type { ContactList } from './useContactList';

/** The drawer and dialogs that a list opens for one contact. */
export function ContactOverlays({ list }: { list: ContactList }) {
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
    return <DeleteContactDialog contact={contact} onClose={close} onDeleted={close} />;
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
