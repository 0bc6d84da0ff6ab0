/*
 * Lists the members of a chat and searches them by name. Without a search it shows the rows loaded
 * so far, with a button for more. A search in a supergroup or channel is sent to Telegram once
 * typing pauses, and its answer replaces those rows.
 */
import { useState } from 'react';
import { useDebouncedValue, useFollow } from '../../../foundation/kit';
import { LoadMoreButton } from '../../../foundation/ui';
import { groupIdsOf, searchMembersByName } from '../../../telegram/data';
import { ReadFailure } from '../../panel';
import { SettingsFrame } from '../frame/SettingsFrame';
import type { SettingsViewProps } from '../frame/settingsView';
import { matchesName, UserList, UserSearch } from './userRows';

const MEMBER_SEARCH_LIMIT = 20;
const SEARCH_DELAY_MS = 250;

export function GroupMembersView({ group: { chat, members }, onClose }: SettingsViewProps) {
  const [search, setSearch] = useState('');
  // A basic group's members are all loaded, so they are filtered here.
  const query = groupIdsOf(chat).supergroupId ? search.trim() : '';
  // False from each keystroke until the text has rested for 250 ms. Since `query` is trimmed,
  // adding a space after `ann` starts no new search.
  const isSettled = useDebouncedValue(query, SEARCH_DELAY_MS) === query;
  const found = useFollow(query && isSettled ? query : null, {
    read: () => searchMembersByName(chat, query, MEMBER_SEARCH_LIMIT),
  });

  const users = query
    ? (found.value ?? [])
    : members.rows.map(({ user }) => user).filter((user) => matchesName(user, search));
  // The typing pause counts as busy too; otherwise 'No members match your search.' would appear
  // before the search had begun.
  const isBusy = query ? !isSettled || found.loading : members.loading;
  // A failure to load further members keeps the rows already loaded on screen.
  const hasFailed = query ? found.error : !members.loaded && members.error;
  const nobodyText = search ? 'No members match your search.' : 'No members to show.';

  return (
    <SettingsFrame title="Members" tall onBack={onClose}>
      <UserSearch placeholder="Search members..." value={search} onChange={setSearch} />
      {hasFailed ? (
        <ReadFailure onRetry={query ? found.refresh : members.reload} />
      ) : (
        <UserList
          isLong
          users={users}
          isLoading={isBusy}
          emptyText={isBusy ? 'Loading members...' : nobodyText}
        />
      )}
      {!query && <LoadMoreButton list={members} />}
    </SettingsFrame>
  );
}
