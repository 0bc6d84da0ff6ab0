import { type ComponentProps, type ReactNode, useId } from 'react';
import { classNames } from '../classNames';
import styles from './RadioGroup.module.css';

export interface RadioOption<Value> {
  value: Value;
  label: ReactNode;
  description?: ReactNode;
  disabled?: boolean;
}

export interface RadioGroupProps<Value> {
  options: readonly RadioOption<Value>[];
  /** Null while nothing is chosen. */
  value: Value | null;
  onChange: (value: Value) => void;
  /** `cards` frames each option; for a few important choices with descriptions. */
  variant?: 'list' | 'cards';
  orientation?: 'vertical' | 'horizontal';
  disabled?: boolean;
  'aria-label': string;
  className?: string;
}

/** A choice between a few visible options. Native radio buttons provide the keyboard support. */
export function RadioGroup<Value extends string | number | boolean>({
  options,
  value,
  onChange,
  variant = 'list',
  orientation = 'vertical',
  disabled = false,
  'aria-label': ariaLabel,
  className,
}: RadioGroupProps<Value>) {
  const name = useId();
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      className={classNames(styles.group, styles[variant], styles[orientation], className)}
    >
      {options.map((option, index) => (
        <label key={String(option.value)} htmlFor={`${name}-${index}-radio`} className={styles.option}>
          <Radio
            id={`${name}-${index}-radio`}
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            aria-labelledby={`${name}-${index}`}
            aria-describedby={option.description ? `${name}-${index}-description` : undefined}
            onChange={() => onChange(option.value)}
          />
          <span className={styles.texts}>
            <span id={`${name}-${index}`}>{option.label}</span>
            {option.description && (
              <span id={`${name}-${index}-description`} className={styles.description}>
                {option.description}
              </span>
            )}
          </span>
        </label>
      ))}
    </div>
  );
}
RadioGroup.displayName = 'RadioGroup';

/** A radio button without a label, for separate layouts. Those with the same `name` form a group. */
export function Radio({ className, ...input }: Omit<ComponentProps<'input'>, 'type'>) {
  return <input {...input} type="radio" className={classNames(styles.radio, className)} />;
}
