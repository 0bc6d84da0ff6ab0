import { ActionBar, type ActionBarProps } from '../../workspace-kit/action-bar';
import styles from './TabToolbar.module.css';

/** The action bar above a card grid, aligned with its cards. Without content, only the margin remains. */
export function TabToolbar(bar: ActionBarProps) {
  return (
    <div className={styles.toolbar}>
      <ActionBar {...bar} />
    </div>
  );
}
