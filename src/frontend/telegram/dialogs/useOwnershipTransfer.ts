/*
 * Holds the selected member and the password, and sends the transfer through useTelegramAction,
 * which supplies busy and the error. Whether Telegram would allow a transfer is asked separately
 * and returned as obstacle, which submit() does not consult. Changing the member or the password
 * clears an earlier error.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/time-units';
import { formatCount } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { invokeOrThrow, invokeTransferChatOwnership, refusalSentence } from '../data';
import { useTelegramAction } from './useTelegramAction';

function transferOwnershipErrorText(error: unknown): string {
  // Telegram's codes sit inside a longer message, so they are searched for and not compared. Other
  // errors keep the general wording.
  const text = errorMessage(error);
  if (text.includes('PASSWORD_HASH_INVALID')) return 'Incorrect password';
  if (text.includes("Can't transfer chat ownership"))
    return 'Ownership transfer is not available for this group type';
  return refusalSentence(error);
}

function waitText(seconds: number): string {
  // Rounds up, so that the wait is never told too short. Exactly two days (172,800 seconds) is not
  // above the threshold and gives 48 hours, while one second more gives 3 days.
  const ms = seconds * 1000;
  if (ms > 2 * DAY_MS) return formatCount(Math.ceil(ms / DAY_MS), 'day');
  if (ms > 2 * HOUR_MS) return formatCount(Math.ceil(ms / HOUR_MS), 'hour');
  return formatCount(Math.ceil(ms / MINUTE_MS), 'minute');
}

/** Why Telegram would refuse a transfer now; null if it would not, or if that is unknown. */
function obstacleText(result: Td.CanTransferOwnershipResult | undefined): string | null {
  switch (result?._) {
    case 'canTransferOwnershipResultPasswordNeeded':
      return 'Turn on two-step verification in Telegram before you hand over a group.';
    case 'canTransferOwnershipResultPasswordTooFresh':
      return `Your two-step verification is new. Telegram lets you hand over a group in ${waitText(result.retry_after)}.`;
    case 'canTransferOwnershipResultSessionTooFresh':
      return `You signed in here recently. Telegram lets you hand over a group in ${waitText(result.retry_after)}.`;
    default:
      // Covers the "ok" answer as well as an undefined result, as before the answer has arrived.
      return null;
  }
}

/** The choice of a new owner and the password. `onTransferred` runs only after Telegram has accepted. */
export function useOwnershipTransfer(chatId: number, onTransferred: () => void) {
  const [selectedId, setSelectedId] = useState<number>();
  const [password, setPassword] = useState('');
  const { value: readiness } = useFollow(chatId, { read: () => invokeOrThrow('canTransferOwnership') });
  const { run, busy, error, setError } = useTelegramAction(
    (userId: number) => invokeTransferChatOwnership(chatId, userId, password),
    {
      done: 'The new owner is appointed. You are still a member.',
      failed: "Couldn't appoint the new owner",
      describeError: transferOwnershipErrorText,
      // The wrapper keeps the action's result from being passed on to onTransferred.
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
    obstacle: obstacleText(readiness),
    type,
    toggle(userId: number) {
      // Choosing the selected member again clears the selection. The password is emptied too, so
      // it has to be typed anew for each choice.
      setSelectedId(userId === selectedId ? undefined : userId);
      type('');
    },
    submit() {
      // Trimming is for this check alone: the password is sent with its spaces. With a password
      // but no selected member, nothing happens.
      if (!password.trim()) setError('Password is required to transfer ownership');
      else if (selectedId !== undefined) run(selectedId);
    },
  };
}
