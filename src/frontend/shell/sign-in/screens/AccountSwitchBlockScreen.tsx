import { useState } from 'react';
import { Lock } from '../../../foundation/icons';
import { Alert, Button, ConfirmDialog, Text } from '../../../foundation/ui';
import styles from './panels.module.css';

export interface AccountSwitchBlockScreenProps {
  message: string;
  busy: boolean;
  onClear(): void;
}

/** The only way on while the device holds another account's data. */
export function AccountSwitchBlockScreen({ message, busy, onClear }: AccountSwitchBlockScreenProps) {
  const [clearDialogOpen, setClearDialogOpen] = useState(false);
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
      <Button disabled={busy} onClick={() => setClearDialogOpen(true)}>
        {busy ? 'Clearing previous account…' : 'Clear previous account from this device'}
      </Button>
      <ConfirmDialog
        isOpen={clearDialogOpen}
        title="Clear previous account"
        message="This removes the previous Zulvo and Telegram account, and all of its cached data, from this device. It cannot be undone."
        confirmLabel="Clear previous account"
        confirmVariant="danger"
        isConfirming={busy}
        onClose={() => setClearDialogOpen(false)}
        onConfirm={() => {
          setClearDialogOpen(false);
          onClear();
        }}
      />
    </main>
  );
}
