import type { KeyboardEventHandler, ReactNode } from 'react';
import { ArrowLeft, Close } from '../../icons';
import { classNames } from '../classNames';
import { Button, type ButtonProps } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { GradientSurface } from '../layout/surfaces';
import { DialogLayer, type DialogLayerProps } from '../overlays/DialogLayer';
import modalStyles from '../overlays/ModalDialog.module.css';
import styles from './Dialog.module.css';

export interface DialogFrameProps
  extends Pick<
    DialogLayerProps,
    'isOpen' | 'onClose' | 'disableOutsideClose' | 'title' | 'description' | 'children'
  > {
  /** 400, 480, 600 or 880 px wide. */
  size?: 'sm' | 'md' | 'lg' | 'xl';
  /** Keeps one height whatever the content, for lists that load or are searched. */
  tall?: boolean;
  surface?: 'purple' | 'dark';
  /** The accessible name of the close button. */
  closeLabel?: string;
  /** Nothing closes the dialog. */
  isHeld?: boolean;
  onKeyDown?: KeyboardEventHandler;
}

/** The panel of a dialog with its close button. Its content is a `DialogHead`, a body and a `DialogFoot`. */
export function DialogFrame({
  isOpen,
  onClose,
  size = 'md',
  tall = false,
  surface = 'purple',
  closeLabel = 'Close',
  isHeld = false,
  onKeyDown,
  children,
  ...layer
}: DialogFrameProps) {
  // Unmounted while closed, so that its state is reset at each opening.
  if (!isOpen) return null;
  return (
    <DialogLayer {...layer} isOpen onClose={isHeld ? () => {} : onClose} frameClassName={modalStyles.frame}>
      <GradientSurface
        variant={surface}
        className={classNames(styles.panel, styles[size], tall && styles.tall)}
        onKeyDown={onKeyDown}
      >
        {children}
        {/* Last in the order, so that the focus starts in the first field or on the harmless button. */}
        <IconButton
          type="button"
          size="sm"
          aria-label={closeLabel}
          className={styles.close}
          disabled={isHeld}
          onClick={() => onClose()}
        >
          <Close />
        </IconButton>
      </GradientSurface>
    </DialogLayer>
  );
}

export interface DialogHeadProps {
  /** Shows a back button before the heading. */
  onBack?: () => void;
  /** The accessible name of the back button. */
  backLabel?: string;
  isBackDisabled?: boolean;
  /** A control at the end of the row. */
  aside?: ReactNode;
  /** The heading and what explains it. */
  children: ReactNode;
}

export function DialogHead({ onBack, backLabel = 'Back', isBackDisabled, aside, children }: DialogHeadProps) {
  return (
    <div className={styles.header}>
      {onBack && (
        <IconButton
          type="button"
          size="sm"
          aria-label={backLabel}
          className={styles.back}
          disabled={isBackDisabled}
          onClick={() => onBack()}
        >
          <ArrowLeft />
        </IconButton>
      )}
      <div className={styles.heading}>{children}</div>
      {aside}
    </div>
  );
}

export interface DialogFootProps {
  /** The action is running: the submit button shows a spinner. */
  busy?: boolean;
  /** Shows the cancel and submit buttons. */
  onSubmit?: () => void;
  /** Null leaves the submit button out. */
  submitLabel?: ReactNode;
  /** The submit button's label while `busy`. */
  busyLabel?: ReactNode;
  submitVariant?: ButtonProps['variant'];
  submitDisabled?: boolean;
  onCancel?: () => void;
  /** Null leaves the cancel button out. */
  cancelLabel?: string | null;
  cancelVariant?: ButtonProps['variant'];
  cancelDisabled?: boolean;
  /** Further buttons: at the start of the row, or the whole row when there is no `onSubmit`. */
  actions?: ReactNode;
  /** Puts the buttons below one another, each as wide as the dialog. */
  stacked?: boolean;
}

export function DialogFoot({
  busy = false,
  onSubmit,
  submitLabel = 'Save',
  busyLabel = submitLabel,
  submitVariant = 'primary',
  submitDisabled = false,
  onCancel,
  cancelLabel = 'Cancel',
  cancelVariant = 'secondary',
  cancelDisabled = false,
  actions,
  stacked = false,
}: DialogFootProps) {
  if (!onSubmit && !actions) return null;
  return (
    <div className={classNames(styles.footer, stacked && styles.stacked)}>
      {onSubmit && actions ? <div className={styles.aside}>{actions}</div> : actions}
      {onSubmit && cancelLabel !== null && (
        <Button
          type="button"
          variant={cancelVariant}
          disabled={cancelDisabled}
          data-harmless
          onClick={() => onCancel?.()}
        >
          {cancelLabel}
        </Button>
      )}
      {onSubmit && submitLabel !== null && (
        <Button
          type="button"
          variant={submitVariant}
          busy={busy}
          disabled={submitDisabled}
          onClick={() => onSubmit()}
        >
          {busy ? busyLabel : submitLabel}
        </Button>
      )}
    </div>
  );
}
