import { ActionBar, type ActionBarProps } from '../../workspace-kit/action-bar';
import styles from './TabToolbar.module.css';

/** The action bar above a card grid, in line with its cards. Without content it leaves only the margin. */
export function TabToolbar(bar: ActionBarProps) {
  return (
    <div className={styles.toolbar}>
      <ActionBar {...bar} />
    </div>
  );
}
