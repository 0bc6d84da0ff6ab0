/*
 * Lets the user pick contacts as exceptions to a privacy setting and hands the resulting ids to
 * the parent. The row shows the count and mounts the dialog while it is open, so each opening
 * starts from the ids held at that moment. Inside, ticks change a local set, and `save` merges
 * them into the parent's current ids. Nothing is sent to Telegram from here: what happens to the
 * ids is up to `onSaved`.
 */
import { useMemo, useState } from 'react';
import { Virtuoso } from 'react-virtuoso';
import { nameMatcher } from '../../../../shared/fold';
import { mergeEdits } from '../../../../shared/merge-edits';
import { AvatarTelegram } from '../../../foundation/avatars';
import { formatCount, fullName } from '../../../foundation/format';
import { Check, ContactBook } from '../../../foundation/icons';
import { classNames, Dialog, MemberRow, SearchBar, SettingsRow } from '../../../foundation/ui';
import { ListStatus } from '../common/ListStatus';
import { useReading } from '../common/reading';
import styles from '../common/sections.module.css';
import { readContacts } from './requests';

interface Selection {
  title: string;
  /**
   * May change while the dialog is open, for example when the parent rereads the setting.
   */
  selectedIds: number[];
  onSaved(ids: number[]): void;
}

/** Shows the number of users excepted from a setting, and opens a dialog to choose them. */
export function ExceptionsRow({ disabled, ...selection }: Selection & { disabled: boolean }) {
  const [isOpen, setIsOpen] = useState(false);
  const count = selection.selectedIds.length;
  return (
    <>
      <SettingsRow
        label={`${selection.title}...`}
        value={count ? formatCount(count, 'user') : 'None'}
        disabled={disabled}
        onClick={() => setIsOpen(true)}
      />
      {isOpen && <ContactSelectorDialog {...selection} onClose={() => setIsOpen(false)} />}
    </>
  );
}

function ContactSelectorDialog({ title, selectedIds, onSaved, onClose }: Selection & { onClose(): void }) {
  const contacts = useReading('ContactSelectorDialog: load failed', readContacts);
  // The ids as they were on opening, kept through later changes of `selectedIds`. They are the
  // base for finding out what the user changed and they fix the order of the rows.
  const [opening] = useState(() => new Set(selectedIds));
  // Starts as the very same set as `opening`, so it must be replaced and not changed in place.
  const [selected, setSelected] = useState(opening);
  const [query, setQuery] = useState('');
  // Puts the users chosen on opening first: for such an `a` and another `b` the comparison gives 0
  // - 1 = -1. Sorting by `opening` and not by `selected` keeps a row from jumping when it is
  // clicked. `filter` makes a new array, so `sort` leaves the contacts held by the reading alone.
  const rows = useMemo(() => {
    const matches = nameMatcher(query);
    return (contacts.value ?? [])
      .filter((user) => matches(fullName(user)))
      .sort((a, b) => Number(opening.has(b.id)) - Number(opening.has(a.id)));
  }, [contacts.value, query, opening]);

  function toggle(id: number): void {
    const next = new Set(selected);
    // `delete` returns false if the id was not in the set, and then it is added.
    if (!next.delete(id)) next.add(id);
    setSelected(next);
  }
  // Compares the ids on opening with those ticked now and applies the difference to the current
  // `selectedIds`. Excepted users who are not among the contacts have no row to untick, so they
  // stay in the set and count in the button's label.
  function save(): void {
    onSaved(mergeEdits([...opening], [...selected], selectedIds)); // those excepted elsewhere meanwhile stay
    onClose();
  }

  return (
    <Dialog
      isOpen
      tall
      title={title}
      onClose={onClose}
      onSubmit={save}
      submitLabel={`Save (${selected.size})`}
      cancelLabel={null}
      error={contacts.error ? 'Failed to load contacts.' : null}
    >
      <SearchBar fullWidth placeholder="Search contacts" value={query} onSearch={setQuery} />
      <ListStatus
        reading={contacts}
        isEmpty={rows.length === 0}
        icon={<ContactBook />}
        emptyText="No contacts."
      />
      <Virtuoso
        className={classNames(styles.fill, styles.rows)}
        tabIndex={-1}
        data={rows}
        computeItemKey={(_, user) => user.id}
        itemContent={(_, user) => (
          <MemberRow
            avatar={<AvatarTelegram user={user} size={36} />}
            name={fullName(user) || 'User'}
            selected={selected.has(user.id)}
            onClick={() => toggle(user.id)}
          >
            {selected.has(user.id) && <Check size={18} className={styles.accent} />}
          </MemberRow>
        )}
      />
    </Dialog>
  );
}
