import { VisuallyHidden } from 'radix-ui';
import type { ReactNode } from 'react';
import type { ButtonProps } from '../controls/Button';
import styles from './ConfirmDialog.module.css';
import { Dialog, type DialogProps } from './Dialog';

export interface ConfirmDialogProps extends Pick<DialogProps, 'holdWhileBusy'> {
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

const DEFAULT_HEADING = 'Are you sure?';

/** A yes-or-no question. */
export function ConfirmDialog({
  onConfirm,
  title,
  heading = DEFAULT_HEADING,
  message,
  confirmLabel = 'Confirm',
  confirmVariant,
  isConfirming,
  ...dialog
}: ConfirmDialogProps) {
  // Nobody has to read two questions.
  const isAsked = title?.endsWith('?') && heading === DEFAULT_HEADING;
  const question = <h3 className={styles.heading}>{heading}</h3>;
  return (
    <Dialog
      {...dialog}
      size="sm"
      title={title || heading}
      description={
        title ? (
          <>
            {isAsked ? <VisuallyHidden.Root>{question}</VisuallyHidden.Root> : question}
            {message}
          </>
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
