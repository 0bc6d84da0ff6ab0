import { useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { workspaceRoleCapabilities } from '../../../shared/roles';
import { useFollow } from '../../foundation/kit';
import { useSelectedWorkspaceStore } from '../../foundation/stores';
import {
  contactAccessState,
  contactsClient,
  disabledReason,
  isContactUnreachable,
  knownByUserIds,
  type NamedItem,
  scopeOf,
  useContactCapabilities,
  useTelegramUsernames,
  useUserDisplayNames,
} from '../model';
import { type ContactIntent, type DrawerDialog, INTENT_EFFECTS } from './intents';
import { menuIcons, offeredItems } from './rowMenu';
import { useContactDetailWatch } from './useContactDetailWatch';
import { useContactEdits } from './useContactEdits';
import { useContactNotes } from './useContactNotes';
import { useLabelOptions } from './useLabelOptions';
import { useOperations } from './useOperations';

export interface ContactDetailProps {
  /** The parent owns the record, and must key the drawer by its id. */
  contact: ContactRecord;
  initialIntent?: ContactIntent;
  /** Increases with every opening, so that the same intent can be applied again. */
  intentRequestId?: number;
  currentUserId: string | null;
  subgroups: readonly NamedItem[];
  onClose(): void;
  /** Receives the changed record, or null when the user can no longer see the contact. */
  onChanged(contact: ContactRecord | null): void;
}

export type ContactDetail = ReturnType<typeof useContactDetail>;

/** Everyone with access if the viewer may read the full list; otherwise the people named in the record. */
function useIncludedPeople(contact: ContactRecord, canReadAll: boolean) {
  const { accessRev, policyRevision } = contact;
  const { value } = useFollow(
    canReadAll ? `${contact.id}:${accessRev}:${policyRevision}:${contact.capabilityFreshness}` : null,
    {
      read: () => window.zulvo.contacts.includedPeople({ ...scopeOf(contact), accessRevision: accessRev }),
    },
  );
  return { included: value ?? contact.includedPeople, isComplete: !canReadAll || value !== undefined };
}

/** Asks for confirmation before unsaved or unsent text is discarded. */
function useLeaving(hasUnsaved: boolean) {
  const [held, setHeld] = useState<(() => void) | null>(null);
  const ask = (action: () => void) => setHeld(() => action);
  return {
    isAsking: held !== null,
    ask,
    leave: (action: () => void) => (hasUnsaved ? ask(action) : action()),
    stay: () => setHeld(null),
    confirm() {
      setHeld(null);
      held?.();
    },
  };
}

/** The whole state of the contact drawer and everything that it can do. */
export function useContactDetail({
  contact,
  initialIntent = 'view',
  intentRequestId = 0,
  currentUserId,
  subgroups,
  onClose,
  onChanged,
}: ContactDetailProps) {
  const capabilities = useContactCapabilities(contact);
  const role = useSelectedWorkspaceStore((state) => state.myRole);
  const [activeTab, setActiveTab] = useState<'profile' | 'notes'>('profile');
  const [dialog, setDialog] = useState<DrawerDialog | null>(null);
  const operations = useOperations();
  // Each dialog shows only its own error, so the message is cleared when a dialog opens or closes.
  const showDialog = (next: DrawerDialog | null) => {
    operations.setMessage(null);
    setDialog(next);
  };
  const watch = useContactDetailWatch(contact.organizationId, contact.id, activeTab === 'notes');
  const edits = useContactEdits(contact, capabilities, operations, onChanged);
  const notes = useContactNotes(contact, watch, operations, onChanged);
  const leaving = useLeaving(edits.editsDirty || notes.hasUnsent);
  const labels = useLabelOptions(
    contact,
    workspaceRoleCapabilities(role).canManageContactVocabulary,
    edits,
    operations,
    onChanged,
  );

  const [appliedRequestId, setAppliedRequestId] = useState<number | null>(null);
  if (appliedRequestId !== intentRequestId) {
    const effect = INTENT_EFFECTS[initialIntent];
    setAppliedRequestId(intentRequestId);
    setDialog(effect.dialog ?? null);
    if (effect.editing !== undefined) {
      setActiveTab('profile');
      edits.setEditing(effect.editing && capabilities.canEditFields);
    }
  }

  const { included, isComplete } = useIncludedPeople(contact, capabilities.canManageIncludedPeople);
  const members = watch.snapshot?.members ?? [];
  // A workspace has thousands of members, and only the access dialog lists them all.
  const names = useUserDisplayNames(
    [
      ...[...included, ...(dialog?.kind === 'access' ? members : [])].map((person) => person.telegramUserId),
      ...notes.items.map((note) => note.authorTelegramUserId),
      ...knownByUserIds(contact),
    ],
    'Unknown member',
  );
  const { displayContact, knownUserIds } = useTelegramUsernames([contact.telegramUserId]);
  const state = contactAccessState(contact, currentUserId, names);

  const show = (kind: Exclude<DrawerDialog['kind'], 'delete_note'>) => () => showDialog({ kind });
  const final = { destructive: true, separatorBefore: true };
  const leaveThrough = (command: (contact: ContactRecord) => Promise<unknown>) => () =>
    operations.perform(async (isOpen) => {
      await command(contact);
      onChanged(null);
      if (isOpen()) onClose();
    });

  return {
    contact,
    currentUserId,
    subgroups,
    capabilities,
    busy: operations.busy,
    message: operations.message,
    isLocked: operations.busy || capabilities.offline,
    permissionDisabledReason: disabledReason(capabilities, 'Reconnect to use this action'),
    activeTab,
    setActiveTab,
    dialog,
    setDialog: showDialog,
    edits,
    notes,
    labels,
    leaving,
    state,
    telegramUsername: displayContact(contact).username,
    people: {
      members,
      included,
      areReady: (watch.snapshot?.membersReady ?? false) && isComplete,
      names,
    },
    canMessage:
      !isContactUnreachable(state) && capabilities.canStartChat && knownUserIds.has(contact.telegramUserId),
    openMessage: (userId = contact.telegramUserId) =>
      leaving.leave(
        () =>
          void operations.perform(async (isOpen) => {
            await contactsClient.openPrivateChat(userId, isOpen);
            if (isOpen()) onClose();
          }),
      ),
    headerMenu: offeredItems(
      [
        {
          when: capabilities.canManageVisibility,
          label: 'Manage access…',
          icon: menuIcons.access,
          onClick: show('access'),
        },
        {
          when: capabilities.canTransferOwnership,
          label: 'Transfer ownership',
          icon: menuIcons.transfer,
          onClick: show('transfer'),
        },
        {
          when: capabilities.canRemoveSelf,
          label: 'Remove my access',
          icon: menuIcons.giveUpAccess,
          onClick: show('remove_my_access'),
          ...final,
        },
        {
          when: capabilities.canDeleteFromWorkspace,
          label: 'Delete from workspace',
          icon: menuIcons.delete,
          onClick: show('delete_workspace_contact'),
          ...final,
        },
      ],
      capabilities.offline,
    ),
    removeMyAccess: leaveThrough(contactsClient.removeMyAccess),
    remove: leaveThrough(contactsClient.delete),
  };
}
