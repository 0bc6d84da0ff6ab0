import { useState } from 'react';
import { useDebouncedValue, useFollow } from '../../../foundation/kit';
import { groupIdsOf, searchMembersByName } from '../../../telegram/data';
import { useGroupMembers } from '../../group-data';
import { ReadFailure, SettingsFrame } from '../frame/SettingsFrame';
import type { SettingsViewProps } from '../frame/settingsView';
import { LoadMoreButton, matchesName, UserList, UserSearch } from './userRows';

const MEMBER_SEARCH_LIMIT = 20;
const SEARCH_DELAY_MS = 250;

export function GroupMembersView({ chat, onClose }: SettingsViewProps) {
  const isSupergroup = groupIdsOf(chat).supergroupId !== false;
  const members = useGroupMembers(chat, isSupergroup);
  const [search, setSearch] = useState('');
  const query = isSupergroup ? search.trim() : '';
  const isSettled = useDebouncedValue(query, SEARCH_DELAY_MS) === query;
  const found = useFollow(query && isSettled ? query : null, {
    read: () => searchMembersByName(chat, query, MEMBER_SEARCH_LIMIT),
  });

  const users = query
    ? (found.value ?? [])
    : members.rows.map(({ user }) => user).filter((user) => matchesName(user, search));
  const isBusy = query ? !isSettled || found.loading : members.loading;
  const nobodyText = search ? 'No members match your search.' : 'No members to show.';

  return (
    <SettingsFrame title="Members" tall onBack={onClose}>
      <UserSearch placeholder="Search members..." value={search} onChange={setSearch} />
      {!query && !members.loaded && members.error ? (
        <ReadFailure onRetry={members.reload} />
      ) : (
        <UserList isLong users={users} emptyText={isBusy ? 'Loading members...' : nobodyText} />
      )}
      {!query && <LoadMoreButton list={members} />}
    </SettingsFrame>
  );
}
