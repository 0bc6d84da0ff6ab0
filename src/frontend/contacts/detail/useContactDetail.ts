import { useEffect, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { workspaceRoleCapabilities } from '../../../shared/roles';
import { useFollow, useLatest } from '../../foundation/kit';
import { type UserStays, whileUserStays } from '../../foundation/routes';
import { useSelectedWorkspaceStore } from '../../foundation/stores';
import { useHold, usePersistentViewActive } from '../../foundation/ui';
import { contactsClient, type NamedItem, scopeOf, useContactCapabilities } from '../model';
import { type ContactIntent, type DrawerDialog, INTENT_EFFECTS } from './intents';
import { useContactDetailWatch } from './useContactDetailWatch';
import { type ContactEdits, useContactEdits } from './useContactEdits';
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

/** Asks for confirmation before unsaved edits are discarded. While they are being saved, the answer is awaited first. */
function useLeaving({ editsDirty, saving }: ContactEdits, hasFailed: boolean) {
  const [held, setHeld] = useState<{ action(): void; userStays: UserStays } | null>(null);
  const isAwaiting = useHold(saving);
  const ask = (action: () => void) => setHeld({ action, userStays: whileUserStays() });
  useEffect(() => {
    if (!held || editsDirty) return;
    setHeld(null);
    if (!hasFailed && held.userStays()) held.action();
  }, [held, editsDirty, hasFailed]);
  return {
    isAsking: held !== null && !isAwaiting,
    ask,
    leave: (action: () => void) => (editsDirty ? ask(action) : action()),
    stay: () => setHeld(null),
    confirm() {
      setHeld(null);
      held?.action();
    },
  };
}

/** The state that the drawer's views share, and the commands that end with the drawer closed. */
export function useContactDetail({
  contact,
  initialIntent = 'view',
  intentRequestId = 0,
  onClose,
  onChanged,
}: ContactDetailProps) {
  const capabilities = useContactCapabilities(contact);
  const role = useSelectedWorkspaceStore((state) => state.myRole);
  const [activeTab, setActiveTab] = useState<'profile' | 'notes'>('profile');
  const [dialog, setDialog] = useState<DrawerDialog | null>(null);
  const operations = useOperations(contact.name);
  const watch = useContactDetailWatch(contact.organizationId, contact.id, activeTab === 'notes');
  const edits = useContactEdits(contact, capabilities, operations, onChanged);
  const notes = useContactNotes(contact, watch, operations, onChanged);
  const leaving = useLeaving(edits, operations.message !== null);
  // A notification leads to a chat from anywhere, and must not open it behind the drawer.
  const isOnScreen = usePersistentViewActive();
  const latestLeave = useLatest(() => leaving.leave(onClose));
  useEffect(() => {
    if (!isOnScreen) latestLeave.current();
  }, [isOnScreen, latestLeave]);
  const labels = useLabelOptions(
    contact,
    workspaceRoleCapabilities(role).canManageContactVocabulary,
    edits,
    operations,
    onChanged,
  );
  const { included, isComplete } = useIncludedPeople(contact, capabilities.canManageIncludedPeople);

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

  return {
    capabilities,
    operations,
    activeTab,
    setActiveTab,
    dialog,
    /** Each dialog shows only its own error, so the message is cleared when a dialog opens or closes. */
    setDialog(next: DrawerDialog | null) {
      operations.setMessage(null);
      setDialog(next);
    },
    edits,
    notes,
    labels,
    leaving,
    people: {
      members: watch.snapshot?.members ?? [],
      included,
      areReady: (watch.snapshot?.membersReady ?? false) && isComplete,
    },
    openMessage: (userId: string) =>
      leaving.leave(
        () =>
          void operations.perform(async (isOpen) => {
            const isThere = await contactsClient.message(userId);
            if (isThere && isOpen()) onClose();
          }, 'The chat could not be opened'),
      ),
    /** Carries out a command that takes the contact from the viewer. */
    giveUp: (command: (contact: ContactRecord) => Promise<unknown>) =>
      operations.perform(async (isOpen) => {
        await command(contact);
        onChanged(null);
        if (isOpen()) onClose();
      }),
  };
}
