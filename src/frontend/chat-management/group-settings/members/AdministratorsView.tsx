import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { readKnownUsers, useAdministrators } from '../../group-data';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf, type SettingsViewProps } from '../frame/settingsView';
import { AdminRights } from './AdminRights';
import { matchesName, UserList, UserSearch } from './userRows';

export function AdministratorsView({ chat, onClose }: SettingsViewProps) {
  const [search, setSearch] = useState('');
  const [target, setTarget] = useState<Td.user | null>(null);
  const admins = useAdministrators(chat);
  const ids = admins.value?.map((admin) => admin.user_id);
  const users = useFollow(ids?.join(), { read: () => readKnownUsers(ids ?? []) });

  function roleOf(user: Td.user) {
    const admin = admins.value?.find((entry) => entry.user_id === user.id);
    return <Quiet>{admin?.is_owner ? 'Owner' : admin?.custom_title || 'Admin'}</Quiet>;
  }

  return (
    <SettingsFrame
      title="Administrators"
      tall
      reading={{ ...readingOf(admins), isRead: users.value !== undefined }}
      onBack={onClose}
    >
      <UserSearch placeholder="Search administrators..." value={search} onChange={setSearch} />
      <UserList
        users={[...(users.value?.values() ?? [])].filter((user) => matchesName(user, search))}
        emptyText={search ? 'No administrators match your search.' : 'No administrators found.'}
        onChoose={setTarget}
        endOf={roleOf}
      />
      {target && (
        <AdminRights
          chat={chat}
          user={target}
          onSave={() => void admins.refresh()}
          onCancel={() => setTarget(null)}
        />
      )}
    </SettingsFrame>
  );
}
