import { createContext, type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Severity } from './severity';
import { shownBesideDialogs, type ToastAction, ToastCard } from './ToastCard';
import styles from './toast.module.css';

export type ToastVariant = Severity;

export interface ToastOptions {
  title: ReactNode;
  /** A second, smaller line. */
  body?: ReactNode;
  variant?: ToastVariant;
  /** Milliseconds until the toast disappears; 0 or less keeps it until it is dismissed. */
  duration?: number;
  action?: ToastAction;
}

export interface Toasts {
  /** Shows a toast and returns its id. */
  show: (options: ToastOptions) => string;
  /** Removes a toast at once; ignores unknown ids. */
  dismiss: (id: string) => void;
}

/** The toasts of the page; null outside a `ToastProvider`. */
export const ToastContext = createContext<Toasts | null>(null);
ToastContext.displayName = 'ToastContext';

const DEFAULT_DURATION_MS = 6000;

type ShownToast = ToastOptions & { id: string };

interface ToastProviderProps {
  /** Keeps the toasts out of sight; those that last until then are shown afterwards. */
  hidden?: boolean;
  children?: ReactNode;
}

/** Provides toasts, shown at the bottom right corner of the window. */
export function ToastProvider({ hidden = false, children }: ToastProviderProps) {
  const [shown, setShown] = useState<readonly ShownToast[]>([]);
  const [toasts] = useState(() => createToasts(setShown));
  useEffect(() => toasts.cancelTimers, [toasts]);
  return (
    <ToastContext value={toasts}>
      {children}
      {typeof document !== 'undefined' &&
        createPortal(
          <section aria-label="Notifications" {...shownBesideDialogs} className={styles.viewport}>
            {!hidden &&
              shown.map(({ id, duration: _, ...toast }) => (
                <ToastCard key={id} {...toast} onDismiss={() => toasts.dismiss(id)} />
              ))}
          </section>,
          document.body,
        )}
    </ToastContext>
  );
}
ToastProvider.displayName = 'ToastProvider';

function createToasts(
  update: (change: (shown: readonly ShownToast[]) => readonly ShownToast[]) => void,
): Toasts & { cancelTimers: () => void } {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  let count = 0;

  const remove = (id: string) => {
    clearTimeout(timers.get(id));
    timers.delete(id);
    update((shown) =>
      shown.some((toast) => toast.id === id) ? shown.filter((toast) => toast.id !== id) : shown,
    );
  };

  return {
    show(options) {
      count += 1;
      const id = `toast-${count}`;
      update((shown) => [...shown, { ...options, id }]);
      const duration = options.duration ?? DEFAULT_DURATION_MS;
      if (duration > 0) timers.set(id, setTimeout(remove, duration, id));
      return id;
    },
    dismiss: remove,
    cancelTimers() {
      for (const timer of timers.values()) clearTimeout(timer);
      timers.clear();
    },
  };
}
