/*
 * Lets the user pick, save or remove a birthday, with the year optional. The date shown comes from
 * the user's choice, else the stored birthday, else a first offer, and its day is always cut to
 * the month's length. Saving and removing share one action, where null means removal; the parent
 * hears of the result after the request, and then the dialog closes.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { formatDate } from '../../../foundation/format';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Button, Dialog, Select } from '../../../foundation/ui';
import { REMOVE_FAILED, SAVE_FAILED } from '../common/reading';
import styles from './profile.module.css';
import { saveBirthdate } from './requests';

/**
 * Stands in when no year is given, so that 29 February can be chosen.
 */
const LEAP_YEAR = 2024;
const OLDEST_AGE_YEARS = 120;

const monthName = (month: number) => formatDate(new Date(LEAP_YEAR, month - 1), 'month', 'en-US');
/**
 * Day 0 of the following month is the last day of this one, as Date counts months from 0. Month 2
 * gives 29 without a year and 28 for 2023.
 */
const daysInMonth = ({ year, month }: Td.birthdate) => new Date(year || LEAP_YEAR, month, 0).getDate();
const countTo = (length: number) => Array.from({ length }, (_, index) => index + 1);

/**
 * Year 0 means that none was given and is left out; a date without day or month gives an empty
 * text.
 */
export const formatBirthday = ({ day, month, year }: Td.birthdate) =>
  day && month ? `${monthName(month)} ${day}${year > 0 ? `, ${year}` : ''}` : '';

const FIRST_OFFERED: Td.birthdate = { _: 'birthdate', day: 1, month: 1, year: 0 };

interface BirthdayDialogProps {
  initial: Td.birthdate | undefined;
  onSaved(birthdate: Td.birthdate | undefined): void;
  onClose(): void;
}

export function BirthdayDialog({ initial, onSaved, onClose }: BirthdayDialogProps) {
  // Stays undefined until a field is changed, so submitting an untouched stored birthday just
  // closes the dialog. Without a stored one, the offered date is saved as it stands.
  const [chosen, setChosen] = useState<Td.birthdate>();
  const [isRemoving, setIsRemoving] = useState(false);
  const shown = chosen ?? initial ?? FIRST_OFFERED;
  // With 31 January shown, a change to February gives the 29th, or the 28th in a common year, and
  // not a date that does not exist.
  const date = { ...shown, day: Math.min(shown.day, daysInMonth(shown)) };
  const save = useAsyncAction(
    async (birthdate: Td.birthdate | null) => {
      // Set before the request, so that the messages below fit the action under way.
      setIsRemoving(!birthdate);
      await logged(`BirthdayDialog: ${birthdate ? 'save' : 'remove'} failed`, () => saveBirthdate(birthdate));
      onSaved(birthdate ?? undefined);
    },
    {
      done: isRemoving ? 'Birthday: removed' : 'Birthday: saved',
      failed: 'Birthday',
      describeError: isRemoving ? REMOVE_FAILED : SAVE_FAILED,
      onSuccess: onClose,
    },
  );
  const bind = (field: 'day' | 'month' | 'year', values: number[], labelOf: (value: number) => string) => ({
    options: values.map((value) => ({ value: String(value), label: labelOf(value) })),
    value: String(date[field]),
    // Builds on the cut date, so the cut lasts: 31 January, then February, then March ends at 29
    // March.
    onChange: (value: string) => setChosen({ ...date, [field]: Number(value) }),
  });
  // Runs from the current year (step 1) back to 120 years ago (step 121), newest first.
  const years = countTo(OLDEST_AGE_YEARS + 1).map((step) => new Date().getFullYear() + 1 - step);

  return (
    <Dialog
      isOpen
      title="Birthday"
      description="When is your birthday?"
      onClose={onClose}
      onSubmit={() => (chosen || !initial ? save.run(date) : onClose())}
      busyLabel="Saving..."
      cancelLabel={null}
      busy={save.busy}
      error={save.error}
      actions={
        initial && (
          <Button variant="tertiary" disabled={save.busy} onClick={() => save.run(null)}>
            Remove
          </Button>
        )
      }
    >
      <div className={styles.date}>
        <Select aria-label="Month" {...bind('month', countTo(12), monthName)} />
        <Select aria-label="Day" {...bind('day', countTo(daysInMonth(date)), String)} />
        <Select
          aria-label="Year"
          {...bind('year', [0, ...years], (year) => String(year || 'Year (optional)'))}
        />
      </div>
    </Dialog>
  );
}
