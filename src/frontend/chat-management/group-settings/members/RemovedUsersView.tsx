/*
 * Lists the users banned from a chat and lets each be unbanned. A row disappears as soon as its
 * button is pressed, before Telegram answers, and returns after a failure if the user is still
 * banned.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Button } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { unbanUser } from '../../group-data';
import { ReadFailure } from '../../panel';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import type { MemberListViewProps } from './ExceptionsView';
import { useMembersUnder } from './restrictions';
import { UserList } from './userRows';

export function RemovedUsersView({ group: { chat }, onBack, onCancel }: MemberListViewProps) {
  const report = useFailureReport();
  const banned = useMembersUnder(chat, 'Banned');
  // Ids hidden from the list. After a success the id stays here, because the banned list is not
  // read again and would still contain the user.
  const [unbanned, setUnbanned] = useState<readonly number[]>([]);

  function unban(user: Td.user) {
    setUnbanned((ids) => [...ids, user.id]);
    unbanUser(chat, user).catch(async (error) => {
      report('[EditGroup] unbanMember error:', "Couldn't unban the user")(error);
      // Awaited before the id is released: showing the row first would bring back a user whom the
      // fresh list may no longer contain.
      await banned.refresh(); // a colleague may have unbanned them
      setUnbanned((ids) => ids.filter((id) => id !== user.id));
    });
  }

  return (
    <SettingsFrame title="Removed Users" tall onBack={onBack} onCancel={onCancel}>
      {banned.error ? (
        <ReadFailure onRetry={banned.refresh} />
      ) : (
        <UserList
          users={(banned.value ?? []).filter((user) => !unbanned.includes(user.id))}
          isLoading={banned.loading}
          emptyText={banned.loading ? 'Loading...' : 'No removed users.'}
          endOf={(user) => (
            <>
              <Quiet>Banned</Quiet>
              <Button size="sm" variant="tertiary" onClick={() => unban(user)}>
                Unban
              </Button>
            </>
          )}
        />
      )}
    </SettingsFrame>
  );
}
