/*
 * Lets the user pick contacts for a subgroup in two columns and hands the picked records to the
 * caller's adding action. Of the picks only the checked ids are state; both columns, the submit
 * label and the names to move are derived from candidates on every render, so a refreshed
 * candidate list shows at once. Submitting runs the action directly unless a picked contact
 * already has a subgroup, in which case a confirmation comes first.
 */
import { useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { nameMatcher } from '../../../shared/fold';
import { AvatarTelegram } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { type AsyncAction, usePageOnline } from '../../foundation/kit';
import { Badge, ConfirmDialog, MemberRow, PickerDialog, TwoColumnPicker } from '../../foundation/ui';
import { formatLabelSummary, formatUsername, type NameMap } from '../model';
import styles from './lists.module.css';

const TITLE = 'Add Contacts to Subgroup';

interface AddSubgroupContactsDialogProps {
  subgroupName: string;
  candidates: readonly ContactRecord[];
  subgroupNames: NameMap;
  /**
   * Owned by the caller: its busy and error fields drive the progress and the error shown here.
   */
  adding: AsyncAction<[contacts: readonly ContactRecord[]]>;
  onClose(): void;
}

/**
 * Joins the company and position summaries with a dot. An empty one is filtered out, so a company
 * without a position stands alone with no separator, and the username is used only when both are
 * empty.
 */
function describePerson({ companies, positions, username }: ContactRecord): string {
  return (
    [formatLabelSummary(companies, ''), formatLabelSummary(positions, '')].filter(Boolean).join(' · ') ||
    formatUsername(username)
  );
}

export function AddSubgroupContactsDialog({
  subgroupName,
  candidates,
  subgroupNames,
  adding,
  onClose,
}: AddSubgroupContactsDialogProps) {
  const online = usePageOnline();
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  const [search, setSearch] = useState('');
  const [isAsking, setAsking] = useState(false);

  const matches = nameMatcher(search);
  const found = candidates.filter(({ name, username }) => matches(`${name} @${username ?? ''}`));
  const available = found.filter(({ id }) => !checked.has(id));
  // Taken from all candidates and not from found, so that picks stay selected while a search hides
  // them. A checked id whose candidate has gone drops out here, and so is not submitted.
  const selected = candidates.filter(({ id }) => checked.has(id));
  // Contacts that would leave another subgroup. If there are none, the confirmation is skipped.
  const movedNames = selected.filter(({ subgroupId }) => subgroupId).map(({ name }) => name);
  // Builds a new set, since React would not rerender for a set changed in place. Checking an id
  // twice has no effect.
  const check = (contacts: readonly ContactRecord[]) =>
    setChecked(new Set([...checked, ...contacts.map(({ id }) => id)]));
  const submitLabel = selected.length > 0 ? `Add ${formatCount(selected.length, 'Contact')}` : 'Add Contacts';

  const busyLabel = online ? 'Adding…' : 'Waiting for the connection…';

  // Serves both the direct submit and the confirmation, which it closes first so that the picker
  // is in view during the run.
  function add(): void {
    setAsking(false);
    adding.run(selected);
  }

  // The candidates are checked first, because without them found is empty too and the search would
  // be blamed. If something was found but nothing is available, every match has been picked.
  function emptyMessage(): string {
    if (candidates.length === 0) return `Every workspace contact is already in ${subgroupName}.`;
    return found.length === 0 ? `No contacts match “${search.trim()}”.` : 'No more contacts to add.';
  }

  function renderPerson(contact: ContactRecord) {
    // An id that the map lacks gives undefined, so the badge then reads Uncategorized.
    const from = subgroupNames.get(contact.subgroupId ?? '');
    return (
      <MemberRow
        className={styles.texts}
        avatar={<AvatarTelegram user_id={Number(contact.telegramUserId)} name={contact.name} size={34} />}
        name={contact.name}
        detail={from && checked.has(contact.id) ? `Move from ${from}` : describePerson(contact)}
      >
        <Badge size="sm" variant="neutral">
          {from ?? 'Uncategorized'}
        </Badge>
      </MemberRow>
    );
  }

  return (
    <PickerDialog
      onClose={onClose}
      title={TITLE}
      description="Select workspace contacts to add to this subgroup"
    >
      <TwoColumnPicker
        title={TITLE}
        description="Select workspace contacts to add to this subgroup. This does not change their sharing settings."
        availableLabel="Available Contacts"
        selectedLabel="Selected Contacts"
        availableItems={available}
        selectedItems={selected}
        virtualizeAvailableItems
        getItemKey={({ id }) => id}
        getItemName={({ name }) => name}
        renderItem={renderPerson}
        searchQuery={search}
        onSearchChange={setSearch}
        searchPlaceholder="Search contacts"
        onAddItem={(contact) => check([contact])}
        onAddAll={() => check(available)}
        onRemoveItem={(contact) => setChecked(new Set([...checked].filter((id) => id !== contact.id)))}
        onRemoveAll={() => setChecked(new Set())}
        selectionError={adding.error}
        onSubmit={movedNames.length > 0 ? () => setAsking(true) : add}
        submitButtonLabel={adding.busy ? busyLabel : submitLabel}
        isSubmitDisabled={!online || selected.length === 0}
        isSubmitting={adding.busy}
        availableEmptyMessage={emptyMessage()}
        selectedEmptyMessage="Click people on the left to add them"
      />

      <ConfirmDialog
        isOpen={isAsking}
        title="Move selected contacts?"
        message={
          <>
            Move {movedNames.join(', ')} from their current subgroups to <strong>{subgroupName}</strong>?
            Sharing settings stay the same.
          </>
        }
        confirmLabel="Move contacts"
        isConfirming={adding.busy}
        onClose={() => setAsking(false)}
        onConfirm={add}
      />
    </PickerDialog>
  );
}
