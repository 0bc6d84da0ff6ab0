/*
 * Turns a chat's event log into plain rows that a view can show. The events are fetched first,
 * then the users who caused them, and both are joined into entries with a readable action and
 * name. Action types without a label get a text built from their type name.
 */
import type * as Td from 'tdlib-types';
import { fullName } from '../../../foundation/format';
import { logged } from '../../../foundation/observability';
import { invokeGetChatEventLog } from '../../../telegram/data';
import { readKnownUsers, userIdOfSender } from '../../group-data';

export interface RecentActionEntry {
  /**
   * Taken unchanged from the event, whose 64-bit id is a string because a JavaScript number could
   * not hold it exactly. The list uses it as its React key.
   */
  id: string;
  /** 0 when the action was made by a chat, not a user. */
  userId: number;
  /**
   * "Unknown" when no name could be found, so it is never empty.
   */
  userName: string;
  /** Seconds since the epoch. */
  date: number;
  action: string;
}

/**
 * Partial, so an action type that is missing here still compiles and falls back to the text made
 * by `chatEventActionLabel`. A key that is not a TDLib action type is a type error.
 */
const CHAT_EVENT_LABELS: Partial<Record<Td.ChatEventAction['_'], string>> = {
  chatEventMessageDeleted: 'Deleted a message',
  chatEventMessageEdited: 'Edited a message',
  chatEventMessagePinned: 'Pinned a message',
  chatEventMessageUnpinned: 'Unpinned a message',
  chatEventPollStopped: 'Stopped a poll',
  chatEventMemberJoined: 'Joined the group',
  chatEventMemberJoinedByInviteLink: 'Joined via invite link',
  chatEventMemberJoinedByRequest: 'Joined by request',
  chatEventMemberLeft: 'Left the group',
  chatEventMemberInvited: 'Invited a member',
  chatEventMemberPromoted: 'Changed admin rights of a member',
  chatEventMemberRestricted: 'Changed restrictions of a member',
  chatEventTitleChanged: 'Changed the group title',
  chatEventDescriptionChanged: 'Changed the group description',
  chatEventPhotoChanged: 'Changed the group photo',
  chatEventUsernameChanged: 'Changed the group link',
  chatEventPermissionsChanged: 'Changed default member permissions',
  chatEventAvailableReactionsChanged: 'Changed allowed reactions',
  chatEventInviteLinkEdited: 'Edited an invite link',
  chatEventInviteLinkRevoked: 'Revoked an invite link',
  chatEventInviteLinkDeleted: 'Deleted an invite link',
  chatEventIsForumToggled: 'Toggled topics',
  chatEventForumTopicCreated: 'Created a topic',
  chatEventForumTopicEdited: 'Edited a topic',
  chatEventForumTopicDeleted: 'Deleted a topic',
  chatEventForumTopicToggleIsClosed: 'Closed or reopened a topic',
  chatEventHasProtectedContentToggled: 'Toggled saving content restriction',
  chatEventInvitesToggled: 'Toggled member invites',
  chatEventIsAllHistoryAvailableToggled: 'Toggled chat history visibility',
  chatEventSignMessagesToggled: 'Toggled message signatures',
  chatEventLinkedChatChanged: 'Changed the linked chat',
  chatEventLocationChanged: 'Changed the group location',
  chatEventVideoChatCreated: 'Started a video chat',
  chatEventVideoChatEnded: 'Ended a video chat',
};

/** An action without its own label is named after its type: "Slow mode delay changed". */
function chatEventActionLabel({ _: type }: Pick<Td.ChatEventAction, '_'>): string {
  // `chatEventStickerSetChanged` loses its prefix, is split to "Sticker Set Changed" and becomes
  // "sticker set changed". A space goes only between a small letter or digit and a capital, so a
  // run of capitals stays one word.
  const words = type
    .replace(/^chatEvent/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .toLowerCase();
  // Only the first letter is raised again, which gives "Sticker set changed".
  return CHAT_EVENT_LABELS[type] ?? words.charAt(0).toUpperCase() + words.slice(1);
}

/**
 * Keeps the order of the events and makes one entry for each. A sender who is not in `users` does
 * not drop the entry.
 */
function toRecentActions(
  events: readonly Td.chatEvent[],
  users: ReadonlyMap<number, Td.user>,
): RecentActionEntry[] {
  return events.map(({ id, date, member_id, action }) => {
    const userId = userIdOfSender(member_id);
    const userName = fullName(users.get(userId) ?? {}) || 'Unknown';
    return { id, userId, userName, date, action: chatEventActionLabel(action) };
  });
}

/** The newest entries of a supergroup's event log. */
export async function loadRecentActions(chatId: number): Promise<RecentActionEntry[]> {
  return logged('[EditGroup] getChatEventLog error:', async () => {
    const { events } = await invokeGetChatEventLog({ chat_id: chatId });
    // The users can be read only after the events, which supply their ids. The ids are passed as
    // they come, so a user with five events appears five times in the list.
    return toRecentActions(
      events,
      await readKnownUsers(events.map((event) => userIdOfSender(event.member_id))),
    );
  });
}
