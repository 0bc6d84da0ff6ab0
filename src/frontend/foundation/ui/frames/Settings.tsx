import { type ReactNode, useId } from 'react';
import { ChevronRight } from '../../icons';
import { classNames } from '../classNames';
import { Toggle } from '../controls/Toggle';
import styles from './Settings.module.css';

export interface SettingsCardProps {
  /** Shown above the card. */
  title?: string;
  /** A control at the end of the title's line. */
  action?: ReactNode;
  /** Small print under the card. */
  footnote?: ReactNode;
  /** For fields or text instead of rows, which bring their own padding. */
  padded?: boolean;
  className?: string;
  children: ReactNode;
}

/** Rows that belong together, with a hairline between them. */
export function SettingsCard({
  title,
  action,
  footnote,
  padded = false,
  className,
  children,
}: SettingsCardProps) {
  return (
    <section className={classNames(styles.section, className)}>
      {(title || action) && (
        <div className={styles.head}>
          {title && <h3 className={styles.title}>{title}</h3>}
          {action}
        </div>
      )}
      <div className={classNames(styles.card, padded ? styles.padded : styles.rows)}>{children}</div>
      {footnote && <p className={styles.footnote}>{footnote}</p>}
    </section>
  );
}
SettingsCard.displayName = 'SettingsCard';

interface RowTexts {
  icon?: ReactNode;
  label: ReactNode;
  description?: ReactNode;
  disabled?: boolean;
  className?: string;
}

export interface SettingsRowProps extends RowTexts {
  /** The current setting, in muted text at the row's end. */
  value?: ReactNode;
  /** Makes the whole row a button, which can't contain another control. */
  onClick?: () => void;
  /** Whether a button row shows an arrow; by default it does unless it is destructive. */
  chevron?: boolean;
  destructive?: boolean;
  /** A control at the row's end, or marks before the value. */
  children?: ReactNode;
}

export function SettingsRow({
  icon,
  label,
  description,
  value,
  onClick,
  destructive = false,
  chevron = !destructive,
  disabled = false,
  className,
  children,
}: SettingsRowProps) {
  const classes = classNames(
    styles.row,
    destructive && styles.destructive,
    disabled && styles.disabled,
    className,
  );
  const content = (
    <>
      <Texts icon={icon} label={label} description={description} />
      {children}
      {value !== undefined && <span className={styles.value}>{value}</span>}
    </>
  );
  if (!onClick) return <div className={classes}>{content}</div>;
  return (
    <button
      type="button"
      className={classNames(classes, styles.pressable)}
      disabled={disabled}
      onClick={() => onClick()}
    >
      {content}
      {chevron && <ChevronRight size={16} className={styles.chevron} />}
    </button>
  );
}
SettingsRow.displayName = 'SettingsRow';

export interface SwitchRowProps extends RowTexts {
  /** Also the switch's accessible name. */
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** An on/off setting; a click anywhere on the row switches it. */
export function SwitchRow({ checked, onChange, disabled = false, className, ...texts }: SwitchRowProps) {
  const id = useId();
  return (
    <label
      htmlFor={id}
      className={classNames(styles.row, disabled ? styles.disabled : styles.pressable, className)}
    >
      <Texts {...texts} />
      <Toggle id={id} aria-label={texts.label} checked={checked} onChange={onChange} disabled={disabled} />
    </label>
  );
}
SwitchRow.displayName = 'SwitchRow';

function Texts({ icon, label, description }: RowTexts) {
  return (
    <>
      {icon && <span className={styles.icon}>{icon}</span>}
      <span className={styles.texts}>
        <span className={styles.label}>{label}</span>{' '}
        {description && <span className={styles.description}>{description}</span>}
      </span>
    </>
  );
}
