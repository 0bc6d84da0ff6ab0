import { ConfirmDialog } from '../../../foundation/ui';

/** Asks for confirmation before all account data is removed from the device. */
export function ClearAccountDialog(props: { isOpen: boolean; onClose(): void; onConfirm(): void }) {
  return (
    <ConfirmDialog
      {...props}
      title="Clear previous account"
      message="This removes the previous Zulvo and Telegram account, and all of its cached data, from this device. It cannot be undone."
      confirmLabel="Clear previous account"
      confirmVariant="danger"
    />
  );
}
