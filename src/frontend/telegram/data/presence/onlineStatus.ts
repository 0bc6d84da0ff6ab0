/*
 * Turns the stored record of a private chat's partner into an online flag and a line such as "last
 * seen 5h ago". The hook reads the user again when the projection reports a change to that user,
 * shifts an offline time to the local clock, and holds the status together with the user id it
 * belongs to. The clock hook then words the held status through `lastSeenText`, so the text can
 * age without a new read.
 */
import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { sameJson } from '../../../../shared/equality';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow, useClock } from '../../../foundation/kit';
import { parseRawJson } from '../calls/parseRawJson';
import { toTelegramTime } from '../calls/telegramTime';
import { onProjectionChange } from '../updates/projectionChanges';

interface OnlineStatus {
  isOnline: boolean;
  /** Empty if the status is unknown. */
  statusText: string;
}

const STATUS_TEXTS: Record<Td.UserStatus['_'], string> = {
  userStatusEmpty: '',
  userStatusOnline: 'online',
  userStatusOffline: 'last seen recently',
  userStatusRecently: 'last seen recently',
  userStatusLastWeek: 'last seen within a week',
  userStatusLastMonth: 'last seen within a month',
};

/**
 * Expects `was_online` in seconds of this computer's clock, since the age is taken against
 * `Date.now()`.
 */
export function lastSeenText(status: Td.UserStatus | null | undefined): string {
  if (!status) return '';
  // An offline status with a zero time has no age to count, so it falls back to the table's text.
  if (status._ !== 'userStatusOffline' || !status.was_online) return STATUS_TEXTS[status._] ?? '';
  const seenAt = new Date(status.was_online * 1000);
  // Rounds down, so 90 seconds give 1 minute. A time slightly in the future gives a negative
  // number, which reads as "just now".
  const minutes = Math.floor((Date.now() - seenAt.getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return 'last seen just now';
  if (hours < 1) return `last seen ${minutes} min ago`;
  if (hours < 24) return `last seen ${hours}h ago`;
  return `last seen ${seenAt.toLocaleDateString()}`;
}

/** Whether the partner of a private chat is online; any other chat has no status. */
export function useOnlineStatus(chat: Pick<Td.chat, 'type'> | null | undefined): OnlineStatus {
  const userId = chat?.type._ === 'chatTypePrivate' ? chat.type.user_id : null;
  const [held, setHeld] = useState<{ userId: number; status: Td.UserStatus } | null>(null);

  useEffect(() => {
    if (!userId) return;
    return follow(
      {
        subscribe: ({ refresh }) => onProjectionChange({ usersChanged: userId }, refresh),
        read: () => Promise.all([chatProjectionClient.getUser({ userId: String(userId) }), toTelegramTime()]),
      },
      ([row, telegramNow]) => {
        const status = parseRawJson<Td.user>(row?.rawJson)?.status;
        // Without a readable status, the last held one stays.
        if (!status) return;
        // With 1000 on the local clock, 990 at Telegram and a `was_online` of 900, the result is
        // 910: 90 seconds ago by either clock.
        if (status._ === 'userStatusOffline')
          status.was_online += Math.floor(Date.now() / 1000) - telegramNow; // converted to this computer's clock
        // Returning the same object for an equal status lets React skip the render.
        setHeld((last) =>
          last?.userId === userId && sameJson(last.status, status) ? last : { userId, status },
        );
      },
    ).dispose;
  }, [userId]);

  // After a change of chat, the state still holds the previous partner's status until the new read
  // arrives.
  const status = held && held.userId === userId ? held.status : null;
  const statusText = useClock(() => lastSeenText(status));
  return { isOnline: status?._ === 'userStatusOnline', statusText };
}
