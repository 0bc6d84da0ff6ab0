/*
 * Lets the user put a contact into a subgroup, move it to another one or take it out. The
 * contact's current subgroup and the viewer's capabilities decide which entries are listed and
 * whether the one for no subgroup can be chosen. Submitting turns the selected entry into an id or
 * null for the caller's onAssign; success closes the dialog, and a failure is shown in it.
 */
import { useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { nameMatcher } from '../../../shared/fold';
import { useAsyncAction } from '../../foundation/kit';
import { Dialog, RadioGroup, SearchBar } from '../../foundation/ui';
import { describeContactError, type NamedItem } from '../model';
import styles from './dialogs.module.css';

/** The list entry for "in no subgroup". */
export const NO_SUBGROUP: NamedItem = { id: 'none', name: 'No subgroup' };

/**
 * Radio values are strings, so null travels through the group as 'none' and is turned back here.
 * No real subgroup may have that id.
 */
export function subgroupIdOf(choice: string): string | null {
  return choice === NO_SUBGROUP.id ? null : choice;
}

const WORDING = {
  add: {
    verb: 'Add',
    submit: 'Add to subgroup',
    busy: 'Adding…',
    none: 'No subgroups you can add this contact to.',
  },
  move: {
    verb: 'Move',
    submit: 'Move to subgroup',
    busy: 'Moving…',
    none: 'No other subgroups you can move this contact to.',
  },
};

interface AssignContactSubgroupDialogProps {
  contact: ContactRecord;
  /** All subgroups of the workspace; the contact's capabilities decide which are offered. */
  subgroups: readonly NamedItem[];
  onClose(): void;
  /** Null removes the contact from its subgroup. A failure is shown in the dialog. */
  onAssign(subgroupId: string | null): Promise<unknown>;
}

export function AssignContactSubgroupDialog({
  contact,
  subgroups,
  onClose,
  onAssign,
}: AssignContactSubgroupDialogProps) {
  const currentId = contact.subgroupId;
  const currentChoice = currentId ?? NO_SUBGROUP.id;
  // Until the user chooses, the selection follows the contact's subgroup, which a colleague may change.
  const [chosen, setChosen] = useState<string | null>(null);
  // If a colleague moves the contact from a to b before the user chooses, the selection moves to b
  // and there is still nothing to submit. Once the user has chosen c, it stays c.
  const choice = chosen ?? currentChoice;
  const [search, setSearch] = useState('');
  const assign = useAsyncAction(() => onAssign(subgroupIdOf(choice)), {
    done: `${contact.name} moved`,
    failed: `${contact.name} could not be moved`,
    describeError: describeContactError,
    onSuccess: onClose,
  });

  const { assignableSubgroupIds, removableSubgroupIds } = contact.viewerCapabilities;
  // The current subgroup is kept even if it is not assignable, so that the selected radio has an
  // entry. With subgroups a, b and c, current a and assignable b, the list offers a and b.
  const offered = subgroups.filter(({ id }) => id === currentId || assignableSubgroupIds.includes(id));
  const query = search.trim();
  const matches = nameMatcher(query);
  // The search also filters the entry for no subgroup. It does not touch the choice: an entry that
  // was chosen and then filtered out is still the one submitted.
  const shown = [NO_SUBGROUP, ...offered].filter(({ name }) => matches(name));
  const wording = currentId ? WORDING.move : WORDING.add;
  // A contact without a subgroup passes, as there is nothing to remove.
  const mayRemove = !currentId || removableSubgroupIds.includes(currentId);
  // The entry for no subgroup is also the choice of a contact that has none, so the first test is
  // needed to tell a removal from an unchanged selection.
  const isRemoval = currentId !== null && choice === NO_SUBGROUP.id;
  // The fallback covers a current subgroup that is not among those passed in.
  const currentName = offered.find(({ id }) => id === currentId)?.name ?? 'the current subgroup';

  // The current entry is tested first, so a contact without a subgroup reads "Current" at that
  // entry and not the hint about removal.
  function describe(id: string): string | undefined {
    if (id === currentChoice) return currentId ? 'Current subgroup' : 'Current';
    if (id !== NO_SUBGROUP.id) return undefined;
    return mayRemove
      ? 'Select to remove from the current subgroup'
      : "You can't remove this contact from its subgroup";
  }

  // The note about nothing to offer depends on the unfiltered list and appears only without a
  // query. It also shows for an empty list, since `every` is true there.
  return (
    <Dialog
      isOpen
      onClose={onClose}
      title={`${wording.verb} ${contact.name} to a subgroup`}
      description={
        currentId
          ? `A contact belongs to one subgroup. Moving takes ${contact.name.split(' ')[0]} out of ${currentName}.`
          : 'A contact belongs to one subgroup at a time.'
      }
      error={assign.error}
      busy={assign.busy}
      holdWhileBusy
      onSubmit={assign.run}
      submitLabel={isRemoval ? 'Remove from subgroup' : wording.submit}
      busyLabel={isRemoval ? 'Removing…' : wording.busy}
      submitDisabled={choice === currentChoice}
    >
      <div className={styles.body}>
        <SearchBar
          autoFocus
          fullWidth
          showClearButton
          placeholder="Search subgroups"
          aria-label="Search subgroups"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          onClear={() => setSearch('')}
        />
        <RadioGroup
          aria-label="Subgroups"
          value={choice}
          onChange={setChosen}
          disabled={assign.busy}
          options={shown.map(({ id, name }) => ({
            value: id,
            label: name,
            description: describe(id),
            disabled: id === NO_SUBGROUP.id && !mayRemove,
          }))}
        />
        {shown.length === 0 && <p className={styles.note}>No subgroups match.</p>}
        {!query && offered.every(({ id }) => id === currentId) && (
          <p className={styles.note}>{wording.none}</p>
        )}
      </div>
    </Dialog>
  );
}
