import { type ReactNode, useState } from 'react';
import { CaretDown } from '../../../foundation/icons';
import { classNames, SwitchRow, Toggle } from '../../../foundation/ui';
import styles from './settings.module.css';

interface SwitchesProps<Key extends string> {
  /** The label of each flag, in the order shown. */
  labels: Readonly<Record<Key, string>>;
  values: NoInfer<Partial<Record<Key, boolean>>>;
  onChange(changes: NoInfer<Partial<Record<Key, boolean>>>): void;
  /** Whether the user cannot change this flag. */
  isLocked?(key: NoInfer<Key>): boolean;
  /** Why a locked flag cannot be changed. */
  lockedText?: string;
  className?: string;
}

const keysOf = <Key extends string>(labels: Readonly<Record<Key, string>>) => Object.keys(labels) as Key[];

/** A switch row for each flag of a record. */
export function Switches<Key extends string>({
  labels,
  values,
  onChange,
  isLocked,
  lockedText,
  className,
}: SwitchesProps<Key>) {
  const set = (key: Key, isOn: boolean) => onChange({ [key]: isOn } as Record<Key, boolean>);
  return keysOf(labels).map((key) => (
    <SwitchRow
      key={key}
      className={className}
      disabled={isLocked?.(key)}
      label={labels[key]}
      description={isLocked?.(key) ? lockedText : undefined}
      checked={values[key] === true}
      onChange={(isOn) => set(key, isOn)}
    />
  ));
}

interface SwitchGroupProps<Key extends string> extends SwitchesProps<Key> {
  label: string;
  /** Whether the group's own switch is on when some or when all of its flags are on. */
  onWhen: 'some' | 'every';
  startsOpen?: boolean;
}

/** A row that counts the flags, switches all of them, and expands to show each. */
export function SwitchGroup<Key extends string>({
  label,
  onWhen,
  startsOpen = false,
  ...switches
}: SwitchGroupProps<Key>) {
  const [isOpen, setOpen] = useState(startsOpen);
  const keys = keysOf(switches.labels);
  const onCount = keys.filter((key) => switches.values[key]).length;
  const setAll = (isOn: boolean) =>
    switches.onChange(Object.fromEntries(keys.map((key) => [key, isOn])) as Record<Key, boolean>);
  return (
    <>
      <div className={styles.groupRow}>
        <button
          type="button"
          className={styles.groupButton}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {label} <span className={styles.count}>{`${onCount}/${keys.length}`}</span>
          <CaretDown size={16} className={classNames(styles.caret, isOpen && styles.turned)} />
        </button>
        <Toggle
          aria-label={label}
          checked={onWhen === 'some' ? onCount > 0 : onCount === keys.length}
          disabled={keys.some((key) => switches.isLocked?.(key))}
          onChange={setAll}
        />
      </div>
      {isOpen && <Switches {...switches} className={styles.indented} />}
    </>
  );
}

/** Muted text, such as the role at the end of a row. */
export function Quiet({ children }: { children: ReactNode }) {
  return <span className={styles.quiet}>{children}</span>;
}
