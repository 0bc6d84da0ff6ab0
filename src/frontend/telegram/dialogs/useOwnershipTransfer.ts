import { useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction } from '../../foundation/kit';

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

/** The choice of a new owner and the password for it. `onTransferred` runs only once Telegram has agreed. */
export function useOwnershipTransfer(transfer: TransferOwnership, onTransferred: () => void) {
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
