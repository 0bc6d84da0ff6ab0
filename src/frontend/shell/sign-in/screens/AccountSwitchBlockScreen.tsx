/*
 * Blocks the whole sign-in with a warning and a single way forward, the button that calls
 * `onClear`. The screen removes nothing itself and keeps no state, so its parent decides when it
 * disappears.
 */
import { Lock } from '../../../foundation/icons';
import { Alert, Button, Text } from '../../../foundation/ui';
import styles from './panels.module.css';

interface AccountSwitchBlockScreenProps {
  message: string;
  /**
   * True while the clearing runs: the button is disabled and its label shows the progress, so a
   * second click cannot start it again.
   */
  busy: boolean;
  /** Opens the confirmation for clearing that account's data. */
  onClear(): void;
}

/** Shown instead of the sign-in while the device contains another account's data. */
export function AccountSwitchBlockScreen({ message, busy, onClear }: AccountSwitchBlockScreenProps) {
  return (
    <main className={styles.block}>
      <span className={styles.warningGlyph}>
        <Lock size={28} />
      </span>
      <Text as="h1" variant="h2">
        Account switch requires device logout
      </Text>
      <Alert severity="warning" className={styles.alert}>
        {message}
      </Alert>
      <Text variant="body-small" color="secondary">
        Zulvo is keeping the previous account's local data hidden. Clear that account before signing in with
        another one.
      </Text>
      <Button disabled={busy} onClick={onClear}>
        {busy ? 'Clearing previous account…' : 'Clear previous account from this device'}
      </Button>
    </main>
  );
}
