/*
 * Shows a dialog in which the viewer picks a workspace member and hands the contact's ownership to
 * them. The candidate list is read under a key built from the contact's revisions, owner and
 * transfer right, and the last list read stays on screen while a new one loads. Submitting reads
 * the candidates once more and transfers only if the chosen person is still among them. On success
 * the parent gets the changed contact and the dialog closes; it also closes if a transfer reported
 * an error but the contact shows the chosen owner.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { Users } from '../../foundation/icons';
import { useAsyncAction, useFollow } from '../../foundation/kit';
import { Button, Dialog, EmptyState, MemberRow } from '../../foundation/ui';
import {
  contactsClient,
  describeContactError,
  getContactCapabilities,
  knownByUserIds,
  readDisplayNames,
  scopeOf,
  WORKSPACE_MEMBER,
} from '../model';
import styles from './dialogs.module.css';
import { PeopleList } from './PeopleList';

interface Candidate {
  telegramUserId: string;
  name: string;
  knowsContact: boolean;
}

/** The people in `first` come first. */
async function loadTransferCandidates(
  contact: ContactRecord,
  first: readonly string[],
): Promise<Candidate[]> {
  // Passing true asks for the rights as they are when online. Without the right to transfer, this
  // throws before anything is requested.
  if (!getContactCapabilities(contact, true).canTransferOwnership)
    throw new Error('contact_ownership_transfer_not_allowed');
  // A reply of null counts as no candidates, so the dialog shows its empty state instead of
  // failing.
  const ids = (await window.zulvo.contacts.transferCandidates(scopeOf(contact))) ?? [];
  const names = await readDisplayNames(ids);
  const knownBy = new Set(knownByUserIds(contact));
  // Rank 0 sorts before rank 1, and names decide within a rank: with `first` = ['7'], person 7
  // named Zoe comes before person 3 named Adam.
  const rank = ({ telegramUserId }: Candidate) => (first.includes(telegramUserId) ? 0 : 1);
  return ids
    .map((id) => ({
      telegramUserId: id,
      name: names.get(id) ?? WORKSPACE_MEMBER,
      knowsContact: knownBy.has(id),
    }))
    .sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
}

export function TransferContactOwnershipDialog({
  contact,
  onClose,
  onChanged,
}: {
  contact: ContactRecord;
  onClose(): void;
  onChanged(contact: ContactRecord | null): void;
}) {
  const [refreshes, setRefreshes] = useState(0);
  const { canTransferOwnership } = getContactCapabilities(contact, true);
  // Joins everything the list depends on into one key. `refreshes` is part of it so that the list
  // can be read again when nothing about the contact has changed.
  const listKey = [
    contact.accessRev,
    contact.policyRevision,
    contact.recordOwnerId,
    canTransferOwnership,
    refreshes,
  ].join(':');
  // Nobody changes places under the mouse while colleagues get to know the contact, or while the list is read again.
  const [firstKnownBy] = useState(() => knownByUserIds(contact));
  const list = useFollow(listKey, { read: () => loadTransferCandidates(contact, firstKnownBy) });
  const [lastRead, setLastRead] = useState<readonly Candidate[]>([]);
  // Setting state during render is fine here because the condition is false on the next pass, once
  // `lastRead` is that same list. Without the comparison React would render without end.
  if (list.value && list.value !== lastRead) setLastRead(list.value);
  // After a failed read without a value this is empty, so nobody can be picked from an outdated
  // list.
  const candidates = list.loading ? lastRead : (list.value ?? []);
  const [choice, setChoice] = useState<string>();
  // The choice counts only while the person is in the current list. If a new reading drops them,
  // this becomes undefined and Transfer is disabled, while `choice` itself is kept for `isDone`.
  const selectedId = candidates.find(({ telegramUserId }) => telegramUserId === choice)?.telegramUserId;
  const refresh = () => setRefreshes((count) => count + 1);

  const transfer = useAsyncAction(
    async (userId: string) => {
      // The list on screen may be outdated by the time the user submits, so eligibility is read
      // again right before the transfer.
      const eligible = await loadTransferCandidates(contact, firstKnownBy);
      if (eligible.some((candidate) => candidate.telegramUserId === userId))
        return contactsClient.transferOwnership(contact, userId);
      // Bumping the counter changes `listKey`, so the person who is no longer eligible also leaves
      // the visible list; the throw then takes the failure path.
      refresh();
      throw new Error('contact_transfer_target_not_found');
    },
    {
      done: 'Ownership transferred',
      failed: `${contact.name} could not be handed over`,
      describeError: describeContactError,
      onSuccess(changed) {
        onChanged(changed);
        onClose();
      },
    },
  );
  // It was done after all: the contact tells, once the connection is back.
  const isDone = transfer.error !== null && contact.recordOwnerId === choice;
  // Lets the effect call the latest `onClose` without depending on it, so a parent that passes a
  // new function on each render does not run the effect again.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (isDone) close();
  }, [isDone]);
  // A transfer removes the viewer's permission before its response arrives: not an error of the list.
  const error = transfer.error ?? (list.error && !transfer.busy ? describeContactError(list.error) : null);

  return (
    <Dialog
      isOpen
      onClose={onClose}
      title={`Transfer ownership of ${contact.name}`}
      description="The new contact owner can edit fields, change visibility settings, and delete the contact. Existing access settings do not change."
      error={error}
      busy={transfer.busy}
      holdWhileBusy
      onSubmit={() => selectedId && transfer.run(selectedId)}
      submitLabel="Transfer"
      busyLabel="Transferring…"
      submitDisabled={!selectedId || list.loading}
    >
      <div className={styles.body}>
        <div className={styles.people}>
          {list.loading && candidates.length === 0 && (
            <EmptyState compact tone="loading" title="Loading eligible workspace members…" />
          )}
          {list.value?.length === 0 && (
            <EmptyState compact icon={<Users />} title="No other active members to transfer to." />
          )}
          <PeopleList
            people={candidates}
            renderRow={({ telegramUserId: userId, name, knowsContact }) => (
              <MemberRow
                avatar={<AvatarTelegram user_id={Number(userId)} size={34} />}
                name={name}
                detail={knowsContact ? `Already knows ${contact.name.split(' ')[0]}` : WORKSPACE_MEMBER}
                selected={userId === selectedId}
                disabled={transfer.busy}
                onClick={() => setChoice(userId)}
              />
            )}
          />
        </div>
        {error && (
          <Button
            variant="secondary"
            size="sm"
            onClick={() => {
              // The transfer's error hides the list's error, so it has to be cleared here or it
              // would stay on screen after a successful refresh.
              transfer.setError(null);
              refresh();
            }}
          >
            Refresh members
          </Button>
        )}
        <p className={styles.note}>Your private notes always stay private to you.</p>
      </div>
    </Dialog>
  );
}
