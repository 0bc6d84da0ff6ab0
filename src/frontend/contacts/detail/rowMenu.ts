/*
 * Builds the menu of a contact's row in a list. The contact's capabilities decide which entries
 * are offered, and the presence of `subgroup` switches between the wording and order for a
 * subgroup's list and for other lists. Entries are written down in full with a `when` flag, and
 * `offeredItems` reduces them to plain menu items.
 */
import type { ContactRecord } from '../../../shared/contact-records';
import type { BasicMenuItem } from '../../foundation/ui';
import { getContactCapabilities } from '../model';
import type { ContactIntent } from './intents';

/** A menu entry, and whether it is offered. */
export type MenuEntry = BasicMenuItem & { when: boolean };

export function offeredItems(entries: readonly MenuEntry[], disabled: boolean): BasicMenuItem[] {
  // `when` is taken out so that it does not reach the menu. `disabled` comes before the spread, so
  // an entry's own value wins: with `disabled` true, an entry that says false stays usable.
  return entries.filter(({ when }) => when).map(({ when: _, ...item }) => ({ disabled, ...item }));
}

interface RowMenuOptions {
  contact: ContactRecord;
  online: boolean;
  onOpen(intent: ContactIntent): void;
  /** Given in a subgroup's list. */
  subgroup?: { onRemove(): void };
  onAssignSubgroup?(): void;
}

export function contactRowMenuItems({
  contact,
  online,
  onOpen,
  subgroup,
  onAssignSubgroup,
}: RowMenuOptions): BasicMenuItem[] {
  const can = getContactCapabilities(contact, online);
  // Returns a handler instead of calling `onOpen`, so the intent is fixed while the menu is built
  // and reported only on a click.
  const open = (intent: ContactIntent) => () => onOpen(intent);
  const assign = onAssignSubgroup ?? open('assign_subgroup');
  const canAssign = can.assignableSubgroupIds.length > 0;
  // A contact without a subgroup has nothing to leave; the null check also keeps null out of
  // `includes`.
  const canRemove = contact.subgroupId !== null && can.removableSubgroupIds.includes(contact.subgroupId);
  const move = 'Move to another subgroup';
  const access = contact.visibilityMode === 'workspace' ? 'Manage workspace access' : 'Manage access';
  // Entries keep the order written here, and a separator disappears along with the entry that
  // carries it.
  return offeredItems(
    [
      { when: can.canEditFields, label: 'Edit fields', onClick: open('edit_fields') },
      { when: !!subgroup, label: 'Open full contact', onClick: open('view'), disabled: false },
      { when: !subgroup && canAssign, label: contact.subgroupId ? move : 'Add to subgroup', onClick: assign },
      { when: can.canManageVisibility, label: access, onClick: open('manage_access'), separatorBefore: true },
      { when: can.canTransferOwnership, label: 'Transfer ownership', onClick: open('transfer_ownership') },
      { when: !!subgroup && canAssign, label: move, onClick: assign, separatorBefore: true },
      { when: !!subgroup && canRemove, label: 'Remove from subgroup', onClick: subgroup?.onRemove },
      {
        when: can.canDeleteFromWorkspace,
        label: 'Delete from workspace',
        onClick: open('delete_from_workspace'),
        destructive: true,
        separatorBefore: true,
      },
    ],
    can.offline,
  );
}
