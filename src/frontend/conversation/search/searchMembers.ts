import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import { fullName } from '../../foundation/format';
import { lookupAllMembers, searchMembersByName } from '../../telegram/data';

/** The members whose name matches; for an empty text, the recent ones. */
export async function searchMembers(chat: Pick<Td.chat, 'id' | 'type'>, text: string): Promise<Td.user[]> {
  if (chat.type._ === 'chatTypeSupergroup') return searchMembersByName(chat, text);
  const matches = nameMatcher(text);
  return (await lookupAllMembers(chat)).filter((user) => matches(fullName(user)));
}
