import type { ContactNote } from '../../../shared/contact-records';

/** Why a contact is opened. */
export type ContactIntent =
  'view' | 'edit_fields' | 'manage_access' | 'transfer_ownership' | 'delete_from_workspace';

export type PlainDialogKind = 'access' | 'transfer' | 'delete_workspace_contact' | 'remove_my_access';
export type DrawerDialog = { kind: PlainDialogKind } | { kind: 'delete_note'; note: ContactNote };

/** An intent either shows the profile, in edit mode or not, or opens a dialog over whatever is shown. */
export const INTENT_EFFECTS: Record<ContactIntent, { editing?: boolean; dialog?: DrawerDialog }> = {
  view: { editing: false },
  edit_fields: { editing: true },
  manage_access: { dialog: { kind: 'access' } },
  transfer_ownership: { dialog: { kind: 'transfer' } },
  delete_from_workspace: { dialog: { kind: 'delete_workspace_contact' } },
};
