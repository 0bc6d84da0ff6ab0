/** What the cards of both member lists share for their commands. */

import { useCallback, useContext, useState } from 'react';
import type * as Td from 'tdlib-types';
import { logFailure } from '../../foundation/observability';
import { useMembershipGridStore } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';

const FAILURES = {
  message: ['Failed to open private chat:', 'Could not open the chat.'],
  role: ['Error changing role:', 'Could not change the role.'],
  remove: ['Error removing user from team:', 'Could not remove the member.'],
  removeUndiscovered: [
    'Error removing undiscovered user from organization:',
    'Could not remove every undiscovered user.',
  ],
  offboard: ['Offboarding could not start', 'Could not remove the member.'],
  offboardFromSubgroup: ['Error starting subgroup offboarding:', 'Could not remove the member.'],
} as const;

/**
 * Runs a command; resolves to whether it succeeded. A failure is logged and shown to the user, also once the list
 * has been closed.
 */
export type Attempt = (kind: keyof typeof FAILURES, command: () => Promise<unknown>) => Promise<boolean>;

export function useAttempt(): Attempt {
  const toasts = useContext(ToastContext);
  return useCallback<Attempt>(
    async (kind, command) => {
      try {
        await command();
        return true;
      } catch (error) {
        const [heading, sentence] = FAILURES[kind];
        logFailure(heading, error);
        toasts?.show({ variant: 'error', title: `${sentence} Please try again.` });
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
