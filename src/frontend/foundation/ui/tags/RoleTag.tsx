import { classNames } from '../classNames';
import styles from './RoleTag.module.css';
import telegramMark from './telegram-mark.svg';

/** The label of each kind of tag. */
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
  /** Replaces the variant's label. */
  label?: string;
  /** A small triangle, for a tag that opens a menu. */
  showCaret?: boolean;
  className?: string;
}

/** Names a role or a classification; roles in Telegram carry its mark. */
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
