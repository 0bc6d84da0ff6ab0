/*
 * Lists a chat's administrators with a name search, and opens the rights dialog for the one
 * chosen. A save refreshes the shared administrator list, while closing the dialog clears the
 * choice, which unmounts it.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf, type SettingsViewProps } from '../frame/settingsView';
import { AdminRights } from './AdminRights';
import { matchesName, UserList, UserSearch } from './userRows';

export function AdministratorsView({ group: { chat, administrators }, onClose }: SettingsViewProps) {
  const [search, setSearch] = useState('');
  const [target, setTarget] = useState<Td.user | null>(null);
  const listed = administrators.value ?? [];

  // `UserList` hands back plain users, so the administrator entry is found again by id. Being the
  // owner takes precedence over a title, and an empty title falls back to 'Admin'.
  function roleOf({ id }: Td.user) {
    const admin = listed.find(({ user }) => user.id === id);
    return <Quiet>{admin?.isOwner ? 'Owner' : admin?.title || 'Admin'}</Quiet>;
  }

  return (
    <SettingsFrame title="Administrators" tall reading={readingOf(administrators)} onBack={onClose}>
      <UserSearch placeholder="Search administrators..." value={search} onChange={setSearch} />
      <UserList
        users={listed.map(({ user }) => user).filter((user) => matchesName(user, search))}
        emptyText={search ? 'No administrators match your search.' : 'No administrators found.'}
        onChoose={setTarget}
        endOf={roleOf}
      />
      {target && (
        <AdminRights
          chat={chat}
          user={target}
          onSave={() => void administrators.refresh()}
          onCancel={() => setTarget(null)}
        />
      )}
    </SettingsFrame>
  );
}
