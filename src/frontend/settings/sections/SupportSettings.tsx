/*
 * Offers two buttons, one to copy support information and one to export diagnostics. Both actions
 * and their `feedback` come from one `useDiagnosticsActions` call, so the result of either button
 * appears in the same place below them, and this component only lays them out.
 */
import { Button, classNames, SettingsCard } from '../../foundation/ui';
import { useDiagnosticsActions } from '../diagnostics';
import styles from './common/sections.module.css';

export function SupportSettings() {
  const { handleCopyDebugInfo, handleSaveDiagnosticsZip, feedback } = useDiagnosticsActions();
  return (
    <SettingsCard padded>
      <p className={styles.note}>
        If you need help with Zulvo, support may ask you to copy support information or export diagnostics.
      </p>
      <div className={classNames(styles.line, styles.wrapping)}>
        <Button variant="secondary" onClick={() => void handleCopyDebugInfo()}>
          Copy support information
        </Button>
        <Button variant="secondary" onClick={() => void handleSaveDiagnosticsZip()}>
          Export diagnostics
        </Button>
      </div>
      {feedback}
    </SettingsCard>
  );
}
