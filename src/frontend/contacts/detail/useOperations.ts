import { useState } from 'react';
import { useScopeGuard } from '../../foundation/kit';
import { describeContactError } from '../model';

/** The one busy flag and the one message that all operations of a drawer share. */
export interface Operations {
  busy: boolean;
  message: string | null;
  setMessage(message: string | null): void;
  /**
   * Returns what the work returns. Never fails: a failure becomes the message, and returns undefined. `isOpen` tells
   * whether the drawer is still there.
   */
  perform<Result>(work: (isOpen: () => boolean) => Promise<Result>): Promise<Result | undefined>;
}

export function useOperations(): Operations {
  const guard = useScopeGuard();
  const [running, setRunning] = useState(0);
  const [message, setMessage] = useState<string | null>(null);
  return {
    busy: running > 0,
    message,
    setMessage,
    async perform(work) {
      setRunning((count) => count + 1);
      setMessage(null);
      try {
        return await work(guard.begin());
      } catch (error) {
        setMessage(describeContactError(error));
        return undefined;
      } finally {
        setRunning((count) => count - 1);
      }
    },
  };
}
