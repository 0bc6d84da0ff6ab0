import { Close } from '../../foundation/icons';
import styles from './HealthFilterPill.module.css';

/** Names the health check that narrows a tab; a click shows everything again. */
export function HealthFilterPill({ children, onClear }: { children: string; onClear(): void }) {
  return (
    <button type="button" className={styles.pill} aria-label={`Clear filter: ${children}`} onClick={onClear}>
      {children}
      <Close size={14} />
    </button>
  );
}
