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
  /** The host owns the record, and keys the drawer by its id. */
  contact: ContactRecord;
  initialIntent?: ContactIntent;
  /** Grows with every opening, so that the same intent can be applied again. */
  intentRequestId?: number;
  currentUserId: string | null;
  subgroups: readonly NamedItem[];
  onClose(): void;
  /** The changed record; null when the contact is gone for this user. */
  onChanged(contact: ContactRecord | null): void;
}

export type ContactDetail = ReturnType<typeof useContactDetail>;

/** Everybody who is included, for a viewer who may know; otherwise those whom the record names. */
function useIncludedPeople(contact: ContactRecord, canReadAll: boolean) {
  const { accessRev, policyRevision } = contact;
  const { value } = useFollow(
    canReadAll ? `${contact.id}:${accessRev}:${policyRevision}:${contact.capabilityFreshness}` : null,
    {
      read: () => window.zulvo.contacts.includedPeople({ ...scopeOf(contact), accessRevision: accessRev }),
    },
  );
  return {
    relationships: value ?? contact.includedPeople,
    relationshipsReady: !canReadAll || value !== undefined,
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
  const watch = useContactDetailWatch(contact.organizationId, contact.id, activeTab === 'notes');
  const edits = useContactEdits(contact, capabilities.canEditFields, operations, onChanged);
  const notes = useContactNotes(contact, watch, operations, onChanged);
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

  const { relationships, relationshipsReady } = useIncludedPeople(
    contact,
    capabilities.canManageIncludedPeople,
  );
  const members = watch.snapshot?.members ?? [];
  // A workspace has thousands of members, and only the access dialog lists them.
  const memberNames = useUserDisplayNames(
    [
      ...[...relationships, ...(dialog?.kind === 'access' ? members : [])].map(
        (person) => person.telegramUserId,
      ),
      ...notes.items.map((note) => note.authorTelegramUserId),
      ...knownByUserIds(contact),
    ],
    'Unknown member',
  );
  const { displayContact, knownUserIds } = useTelegramUsernames([contact.telegramUserId]);
  const state = contactAccessState(contact, currentUserId, memberNames);

  const show = (kind: Exclude<DrawerDialog['kind'], 'delete_note'>) => () => setDialog({ kind });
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
    /** Nothing can be changed at this moment. */
    isLocked: operations.busy || capabilities.offline,
    permissionDisabledReason: disabledReason(capabilities, 'Reconnect to use this action'),
    activeTab,
    setActiveTab,
    dialog,
    setDialog,
    edits,
    notes,
    labels,
    /** Changes whenever the subgroup choice is to take the focus; null when it is not. */
    subgroupFocusRequest: initialIntent === 'assign_subgroup' ? intentRequestId : null,
    state,
    telegramUsername: displayContact(contact).username,
    members,
    membersReady: (watch.snapshot?.membersReady ?? false) && relationshipsReady,
    relationships,
    memberNames,
    canMessage:
      !isContactUnreachable(state) && capabilities.canStartChat && knownUserIds.has(contact.telegramUserId),
    openMessage: (userId = contact.telegramUserId) =>
      operations.perform(async (isOpen) => {
        if (!(await contactsClient.openPrivateChat(userId, isOpen)))
          throw new Error('Could not open the chat. Try again.');
        if (isOpen()) onClose();
      }),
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
