import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../../foundation/avatars';
import { fullName, usernameOf } from '../../../foundation/format';
import { MemberRow, SearchBar, SettingsCard } from '../../../foundation/ui';
import { Notice } from '../frame/SettingsFrame';

/** Whether the user's name or username contains the text, as typed. */
export function matchesName(user: Td.user, text: string): boolean {
  const name = `${user.first_name ?? ''} ${user.last_name ?? ''}`;
  return [name, usernameOf(user)].some((field) => field.toLowerCase().includes(text.toLowerCase()));
}

interface UserListProps {
  users: readonly Td.user[];
  /** Shown instead of an empty list. */
  emptyText?: string;
  avatarSize?: number;
  /** Long lists are scrolled a lot, so the dialog does not blur what is behind it. */
  isLong?: boolean;
  onChoose?: (user: Td.user) => void;
  /** Renders the end of a user's row. */
  endOf?: (user: Td.user) => ReactNode;
}

export function UserList({ users, emptyText, avatarSize = 40, isLong, onChoose, endOf }: UserListProps) {
  if (users.length === 0) return <Notice>{emptyText}</Notice>;
  return (
    <div data-long-list={isLong}>
      <SettingsCard>
        {users.map((user) => (
          <MemberRow
            key={user.id}
            avatar={<AvatarTelegram user={user} size={avatarSize} />}
            name={fullName(user)}
            onClick={onChoose && (() => onChoose(user))}
          >
            {endOf?.(user)}
          </MemberRow>
        ))}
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
