/** What the cards of both member lists share for their commands. */

import { useCallback, useContext, useState } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { announce } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { useMembershipGridStore } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';

/** For each command: what the log says of a failure, what the user is told of it, and what is announced on success. */
const OUTCOMES = {
  message: ['Failed to open private chat:', 'Could not open the chat.', null],
  role: ['Error changing role:', 'Could not change the role.', 'Role changed'],
  remove: ['Error removing user from team:', 'Could not remove the member.', 'Member removed'],
  removeUndiscovered: [
    'Error removing undiscovered user from organization:',
    'Could not remove every undiscovered user.',
    'Undiscovered users removed',
  ],
  offboard: ['Offboarding could not start', 'Could not remove the member.', 'Member removed'],
  offboardFromSubgroup: [
    'Error starting subgroup offboarding:',
    'Could not remove the member.',
    'Member removed',
  ],
} as const;

/**
 * Runs a command about one member, or several; resolves to whether it succeeded. A failure is logged and shown to the
 * user, also once the list has been closed.
 */
export type Attempt = (
  kind: keyof typeof OUTCOMES,
  userId: string | number | null,
  command: () => Promise<unknown>,
) => Promise<boolean>;

export function useAttempt(): Attempt {
  const toasts = useContext(ToastContext);
  return useCallback<Attempt>(
    async (kind, userId, command) => {
      const [heading, sentence, success] = OUTCOMES[kind];
      const name = userId === null ? '' : fullName(cachedUser(String(userId)));
      try {
        await command();
        if (success) announce(success);
        return true;
      } catch (error) {
        logFailure(heading, error);
        toasts?.show({
          variant: 'error',
          title: `${sentence} Please try again.`,
          body: name,
          duration: 0,
        });
        return false;
      }
    },
    [toasts],
  );
}

/** A set of marked user ids, such as those with a running command, and a stable function to change it. */
export function useMarks(): [ReadonlySet<string>, (userId: string, on: boolean) => void] {
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set());
  const mark = useCallback((userId: string, on: boolean) => {
    setMarked((last) => {
      const next = new Set(last);
      if (on) next.add(userId);
      else next.delete(userId);
      return next;
    });
  }, []);
  return [marked, mark];
}

export function cachedUser(userId: string): Td.user | null {
  return useMembershipGridStore.getState().usersById[userId] ?? null;
}
