import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { Close } from '../../icons';
import { returnFocus } from '../focus/returnPath';
import './noticeFocus';
import { type Severity, SeverityGlyph } from './severity';
import styles from './toast.module.css';

export interface ToastAction {
  label: string;
  onClick: () => void;
}

export interface ToastCardProps {
  variant?: Severity;
  title: ReactNode;
  body?: ReactNode;
  action?: ToastAction;
  /** The accessible name of the close button. */
  dismissLabel?: string;
  /** Called when the action ran or the close button was clicked. */
  onDismiss: () => void;
}

/** The library's attribute for elements that an open dialog does not hide from assistive technology. */
export const shownBesideDialogs = { 'data-radix-aria-hidden-exclude': '' };

/** A short notice, announced politely. Its attribute keeps dialogs open when it is clicked. */
export function ToastCard({
  variant = 'info',
  title,
  body,
  action,
  dismissLabel = 'Dismiss notification',
  onDismiss,
}: ToastCardProps) {
  const card = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = card.current!;
    return () => {
      if (element.contains(document.activeElement)) queueMicrotask(returnFocus);
    };
  }, []);
  return (
    <div ref={card} role="status" aria-live="polite" data-notice="" className={styles.toast}>
      <SeverityGlyph severity={variant} />
      <div className={styles.body}>
        <div className={styles.title}>{title}</div>
        {body && <div className={styles.detail}>{body}</div>}
      </div>
      {action && (
        <button
          type="button"
          className={styles.action}
          onClick={() => {
            action.onClick();
            onDismiss();
          }}
        >
          {action.label}
        </button>
      )}
      <button type="button" className={styles.close} aria-label={dismissLabel} onClick={onDismiss}>
        <Close size={16} />
      </button>
    </div>
  );
}
