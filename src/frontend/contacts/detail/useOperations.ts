import { useContext, useState } from 'react';
import { useScopeGuard } from '../../foundation/kit';
import { guardSession } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';
import { describeContactError } from '../model';

/** The busy flag and the message that all operations of a drawer share. */
export interface Operations {
  busy: boolean;
  message: string | null;
  setMessage(message: string | null): void;
  /**
   * Returns the work's result. Never rejects: a failure returns undefined, and sets the message or, once the drawer
   * is closed, shows a toast titled `failed`. `isOpen` tells whether the drawer is still open.
   */
  perform<Result>(
    work: (isOpen: () => boolean) => Promise<Result>,
    failed?: string,
  ): Promise<Result | undefined>;
}

export function useOperations(contactName: string): Operations {
  const toasts = useContext(ToastContext);
  const guard = useScopeGuard();
  const [running, setRunning] = useState(0);
  const [message, setMessage] = useState<string | null>(null);
  return {
    busy: running > 0,
    message,
    setMessage,
    async perform(work, failed = `${contactName} could not be changed`) {
      const isOpen = guard.begin();
      const inSession = guardSession();
      setRunning((count) => count + 1);
      setMessage(null);
      try {
        return await work(isOpen);
      } catch (error) {
        const text = describeContactError(error);
        if (isOpen()) setMessage(text);
        else if (inSession()) toasts?.show({ variant: 'error', title: failed, body: text, duration: 0 });
        return undefined;
      } finally {
        setRunning((count) => count - 1);
      }
    },
  };
}
