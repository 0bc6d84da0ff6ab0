import type { CSSProperties, ReactElement } from 'react';
import { classNames } from '../classNames';
import styles from './SegmentedControl.module.css';
import { Slider } from './Slider';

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
  /** For the steps of one quantity: the accessible name of a slider below them. */
  slider?: string;
}

/** Chooses one of few, all of them in sight. */
export function SegmentedControl<Value extends string | number>({
  options,
  value: chosen,
  onChange,
  compact = false,
  'aria-label': name,
  slider,
}: SegmentedControlProps<Value>) {
  const segments = (
    <fieldset aria-label={name} className={classNames(styles.control, compact && styles.compact)}>
      {options.map(({ value, label, icon }) => (
        <button
          key={value}
          type="button"
          aria-label={icon && label}
          title={icon && label}
          aria-pressed={value === chosen}
          onClick={() => onChange(value)}
        >
          {icon ?? label}
        </button>
      ))}
    </fieldset>
  );
  if (!slider) return segments;

  const position = options.findIndex(({ value }) => value === chosen);
  return (
    <div className={styles.steps} style={{ '--steps': options.length } as CSSProperties}>
      {segments}
      <Slider
        className={styles.slider}
        aria-label={slider}
        aria-valuetext={options[position]?.label}
        max={options.length - 1}
        value={Math.max(position, 0)}
        onChange={(index) => onChange(options[index]!.value)}
      />
    </div>
  );
}
