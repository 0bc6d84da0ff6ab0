import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/time-units';
import { formatCount } from '../../foundation/format';
import { useAsyncAction } from '../../foundation/kit';
import { invokeOrThrow } from '../data';

/** Hands the chat over. A refusal may be returned as its text, or thrown. */
export type TransferOwnership = (
  userId: number,
  password: string,
) => Promise<string | null | undefined | void>;

function transferOwnershipErrorText(error: string): string {
  if (error.includes('PASSWORD_HASH_INVALID')) return 'Incorrect password';
  if (error.includes("Can't transfer chat ownership"))
    return 'Ownership transfer is not available for this group type';
  return error;
}

function waitText(seconds: number): string {
  const ms = seconds * 1000;
  if (ms > 2 * DAY_MS) return formatCount(Math.ceil(ms / DAY_MS), 'day');
  if (ms > 2 * HOUR_MS) return formatCount(Math.ceil(ms / HOUR_MS), 'hour');
  return formatCount(Math.ceil(ms / MINUTE_MS), 'minute');
}

/** Why Telegram would refuse to hand anything over now; null when it would not. */
function obstacleText(result: Td.CanTransferOwnershipResult): string | null {
  switch (result._) {
    case 'canTransferOwnershipResultPasswordNeeded':
      return 'Turn on two-step verification in Telegram before you hand over a group.';
    case 'canTransferOwnershipResultPasswordTooFresh':
      return `Your two-step verification is new. Telegram lets you hand over a group in ${waitText(result.retry_after)}.`;
    case 'canTransferOwnershipResultSessionTooFresh':
      return `You signed in here recently. Telegram lets you hand over a group in ${waitText(result.retry_after)}.`;
    default:
      return null;
  }
}

/** The choice of a new owner and the password for it. `onTransferred` runs only once Telegram has agreed. */
export function useOwnershipTransfer(
  transfer: TransferOwnership,
  onTransferred: () => void,
  isOpen: boolean,
) {
  const [obstacle, setObstacle] = useState<string | null>(null);
  useEffect(() => {
    if (!isOpen) return;
    // without an answer the transfer itself will tell
    invokeOrThrow('canTransferOwnership').then(
      (result) => setObstacle(obstacleText(result)),
      () => {},
    );
  }, [isOpen]);
  const [selectedId, setSelectedId] = useState<number>();
  const [password, setPassword] = useState('');
  const { run, busy, error, setError } = useAsyncAction(
    async (userId: number) => {
      const refusal = await transfer(userId, password);
      if (refusal) throw new Error(refusal);
    },
    {
      describeError: (failure) => transferOwnershipErrorText(errorMessage(failure)),
      onSuccess: () => onTransferred(),
    },
  );
  const type = (text: string) => {
    setPassword(text);
    setError(null);
  };

  return {
    selectedId,
    password,
    busy,
    error,
    /** Why nothing can be handed over now. */
    obstacle,
    type,
    toggle(userId: number) {
      setSelectedId(userId === selectedId ? undefined : userId);
      type('');
    },
    submit() {
      if (!password.trim()) setError('Password is required to transfer ownership');
      else if (selectedId !== undefined) run(selectedId);
    },
  };
}
