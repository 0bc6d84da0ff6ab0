import { Close } from '../../foundation/icons';
import styles from './HealthFilterPill.module.css';

/** Names the health check that a tab is filtered by; a click removes the filter. */
export function HealthFilterPill({ children, onClear }: { children: string; onClear(): void }) {
  return (
    <button type="button" className={styles.pill} aria-label={`Clear filter: ${children}`} onClick={onClear}>
      {children}
      <Close size={14} />
    </button>
  );
}
