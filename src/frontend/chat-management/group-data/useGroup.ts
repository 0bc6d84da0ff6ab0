import type * as Td from 'tdlib-types';
import { type Followed, useFollow } from '../../foundation/kit';
import { useUserStore } from '../../foundation/stores';
import {
  type ChatCapabilitiesState,
  groupIdsOf,
  lookupAdministrators,
  lookupBasicGroupFullInfo,
  onProjectionChange,
  useChatCapabilities,
} from '../../telegram/data';
import { type GroupMembers, readKnownUsers, useGroupMembers, userIdOfSender } from './members';
import { type FollowedGroup, useGroupRecords } from './useGroupRecords';

export interface GroupAdministrator {
  user: Td.user;
  /** Empty if there is none. */
  title: string;
  isOwner: boolean;
}

/** The state of a group, loaded once for its panel, its settings and their dialogs. */
export interface ShownGroup extends FollowedGroup {
  /** Telegram's chat once it has loaded; until then the caller's, which may lack settings. */
  chat: Td.chat;
  isChatRead: boolean;
  viewerId: number | undefined;
  capabilities: ChatCapabilitiesState;
  members: GroupMembers;
  /** The size of the whole group, not of the loaded pages; undefined if unknown. */
  memberCount: number | undefined;
  administrators: Followed<GroupAdministrator[]>;
}

async function listAdministrators(chat: Td.chat): Promise<Td.chatAdministrator[]> {
  const { basicGroupId } = groupIdsOf(chat);
  if (!basicGroupId) return (await lookupAdministrators(chat)).administrators;
  const { members } = await lookupBasicGroupFullInfo(basicGroupId);
  return members.flatMap(({ member_id, status, tag }) => {
    const is_owner = status._ === 'chatMemberStatusCreator';
    if (!is_owner && status._ !== 'chatMemberStatusAdministrator') return [];
    const user_id = userIdOfSender(member_id);
    return { _: 'chatAdministrator', user_id, custom_title: tag ?? '', is_owner } as const;
  });
}

async function readAdministrators(chat: Td.chat): Promise<GroupAdministrator[]> {
  const listed = await listAdministrators(chat);
  const users = await readKnownUsers(listed.map(({ user_id }) => user_id));
  return listed.flatMap(({ user_id, custom_title, is_owner }) => {
    const user = users.get(user_id);
    return user ? { user, title: custom_title, isOwner: is_owner } : [];
  });
}

function useAdministrators(chat: Td.chat): Followed<GroupAdministrator[]> {
  const { supergroupId, basicGroupId } = groupIdsOf(chat);
  const interest = {
    supergroupsChanged: supergroupId,
    supergroupFullInfoChanged: supergroupId,
    basicGroupFullInfoChanged: basicGroupId,
  };
  return useFollow(chat.id, {
    subscribe: ({ refresh }) => onProjectionChange(interest, refresh),
    read: () => readAdministrators(chat),
  });
}

/** The calling component must be keyed by the chat. `given` may be built from a summary. */
export function useGroup(given: Td.chat): ShownGroup {
  const viewerId = useUserStore((state) => state.user?.id);
  const followed = useGroupRecords(given);
  const { supergroup, fullInfo } = followed;
  const chat = followed.chat ?? given;
  const capabilities = useChatCapabilities(chat, viewerId);
  const members = useGroupMembers(given);
  const administrators = useAdministrators(given);
  const fullCount = fullInfo?._ === 'supergroupFullInfo' ? fullInfo.member_count : 0;
  const memberCount = supergroup?.member_count || fullCount || members.total || members.rows.length;
  return {
    ...followed,
    chat,
    isChatRead: followed.chat !== undefined,
    viewerId,
    capabilities,
    members,
    memberCount: memberCount || undefined,
    administrators,
  };
}
