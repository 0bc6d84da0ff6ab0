import { useState } from 'react';
import { useScopeGuard } from '../../foundation/kit';
import { describeContactError } from '../model';

/** The busy flag and the message that all operations of a drawer share. */
export interface Operations {
  busy: boolean;
  message: string | null;
  setMessage(message: string | null): void;
  /**
   * Returns the work's result. Never rejects: a failure sets the message and returns undefined. `isOpen`
   * tells whether the drawer is still open.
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
