import { classNames } from '../classNames';
import styles from './RoleTag.module.css';
import telegramMark from './telegram-mark.svg';

/** The default label of each variant. */
export const roleTagLabels = {
  member: 'Member',
  owner: 'Owner',
  admin: 'Admin',
  team_lead: 'Team Lead',
  you: 'You',
  internal: 'Internal',
  external: 'External',
  'telegram-member': 'Member',
  'telegram-owner': 'Owner',
  'telegram-admin': 'Admin',
  'request-access': 'Request Access',
} as const;

export type RoleTagVariant = keyof typeof roleTagLabels;

export interface RoleTagProps {
  variant?: RoleTagVariant;
  /** Overrides the variant's label. */
  label?: string;
  /** A small triangle, for a tag that opens a menu. */
  showCaret?: boolean;
  className?: string;
}

/** A tag for a role or a classification; Telegram roles include its icon. */
export function RoleTag({ variant = 'member', label, showCaret = false, className }: RoleTagProps) {
  return (
    <span className={classNames(styles.tag, styles[variant], className)}>
      {variant.startsWith('telegram-') && <img className={styles.telegramIcon} src={telegramMark} alt="" />}
      <bdi className={styles.label}>{label ?? roleTagLabels[variant]}</bdi>
      {showCaret && <span className={styles.caret} aria-hidden="true" />}
    </span>
  );
}
RoleTag.displayName = 'RoleTag';
