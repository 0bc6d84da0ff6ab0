/*
 * Shows a spinner with an optional title and subtitle; the status role lets screen readers
 * announce the panel without moving the focus.
 */
import { Spinner, Text } from '../../../foundation/ui';
import styles from './panels.module.css';

export function SignInStatusPanel({ title, subtitle }: { title?: string; subtitle?: string }) {
  return (
    <div className={styles.panel} role="status">
      <Spinner size={32} className={styles.spinner} />
      {title && (
        <Text as="h1" variant="h4">
          {title}
        </Text>
      )}
      {subtitle && (
        <Text variant="body-small" color="secondary">
          {subtitle}
        </Text>
      )}
    </div>
  );
}
