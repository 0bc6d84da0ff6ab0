import type { ReactNode } from 'react';
import type { ButtonProps } from '../controls/Button';
import { Text } from '../layout/Text';
import styles from './ConfirmDialog.module.css';
import { Dialog, type DialogProps } from './Dialog';

export interface ConfirmDialogProps extends Pick<DialogProps, 'holdWhileBusy' | 'cancelVariant'> {
  isOpen: boolean;
  /** Called by Cancel, the close button, Escape or a click outside. The dialog never closes by itself. */
  onClose: () => void;
  onConfirm: () => void;
  /** The subject of the question; without it the question itself is the dialog's title. */
  title?: string;
  /** The question. */
  heading?: string;
  message?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  /** Use `danger` for what cannot be undone. */
  confirmVariant?: ButtonProps['variant'];
  /** The caller's action is running. */
  isConfirming?: boolean;
  /** Why the action failed. */
  error?: ReactNode;
}

/** A yes-or-no question. */
export function ConfirmDialog({
  onConfirm,
  title,
  heading = 'Are you sure?',
  message,
  confirmLabel = 'Confirm',
  confirmVariant,
  isConfirming,
  ...dialog
}: ConfirmDialogProps) {
  return (
    <Dialog
      {...dialog}
      size="sm"
      title={title || heading}
      description={
        title ? (
          <div className={styles.card}>
            <Text as="h3" variant="h2">
              {heading}
            </Text>
            {message && <div>{message}</div>}
          </div>
        ) : (
          message
        )
      }
      onSubmit={onConfirm}
      submitLabel={confirmLabel}
      submitVariant={confirmVariant}
      busy={isConfirming}
    />
  );
}
ConfirmDialog.displayName = 'ConfirmDialog';
