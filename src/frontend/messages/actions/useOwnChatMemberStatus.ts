import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { useUserStore } from '../../foundation/stores';
import { invokeGetChatMember, onProjectionChange, type ProjectionInterest } from '../../telegram/data';

function groupInterest(type: Td.ChatType): Exclude<ProjectionInterest, 'all'> | null {
  if (type._ === 'chatTypeBasicGroup') return { basicGroupsChanged: type.basic_group_id };
  return type._ === 'chatTypeSupergroup' ? { supergroupsChanged: type.supergroup_id } : null;
}

/** The signed-in user's standing in a group or channel; undefined elsewhere, and while it is not known. */
export function useOwnChatMemberStatus(chat: Pick<Td.chat, 'id' | 'type'>): Td.ChatMemberStatus | undefined {
  const userId = useUserStore((state) => Number(state.user_id));
  const group = groupInterest(chat.type);
  return useFollow<Td.ChatMemberStatus | undefined>(group && userId ? `${chat.id}:${userId}` : null, {
    subscribe: ({ refresh }) => onProjectionChange({ ...group, chatsChanged: chat.id }, refresh),
    read: () =>
      invokeGetChatMember(chat, userId).then(
        ({ status }) => status,
        () => undefined, // the menu then offers what anybody may do
      ),
  }).value;
}
