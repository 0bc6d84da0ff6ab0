import type * as Td from 'tdlib-types';
import { fromUnixTime } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { onProjectionChange, readStoredUser } from '../../telegram/data';

export interface UserStatusLineProps {
  /** A user, or the private chat with one; takes precedence over `userId`. */
  entity?: Td.user | Td.chat | null;
  userId?: number | null;
}

/** The id of a user, or of the other person in a private chat; otherwise null. */
function userIdOfEntity(entity: Td.user | Td.chat | null | undefined): number | null {
  if (entity?._ === 'user') return entity.id;
  return entity?.type?._ === 'chatTypePrivate' ? entity.type.user_id : null;
}

function statusText(status: Td.UserStatus): string {
  if (status._ === 'userStatusOnline') return 'Online';
  if (status._ !== 'userStatusOffline') return 'Unknown';
  return status.was_online
    ? `Last seen ${fromUnixTime(status.was_online).toLocaleString()}`
    : 'Last seen: unknown';
}

/** Whether a user is online or when they were last seen, kept up to date. */
export function UserStatusLine({ entity, userId }: UserStatusLineProps) {
  const id = entity ? userIdOfEntity(entity) : userId;
  const stored = useFollow(id, {
    subscribe: ({ refresh }) => onProjectionChange({ usersChanged: id ?? false }, refresh),
    read: async () => (id ? (await readStoredUser(id))?.status : undefined),
  });
  const status = stored.value ?? (entity?._ === 'user' ? entity.status : undefined);
  return <span>{status && statusText(status)}</span>;
}
