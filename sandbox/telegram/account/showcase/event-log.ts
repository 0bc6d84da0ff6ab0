/*
 * Writes a made-up administrator history into a group's log, built from the group's own data and a
 * few invented former values. It first gathers two writers, the last message, a closed poll and a
 * copied invite link, and then puts them into two lists: what members do themselves, and what
 * administrators do. The lists are joined and logged oldest first. The place in the joined list
 * decides both the actor and the time of an event, so inserting or moving an entry can change who
 * did the entries around it.
 */
import type { Td } from '../../td';
import type { Account } from '..';
import type { Chat } from '../chats';
import { chatPhotoObject } from '../media-objects';
import { groupOf } from '../membership';
import { topicIcon } from '../message-parts';
import { allPermissions, member, usualRights } from '../rights';
import { textContent } from '../text';

/** In seconds; Telegram keeps the events of two days. */
const pause = 70 * 60;

/** Fills the group's event log with one event of every kind that administrators commonly see. */
export function tellEventLog(account: Account, chat: Chat): void {
  const group = groupOf(chat);
  // The first writer plays the ordinary member and the second the administrator. The defaults of 0
  // apply when the group has fewer than two writers, so the events are still built, but with a
  // user id of 0.
  const [userId = 0, adminId = 0] = group.writerIds(2);
  const now = Math.floor(account.index.world.nowMs / 1000);
  const message = chat.history.last!;
  // The filter lets through closed polls, and the limit of 1 keeps a single match. Without a match
  // the last message stands in, so the poll event below still carries a message.
  const [poll = message] = chat.history.page(
    { fromId: 0, offset: 0, limit: 1 },
    ({ content }) => content._ === 'messagePoll' && content.poll.is_closed,
  );
  // A copy, so that the group's own primary link keeps its name and its flag. The viewer needs a
  // primary link here: spreading a missing one would not throw, but would leave an object with
  // just these two fields.
  const invite_link = { ...group.primaryLink(account.viewerId)!, is_primary: false, name: 'Flyer' };
  // The created, closed and deleted events share this one object, and the edited event differs
  // from it in the old name alone. It is closed from the start, so the event of its creation shows
  // it closed too.
  const topic_info: Td.forumTopicInfo = {
    _: 'forumTopicInfo',
    chat_id: chat.id,
    forum_topic_id: 2,
    name: 'Lifts',
    icon: topicIcon(2),
    creation_date: now - 30 * pause,
    creator_id: { _: 'messageSenderUser', user_id: adminId },
    is_general: false,
    is_outgoing: false,
    is_closed: true,
    is_hidden: false,
    is_name_implicit: false,
  };
  // These four have to stay at the front of the joined list, because their number is what marks an
  // event as done by the member.
  const byMember: Td.ChatEventAction[] = [
    { _: 'chatEventMemberJoined' },
    { _: 'chatEventMemberLeft' },
    { _: 'chatEventMemberJoinedByInviteLink', invite_link, via_chat_folder_invite_link: false },
    { _: 'chatEventMemberJoinedByRequest', approver_user_id: adminId },
  ];
  // The entries run from oldest to newest, so pairs that belong together keep their order: forum
  // on before the topic events and off after them, a call created before it ends, a message pinned
  // before it is unpinned.
  const byAdministrators: Td.ChatEventAction[] = [
    { _: 'chatEventMemberInvited', user_id: userId, status: member },
    {
      _: 'chatEventMemberPromoted',
      user_id: adminId,
      old_status: member,
      new_status: { _: 'chatMemberStatusAdministrator', can_be_edited: true, rights: usualRights },
    },
    {
      _: 'chatEventMemberRestricted',
      member_id: { _: 'messageSenderUser', user_id: userId },
      old_status: { _: 'chatMemberStatusBanned', banned_until_date: 0 },
      new_status: member,
    },
    { _: 'chatEventTitleChanged', old_title: 'Odds and ends', new_title: group.title },
    { _: 'chatEventDescriptionChanged', old_description: '', new_description: group.description },
    { _: 'chatEventPhotoChanged', new_photo: chatPhotoObject(account.files, chat.id, now) },
    { _: 'chatEventUsernameChanged', old_username: 'odds_and_ends', new_username: '' },
    {
      _: 'chatEventPermissionsChanged',
      old_permissions: allPermissions,
      new_permissions: chat.record.permissions,
    },
    {
      _: 'chatEventAvailableReactionsChanged',
      old_available_reactions: { _: 'chatAvailableReactionsSome', reactions: [], max_reaction_count: 11 },
      new_available_reactions: chat.record.available_reactions,
    },
    {
      _: 'chatEventInviteLinkEdited',
      old_invite_link: { ...invite_link, name: '' },
      new_invite_link: invite_link,
    },
    { _: 'chatEventInviteLinkRevoked', invite_link: { ...invite_link, is_revoked: true } },
    { _: 'chatEventInviteLinkDeleted', invite_link: { ...invite_link, is_revoked: true } },
    { _: 'chatEventIsForumToggled', is_forum: true },
    { _: 'chatEventForumTopicCreated', topic_info },
    {
      _: 'chatEventForumTopicEdited',
      old_topic_info: { ...topic_info, name: 'Rides' },
      new_topic_info: topic_info,
    },
    { _: 'chatEventForumTopicToggleIsClosed', topic_info },
    { _: 'chatEventForumTopicDeleted', topic_info },
    { _: 'chatEventIsForumToggled', is_forum: false },
    { _: 'chatEventHasProtectedContentToggled', has_protected_content: false },
    { _: 'chatEventInvitesToggled', can_invite_users: true },
    { _: 'chatEventIsAllHistoryAvailableToggled', is_all_history_available: true },
    { _: 'chatEventSignMessagesToggled', sign_messages: false },
    { _: 'chatEventSlowModeDelayChanged', old_slow_mode_delay: 30, new_slow_mode_delay: 0 },
    {
      _: 'chatEventLinkedChatChanged',
      old_linked_chat_id: Number(account.index.world.landmarks.readOnlyChannel),
      new_linked_chat_id: 0,
    },
    { _: 'chatEventLocationChanged' },
    { _: 'chatEventVideoChatCreated', group_call_id: 1 },
    { _: 'chatEventVideoChatEnded', group_call_id: 1 },
    { _: 'chatEventPollStopped', message: poll },
    { _: 'chatEventMessagePinned', message },
    { _: 'chatEventMessageUnpinned', message },
    {
      _: 'chatEventMessageEdited',
      old_message: { ...message, content: textContent('Seven.') },
      new_message: message,
    },
    {
      _: 'chatEventMessageDeleted',
      message: { ...message, content: textContent('Cheap watches, today only') },
      can_report_anti_spam_false_positive: false,
    },
  ];
  const actions = [...byMember, ...byAdministrators];
  for (const [place, action] of actions.entries()) {
    // Places 0 to 3 go to the member. After that even places go to the administrator and odd ones
    // to the viewer: place 4, the invitation, is the administrator's, and place 5, his own
    // promotion, is the viewer's.
    const actorId = place < byMember.length ? userId : place % 2 === 0 ? adminId : account.viewerId;
    // With 36 actions the first is 36 × 70 minutes, or 42 hours, old and the last is 70 minutes
    // old. At this pause 41 events fit into two days; for more, shorten the pause.
    group.log(actorId, now - (actions.length - place) * pause, action);
  }
}
