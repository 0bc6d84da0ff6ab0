import { Dialog as Kit, VisuallyHidden } from 'radix-ui';
import type { KeyboardEvent, ReactNode } from 'react';
import { ArrowLeft, Close } from '../../icons';
import { classNames } from '../classNames';
import { Button, type ButtonProps } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { GradientSurface } from '../layout/surfaces';
import { Alert } from '../notices/Alert';
import { DialogLayer } from '../overlays/DialogLayer';
import modalStyles from '../overlays/ModalDialog.module.css';
import styles from './Dialog.module.css';

export interface DialogProps {
  /** The content is mounted only while this is true, so its state is reset at each opening. */
  isOpen: boolean;
  /** Called by the close or cancel button, Escape or a click outside. */
  onClose: () => void;
  /** The heading and accessible name. */
  title: string;
  description?: ReactNode;
  /** 400, 480, 600 or 880 px wide. */
  size?: 'sm' | 'md' | 'lg' | 'xl';
  /**
   * For lists from edge to edge: the content pads and scrolls itself, and the description belongs to the
   * head.
   */
  flush?: boolean;
  /** The content draws the title and the description itself. */
  hideHead?: boolean;
  /** Keeps one height whatever the content, for lists that load or are searched. */
  tall?: boolean;
  surface?: 'purple' | 'dark';
  /** Shows a back button before the title. */
  onBack?: () => void;
  /** The accessible name of the close button. */
  closeLabel?: string;
  /** The accessible name of the back button. */
  backLabel?: string;
  /** Why the last attempt failed; always visible above the buttons. */
  error?: ReactNode;
  /** The action is running: the buttons are disabled and the submit button shows a spinner. */
  busy?: boolean;
  /** Prevents closing while `busy`. If false, even the cancel button stays enabled. */
  holdWhileBusy?: boolean;
  /** Prevents an accidental click outside from discarding the user's input. */
  disableOutsideClose?: boolean;
  /** Shows the cancel and submit buttons. Enter in a one-line field submits too. */
  onSubmit?: () => void;
  /** Null leaves the submit button out. */
  submitLabel?: string | null;
  /** The submit button's label while `busy`. */
  busyLabel?: string | null;
  submitVariant?: ButtonProps['variant'];
  submitDisabled?: boolean;
  /** Null leaves the cancel button out. */
  cancelLabel?: string | null;
  /** The cancel button, when it does something else than `onClose`. */
  onCancel?: () => void;
  /** Further buttons: at the start of the row, or the whole row when there is no `onSubmit`. */
  actions?: ReactNode;
  /** Extra class names of the body, a padded column that scrolls. */
  className?: string;
  children?: ReactNode;
}

const SUBMITTING_INPUTS = new Set(['text', 'password', 'email', 'url', 'tel', 'number']);

/** Replaces a form element, in which every button would submit. Ignores events that bubble from pop-ups. */
function isEnterInField({ key, target, currentTarget, nativeEvent }: KeyboardEvent): boolean {
  return (
    key === 'Enter' &&
    !nativeEvent.isComposing &&
    !nativeEvent.defaultPrevented &&
    target instanceof HTMLInputElement &&
    SUBMITTING_INPUTS.has(target.type) &&
    target.getAttribute('enterkeyhint') !== 'search' &&
    currentTarget.contains(target)
  );
}

/** The frame of a dialog: heading, scrolling body, error line and buttons. */
export function Dialog({
  isOpen,
  onClose,
  title,
  description,
  size = 'md',
  flush = false,
  hideHead = false,
  tall = false,
  surface = 'purple',
  onBack,
  backLabel = 'Back',
  closeLabel = 'Close',
  error,
  busy = false,
  holdWhileBusy,
  disableOutsideClose,
  onSubmit,
  submitLabel = 'Save',
  busyLabel = submitLabel,
  submitVariant = 'primary',
  submitDisabled = false,
  cancelLabel = 'Cancel',
  onCancel = onClose,
  actions,
  className,
  children,
}: DialogProps) {
  if (!isOpen) return null;
  const isHeld = busy && holdWhileBusy === true;

  const submitOnEnter = (event: KeyboardEvent) => {
    if (!onSubmit || submitLabel === null || !isEnterInField(event)) return;
    event.preventDefault();
    if (!busy && !submitDisabled) onSubmit();
  };

  return (
    <DialogLayer
      isOpen
      onClose={isHeld ? () => {} : onClose}
      disableOutsideClose={disableOutsideClose}
      frameClassName={modalStyles.frame}
    >
      <GradientSurface
        variant={surface}
        className={classNames(styles.panel, styles[size], tall && styles.tall)}
        onKeyDown={submitOnEnter}
      >
        <Head isHidden={hideHead}>
          {onBack && (
            <IconButton
              type="button"
              size="sm"
              aria-label={backLabel}
              className={styles.back}
              disabled={busy}
              onClick={onBack}
            >
              <ArrowLeft />
            </IconButton>
          )}
          <div className={styles.heading}>
            <Kit.Title className={styles.title}>{title}</Kit.Title>
            {flush && description && (
              <Kit.Description className={styles.subtitle}>{description}</Kit.Description>
            )}
          </div>
        </Head>

        {(description || children) && (
          <div className={classNames(flush ? styles.flush : styles.body, className)}>
            {!flush && description && (
              <Kit.Description asChild>
                <div className={styles.description}>{description}</div>
              </Kit.Description>
            )}
            {children}
          </div>
        )}

        {error && (
          <Alert severity="error" className={styles.error}>
            {error}
          </Alert>
        )}

        {(onSubmit || actions) && (
          <div className={styles.footer}>
            {onSubmit && actions ? <div className={styles.aside}>{actions}</div> : actions}
            {onSubmit && cancelLabel !== null && (
              <Button
                type="button"
                variant="secondary"
                disabled={busy && holdWhileBusy !== false}
                data-harmless
                onClick={() => onCancel()}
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
        )}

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
Dialog.displayName = 'Dialog';

function Head({ isHidden, children }: { isHidden: boolean; children: ReactNode }) {
  return isHidden ? (
    <VisuallyHidden.Root>{children}</VisuallyHidden.Root>
  ) : (
    <div className={styles.header}>{children}</div>
  );
}
