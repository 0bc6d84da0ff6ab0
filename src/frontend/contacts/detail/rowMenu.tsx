/*
 * Builds two menus for a contact, one for its row in a list and one for its drawer, from the same
 * icons and the same filter. Capabilities decide which entries are offered, and being offline
 * greys them out instead of hiding them. The row menu reports an intent, since the contact still
 * has to be opened, whereas the drawer menu names the dialog to open directly.
 */
import type { ContactRecord } from '../../../shared/contact-records';
import { Delete, Edit, Lock, LogOut, MinusCircleIcon, Owner, User, Users } from '../../foundation/icons';
import type { BasicMenuItem } from '../../foundation/ui';
import { type ContactCapabilityState, getContactCapabilities } from '../model';
import type { ContactIntent, PlainDialogKind } from './intents';

/** A menu entry, and whether it is offered. */
type MenuEntry = BasicMenuItem & { when: boolean };

/** Shared by the row menu and the drawer menu, so that an action has the same icon in both. */
const menuIcons = {
  edit: <Edit />,
  open: <User />,
  subgroup: <Users />,
  access: <Lock />,
  transfer: <Owner />,
  leaveSubgroup: <MinusCircleIcon />,
  giveUpAccess: <LogOut />,
  delete: <Delete />,
};

function offeredItems(entries: readonly MenuEntry[], disabled: boolean): BasicMenuItem[] {
  // The menu-wide `disabled` is only a default, since the entry is spread after it. "Open full
  // contact" sets false and so still works offline, while entries without a value of their own
  // follow the argument.
  return entries.filter(({ when }) => when).map(({ when: _, ...item }) => ({ disabled, ...item }));
}

/**
 * `subgroup` does double duty: its presence selects the entries for a subgroup's list, and its
 * `onRemove` is the action of one of them.
 */
interface RowMenuOptions {
  contact: ContactRecord;
  online: boolean;
  onOpen(intent: ContactIntent): void;
  /** Set only in a subgroup's list. */
  subgroup?: { onRemove(): void };
  onAssignSubgroup(): void;
}

export function contactRowMenuItems({
  contact,
  online,
  onOpen,
  subgroup,
  onAssignSubgroup,
}: RowMenuOptions): BasicMenuItem[] {
  const can = getContactCapabilities(contact, online);
  const open = (intent: ContactIntent) => () => onOpen(intent);
  // One assignable subgroup is enough to offer the move. The entry exists twice below, under
  // opposite `subgroup` conditions, so at most one of the two is shown.
  const canAssign = can.assignableSubgroupIds.length > 0;
  // Being in a subgroup is not enough: the viewer must also be allowed to remove contacts from
  // that particular one.
  const canRemove = contact.subgroupId !== null && can.removableSubgroupIds.includes(contact.subgroupId);
  const move = 'Move to another subgroup';
  const access = contact.visibilityMode === 'workspace' ? 'Manage workspace access' : 'Manage access';
  return offeredItems(
    [
      { when: can.canEditFields, label: 'Edit fields', icon: menuIcons.edit, onClick: open('edit_fields') },
      {
        when: !!subgroup,
        label: 'Open full contact',
        icon: menuIcons.open,
        onClick: open('view'),
        disabled: false,
      },
      {
        when: !subgroup && canAssign,
        label: contact.subgroupId ? move : 'Add to subgroup',
        icon: menuIcons.subgroup,
        onClick: onAssignSubgroup,
      },
      {
        when: can.canManageVisibility,
        label: access,
        icon: menuIcons.access,
        onClick: open('manage_access'),
        separatorBefore: true,
      },
      {
        when: can.canTransferOwnership,
        label: 'Transfer ownership',
        icon: menuIcons.transfer,
        onClick: open('transfer_ownership'),
      },
      {
        when: !!subgroup && canAssign,
        label: move,
        icon: menuIcons.subgroup,
        onClick: onAssignSubgroup,
        separatorBefore: true,
      },
      {
        when: !!subgroup && canRemove,
        label: 'Remove from subgroup',
        icon: menuIcons.leaveSubgroup,
        onClick: subgroup?.onRemove,
      },
      {
        when: can.canDeleteFromWorkspace,
        label: 'Delete from workspace',
        icon: menuIcons.delete,
        onClick: open('delete_from_workspace'),
        destructive: true,
        separatorBefore: true,
      },
    ],
    can.offline,
  );
}

/**
 * Takes capabilities that are already computed, not the contact. No entry here sets its own
 * `disabled`, so `can.offline` applies to the whole menu.
 */
export function drawerMenuItems(
  can: ContactCapabilityState,
  open: (dialog: PlainDialogKind) => void,
): BasicMenuItem[] {
  // Spread into both entries that take something away, so each is marked destructive and starts a
  // group of its own, even if the other is not offered.
  const final = { destructive: true, separatorBefore: true };
  return offeredItems(
    [
      {
        when: can.canManageVisibility,
        label: 'Manage access…',
        icon: menuIcons.access,
        // The same dialog kind that the row menu's 'manage_access' intent leads to through
        // `INTENT_EFFECTS`.
        onClick: () => open('access'),
      },
      {
        when: can.canTransferOwnership,
        label: 'Transfer ownership',
        icon: menuIcons.transfer,
        onClick: () => open('transfer'),
      },
      {
        when: can.canRemoveSelf,
        label: 'Remove my access',
        icon: menuIcons.giveUpAccess,
        // Offered only in the drawer; there is no intent for it, so a row cannot open this dialog.
        onClick: () => open('remove_my_access'),
        ...final,
      },
      {
        when: can.canDeleteFromWorkspace,
        label: 'Delete from workspace',
        icon: menuIcons.delete,
        onClick: () => open('delete_workspace_contact'),
        ...final,
      },
    ],
    can.offline,
  );
}
