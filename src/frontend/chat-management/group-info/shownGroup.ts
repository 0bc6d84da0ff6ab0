import type * as Td from 'tdlib-types';
import type { Followed } from '../../foundation/kit';
import type { ChatCapabilitiesState } from '../../telegram/data';
import type { FollowedGroup, GroupMembers } from '../group-data';

/** What the panel has read about its group, for its views and dialogs. */
export interface ShownGroup extends Pick<FollowedGroup, 'supergroup' | 'fullInfo'> {
  /** Telegram's chat once it was read, the host's until then. */
  chat: Td.chat;
  /** False while `chat` is the host's, which may lack settings. */
  isChatRead: boolean;
  viewerId: number | undefined;
  capabilities: ChatCapabilitiesState;
  members: GroupMembers;
  /** Of the whole group, not of the pages read. */
  memberCount: number;
  administrators: Followed<Td.chatAdministrator[]>;
}
