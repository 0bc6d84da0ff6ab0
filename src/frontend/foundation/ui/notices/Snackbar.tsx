import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../classNames';
import type { Severity } from './severity';
import { shownBesideDialogs, type ToastAction, ToastCard } from './ToastCard';
import styles from './toast.module.css';

export interface SnackbarProps {
  isOpen: boolean;
  /** Called when the time is up, the action ran or it was dismissed; the owner sets `isOpen` to false. */
  onClose: () => void;
  severity?: Severity;
  /** Milliseconds until it calls `onClose`; 0 keeps it open. */
  duration?: number;
  action?: ToastAction;
  /** Its position along the window's bottom edge, or the top centre. */
  placement?: 'center' | 'end' | 'top';
  /** The accessible name of the close button. */
  dismissLabel?: string;
  children: ReactNode;
}

const DEFAULT_DURATION_MS = 4000;

/** A temporary message of a screen, at the bottom of the window. */
export function Snackbar({
  isOpen,
  onClose,
  severity = 'info',
  duration = DEFAULT_DURATION_MS,
  action,
  placement = 'center',
  dismissLabel,
  children,
}: SnackbarProps) {
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (!isOpen || duration <= 0) return;
    const timer = setTimeout(() => close(), duration);
    return () => clearTimeout(timer);
  }, [isOpen, duration]);

  if (!isOpen) return null;
  return createPortal(
    <div
      {...shownBesideDialogs}
      className={classNames(
        styles.viewport,
        placement !== 'end' && styles.snackbar,
        placement === 'top' && styles.top,
      )}
    >
      <ToastCard
        variant={severity}
        title={children}
        action={action}
        dismissLabel={dismissLabel}
        onDismiss={onClose}
      />
    </div>,
    document.body,
  );
}
Snackbar.displayName = 'Snackbar';
