import { Dialog as Kit } from 'radix-ui';
import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from '../classNames';
import { IsSendingContext } from '../controls/Field';
import { Alert } from '../notices/Alert';
import styles from './Dialog.module.css';
import {
  DialogFoot,
  type DialogFootProps,
  DialogFrame,
  type DialogFrameProps,
  DialogHead,
  type DialogHeadProps,
} from './DialogFrame';
import { useHold } from './useHold';

export interface DialogProps
  extends Omit<DialogFrameProps, 'title' | 'description' | 'isHeld' | 'onKeyDown'>,
    Pick<DialogHeadProps, 'onBack' | 'backLabel'>,
    Omit<DialogFootProps, 'cancelDisabled'> {
  /** The heading and accessible name. */
  title: ReactNode;
  /** Such as a picture of what the dialog is about. */
  aboveTitle?: ReactNode;
  description?: ReactNode;
  /**
   * For lists from edge to edge: the content pads and scrolls itself, and the description belongs to the
   * head.
   */
  flush?: boolean;
  /** Why the last attempt failed; always visible above the buttons. */
  error?: ReactNode;
  /** An `Alert` above the buttons. */
  notice?: ReactNode;
  /**
   * What the first seconds of `busy` disable: everything that closes the dialog if true, only the cancel button by
   * default, nothing if false. After that nobody has to wait: the action goes on, and reports by a toast.
   */
  holdWhileBusy?: boolean;
  /** Extra class names of the body, a padded column that scrolls. */
  className?: string;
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

export type FormProps = Pick<
  DialogFootProps,
  'busy' | 'onSubmit' | 'submitLabel' | 'submitDisabled' | 'onCancel'
>;

/** The `onKeyDown` around a form: Enter in a one-line field does what its button does. */
export const submitOnEnter =
  ({ busy, onSubmit, submitLabel, submitDisabled }: FormProps) =>
  (event: KeyboardEvent): void => {
    if (!onSubmit || submitLabel === null || !isEnterInField(event)) return;
    event.preventDefault();
    if (!busy && !submitDisabled) onSubmit();
  };

/** A dialog with heading, scrolling body, error line and buttons. Enter in a one-line field submits too. */
export function Dialog({
  onClose,
  title,
  aboveTitle,
  description,
  flush = false,
  onBack,
  backLabel,
  error,
  notice,
  holdWhileBusy,
  onCancel = onClose,
  className,
  children,
  isOpen,
  size,
  tall,
  surface,
  closeLabel,
  disableOutsideClose,
  ...foot
}: DialogProps) {
  const { busy = false } = foot;
  const isHeld = useHold(busy);

  return (
    <DialogFrame
      {...{ isOpen, onClose, size, tall, surface, closeLabel, disableOutsideClose }}
      isHeld={isHeld && holdWhileBusy === true}
      onKeyDown={submitOnEnter(foot)}
    >
      <DialogHead onBack={onBack} backLabel={backLabel} isBackDisabled={busy}>
        <div className={styles.aboveTitle}>{aboveTitle}</div>
        <Kit.Title className={styles.title}>{title}</Kit.Title>
        {flush && description && <Kit.Description className={styles.subtitle}>{description}</Kit.Description>}
      </DialogHead>
      {(description || children) && (
        <div className={classNames(flush ? styles.flush : styles.body, className)}>
          {!flush && description && (
            <Kit.Description asChild>
              <div className={styles.description}>{description}</div>
            </Kit.Description>
          )}
          <IsSendingContext value={busy}>{children}</IsSendingContext>
        </div>
      )}
      {notice && <div className={styles.notice}>{notice}</div>}
      {busy && !isHeld && (
        <div className={styles.notice}>
          <Alert>No answer yet. You can close this and go on.</Alert>
        </div>
      )}
      {error && (
        <Alert severity="error" className={styles.error}>
          {error}
        </Alert>
      )}
      <DialogFoot {...foot} onCancel={onCancel} cancelDisabled={isHeld && holdWhileBusy !== false} />
    </DialogFrame>
  );
}
Dialog.displayName = 'Dialog';
