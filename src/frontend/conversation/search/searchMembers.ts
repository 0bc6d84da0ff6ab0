import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import { fullName } from '../../foundation/format';
import { invokeOrThrow, lookupUser } from '../../telegram/data';

const MAX_SUPERGROUP_MEMBERS = 20;

const usersOf = (members: readonly Td.chatMember[]) =>
  Promise.all(
    members.flatMap(({ member_id: sender }) =>
      sender._ === 'messageSenderUser' ? lookupUser(sender.user_id) : [],
    ),
  );

/** The members whose name matches; for an empty text, the recent ones. */
export async function searchMembers({ type }: Pick<Td.chat, 'type'>, text: string): Promise<Td.user[]> {
  if (type._ === 'chatTypeSupergroup') {
    const query = text.trim();
    const { members } = await invokeOrThrow('getSupergroupMembers', {
      supergroup_id: type.supergroup_id,
      filter: query ? { _: 'supergroupMembersFilterSearch', query } : { _: 'supergroupMembersFilterRecent' },
      offset: 0,
      limit: MAX_SUPERGROUP_MEMBERS,
    });
    return usersOf(members);
  }
  if (type._ !== 'chatTypeBasicGroup') return [];
  const { members } = await invokeOrThrow('getBasicGroupFullInfo', { basic_group_id: type.basic_group_id });
  const matches = nameMatcher(text);
  return (await usersOf(members)).filter((user) => matches(fullName(user)));
}
