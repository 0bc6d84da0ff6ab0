import { type ReactNode, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../../shared/fold';
import { AvatarTelegram } from '../../../foundation/avatars';
import { fullName, usernameOf } from '../../../foundation/format';
import { Users } from '../../../foundation/icons';
import {
  EmptyState,
  Gap,
  isGone,
  MemberRow,
  SearchBar,
  SettingsCard,
  useFocusSuccession,
  useSteadyList,
} from '../../../foundation/ui';

/** Whether the user's name or username contains the text, as typed. */
export function matchesName(user: Td.user, text: string): boolean {
  return nameMatcher(text)(fullName(user), usernameOf(user));
}

interface UserListProps {
  users: readonly Td.user[];
  /** Shown instead of an empty list. */
  emptyText?: string;
  /** Whether `emptyText` says that the list is loading. */
  isLoading?: boolean;
  avatarSize?: number;
  /** Long lists are scrolled a lot, so the dialog does not blur what is behind it. */
  isLong?: boolean;
  onChoose?: (user: Td.user) => void;
  /** Renders the end of a user's row. */
  endOf?: (user: Td.user) => ReactNode;
}

export function UserList({ emptyText, isLoading, ...rows }: UserListProps) {
  if (rows.users.length > 0) return <UserRows {...rows} />;
  return isLoading ? (
    <EmptyState compact tone="loading" title={emptyText} />
  ) : (
    <EmptyState compact icon={<Users />} title={emptyText} />
  );
}

function UserRows({ users: currentUsers, avatarSize = 40, isLong, onChoose, endOf }: UserListProps) {
  const list = useRef<HTMLDivElement>(null);
  useFocusSuccession(list);
  const users = useSteadyList(currentUsers, list, ({ id }) => id);
  return (
    <div ref={list} data-long-list={isLong}>
      <SettingsCard>
        {users.map((user) => {
          const row = (
            <MemberRow
              key={user.id}
              avatar={<AvatarTelegram user={user} size={avatarSize} />}
              name={fullName(user)}
              onClick={onChoose && (() => onChoose(user))}
            >
              {endOf?.(user)}
            </MemberRow>
          );
          return isGone(user) ? <Gap key={user.id}>{row}</Gap> : row;
        })}
      </SettingsCard>
    </div>
  );
}

export function UserSearch({
  placeholder,
  value,
  onChange,
}: {
  placeholder: string;
  value: string;
  onChange(text: string): void;
}) {
  return (
    <SearchBar
      fullWidth
      showClearButton
      aria-label={placeholder}
      placeholder={placeholder}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onClear={() => onChange('')}
    />
  );
}
