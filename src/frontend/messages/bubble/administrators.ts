import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { MINUTE_MS } from '../../../shared/time-units';
import { useFollow } from '../../foundation/kit';
import { registerReset } from '../../foundation/stores';
import { lookupAdministrators } from '../../telegram/data';

type Administrators = Awaited<ReturnType<typeof lookupAdministrators>>['administrators'];

interface Known {
  /** The last result, which bubbles mounted later show at once. */
  list?: Administrators;
  request: Promise<Administrators>;
  askedAt: number;
}

const KEPT_FOR_MS = MINUTE_MS;
const knownByChat = new Map<number, Known>();
registerReset('cache', () => knownByChat.clear());

/** All bubbles of a chat share one request. */
function readAdministrators(chatId: number): Promise<Administrators> {
  const known = knownByChat.get(chatId);
  if (known && Date.now() - known.askedAt < KEPT_FOR_MS) return known.request;
  const request = lookupAdministrators({ id: chatId }).then(
    ({ administrators }) => administrators,
    () => [], // the list may be hidden from the user
  );
  const next: Known = { list: known?.list, request, askedAt: Date.now() };
  knownByChat.set(chatId, next);
  void request.then((list) => {
    next.list = list;
  });
  return request;
}

/** The sender's entry among the chat's administrators, and whether it was loaded after the bubble. */
export function useSenderAdmin({ chat_id: chatId, sender_id: sender }: Td.message) {
  // Only groups and channels have administrators, and their ids are negative.
  const userId = sender._ === 'messageSenderUser' && chatId < 0 ? sender.user_id : null;
  const [known] = useState(() => knownByChat.get(chatId)?.list);
  const { value = known } = useFollow(userId && chatId, { read: () => readAdministrators(chatId) });
  return { admin: value?.find(({ user_id }) => user_id === userId), isLate: !known };
}
