import { useContext, useEffect, useEffectEvent } from 'react';
import { ToastContext } from '../../foundation/ui';

/** Long, since the user may have been writing. */
const NOTICE_MS = 15_000;

/** Closes what is open about something that a colleague has taken away meanwhile, and says so. */
export function useCloseWhenGone(isGone: boolean, notice: string, onClose: () => void): void {
  const toasts = useContext(ToastContext);
  const close = useEffectEvent(() => {
    toasts?.show({ variant: 'info', title: notice, duration: NOTICE_MS });
    onClose();
  });
  useEffect(() => {
    if (isGone) close();
  }, [isGone]);
}
