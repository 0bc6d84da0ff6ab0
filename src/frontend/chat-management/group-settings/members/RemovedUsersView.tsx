import { useState } from 'react';
import { useFollow } from '../../../foundation/kit';
import { Button } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { invokeSetChatMemberStatus } from '../../../telegram/data';
import { ReadFailure } from '../../panel';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import type { MemberListViewProps } from './ExceptionsView';
import { readMembersUnder } from './restrictions';
import { UserList } from './userRows';

export function RemovedUsersView({ group: { chat }, onBack, onCancel }: MemberListViewProps) {
  const report = useFailureReport();
  const banned = useFollow(chat.id, { read: () => readMembersUnder(chat, 'Banned') });
  const [unbanned, setUnbanned] = useState<readonly number[]>([]);

  function unban(userId: number) {
    setUnbanned((ids) => [...ids, userId]);
    invokeSetChatMemberStatus(chat, userId, { _: 'chatMemberStatusLeft' }).catch((error) => {
      setUnbanned((ids) => ids.filter((id) => id !== userId));
      report('[EditGroup] unbanMember error:', "Couldn't unban the user")(error);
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
              <Button size="sm" variant="tertiary" onClick={() => unban(user.id)}>
                Unban
              </Button>
            </>
          )}
        />
      )}
    </SettingsFrame>
  );
}
