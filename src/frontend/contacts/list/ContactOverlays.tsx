import { AssignContactSubgroupDialog, ContactDetailDrawer, DeleteContactDialog } from '../detail';
import type { ContactList } from './useContactList';

/** What a list opens over itself for one contact. */
export function ContactOverlays({ list }: { list: ContactList }) {
  const { moving, selection, subgroups } = list;
  if (moving)
    return (
      <AssignContactSubgroupDialog
        contact={moving}
        subgroups={subgroups}
        onClose={list.endMove}
        onAssign={(subgroupId) => list.assignSubgroup(moving, subgroupId)}
      />
    );
  if (!selection) return null;
  const { contact, intent, intentRequestId } = selection;
  if (intent === 'delete_from_workspace')
    return (
      <DeleteContactDialog
        contact={contact}
        onClose={list.closeContact}
        onDeleted={() => list.changed(contact.id, null)}
      />
    );
  return (
    <ContactDetailDrawer
      key={contact.id}
      contact={contact}
      initialIntent={intent}
      intentRequestId={intentRequestId}
      currentUserId={list.currentUserId}
      subgroups={subgroups}
      onClose={list.closeContact}
      onChanged={(record) => list.changed(contact.id, record)}
    />
  );
}
