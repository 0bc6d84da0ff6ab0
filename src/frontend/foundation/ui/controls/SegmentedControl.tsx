import type { ReactElement } from 'react';
import { classNames } from '../classNames';
import styles from './SegmentedControl.module.css';

export interface Segment<Value> {
  value: Value;
  label: string;
  /** Shown in place of the label. */
  icon?: ReactElement;
}

export interface SegmentedControlProps<Value> {
  options: readonly Segment<Value>[];
  /** None is marked for a value that is no option. */
  value: Value;
  onChange(value: Value): void;
  /** As wide as its segments need, instead of filling the row. */
  compact?: boolean;
  'aria-label'?: string;
}

/** Chooses one of few, all of them in sight. */
export function SegmentedControl<Value extends string | number>({
  options,
  value: chosen,
  onChange,
  compact = false,
  'aria-label': name,
}: SegmentedControlProps<Value>) {
  return (
    <fieldset aria-label={name} className={classNames(styles.control, compact && styles.compact)}>
      {options.map(({ value, label, icon }) => (
        <button
          key={value}
          type="button"
          title={icon && label}
          aria-pressed={value === chosen}
          onClick={() => onChange(value)}
        >
          {icon ?? label}
        </button>
      ))}
    </fieldset>
  );
}
