/*
 * Changes who belongs to a group and what they may do there. The methods add and change act for
 * the viewer and check rights, limits and privacy first, while enter, expel, join and leave carry
 * a change out without checking rights. A change of status is followed by a log entry and a group
 * update, and where it calls for one, by a service message sent through the account's mail;
 * channels get no such message. The viewer's own coming and going is also handed to the account,
 * which looks after the chat itself.
 */
import { invalid, tooManyRequests } from '../refusal';
import type { Td } from '../td';
import type { Account } from '.';
import type { Chat } from './chats';
import { type Group, groupUpdate, MAX_BASIC_GROUP_MEMBERS } from './groups';
import { hasRight, isInside, left, member, type Right } from './rights';

/** How many memberships an account may change within a minute. */
const CHANGES_PER_PERIOD = 200;
const PERIOD_MS = 60_000;

/** Joining, leaving, and the rights of members in groups. */
export class Membership {
  /**
   * While this is set, the viewer cannot bring outsiders into a group, and mail lets them write
   * only to people they already know.
   */
  isRestrictedForSpam = false;
  /** When the latest changes were made, oldest first. */
  private readonly changes: number[] = [];

  constructor(private readonly account: Account) {}

  /**
   * Adds people on the viewer's behalf, and returns those whose privacy settings
   * prevent it. When it throws, nobody was added.
   */
  add(chat: Chat, userIds: number[]): Td.failedToAddMember[] {
    const group = groupOf(chat);
    const { viewerId, people } = this.account;
    for (const userId of userIds) people.get(userId);
    if (group.upgradedToId) throw invalid('Chat is deactivated');
    if (!this.mayInvite(chat)) {
      const kind = group.kind === 'basicGroup' ? 'group' : 'supergroup';
      throw invalid(`Not enough rights to invite members to the ${kind} chat`);
    }
    if (this.isRestrictedForSpam) throw invalid('PEER_FLOOD');
    // The whole request counts, with duplicates and people already inside: [5, 5, 7] makes three
    // changes.
    this.countChanges(userIds.length);
    // Each person is handled once, and those already inside are dropped: for [5, 5, 7] with 7 in
    // the group, only 5 is left.
    const outsiders = [...new Set(userIds)].filter((userId) => !isInside(group.statusOf(userId)));
    // Only a basic group refuses when nobody is left to add; the other kinds go on and return an
    // empty list.
    if (group.kind === 'basicGroup' && outsiders.length === 0) throw invalid('USER_ALREADY_PARTICIPANT');
    // Everybody is checked before anybody enters. In a single loop, a refusal halfway would leave
    // some people already added.
    for (const userId of outsiders) this.requireAddable(group, userId);
    for (const userId of outsiders) if (!people.isReluctant(userId)) this.enter(chat, userId, viewerId);
    return outsiders.filter((userId) => people.isReluctant(userId)).map(refusedBy);
  }

  private requireAddable(group: Group, userId: number): void {
    const { people } = this.account;
    // Somebody who was never in the group, or was expelled, has no entry here; somebody who left
    // or was banned has one.
    const before = group.members.get(userId);
    if (before?.status._ === 'chatMemberStatusBanned') throw invalid('USER_KICKED');
    // These people will be returned as failures instead of being added, so the remaining
    // conditions do not matter. A ban comes first and still refuses the whole request.
    if (people.isReluctant(userId)) return;
    // people who have left can return only by a link, or be added by a mutual contact
    if (before && !people.get(userId).is_mutual_contact) throw invalid('USER_NOT_MUTUAL_CONTACT');
    if (group.kind === 'basicGroup' && group.memberCount >= MAX_BASIC_GROUP_MEMBERS)
      throw invalid('USERS_TOO_MUCH');
  }

  /** Adds somebody to the group on behalf of the inviter, without checking rights. */
  enter(chat: Chat, userId: number, inviterId: number): void {
    const group = groupOf(chat);
    // The status has to be set first, since the group update sent by changed is built from the
    // group as it stands.
    group.setStatus(userId, member, this.account.now(), inviterId);
    if (userId === this.account.viewerId) this.account.enter(chat);
    this.changed(group, inviterId, { _: 'chatEventMemberInvited', user_id: userId, status: member });
    if (group.kind !== 'channel') {
      this.report(chat, inviterId, { _: 'messageChatAddMembers', member_user_ids: [userId] });
    }
  }

  /** Removes somebody, who can then be added again, unlike somebody who has left. */
  expel(chat: Chat, userId: number, actorId: number): void {
    const group = groupOf(chat);
    // When the viewer is the one removed, the account does the whole work of leaving.
    if (userId === this.account.viewerId) {
      this.account.leave(chat);
      return;
    }
    // Read before the entry is deleted; the log and the service message both need the old status.
    const before = group.statusOf(userId);
    // Deletes the entry instead of marking the person as having left. With no entry,
    // requireAddable asks for no mutual contact later on.
    group.members.delete(userId);
    const member_id: Td.MessageSender = { _: 'messageSenderUser', user_id: userId };
    this.changed(group, actorId, {
      _: 'chatEventMemberRestricted',
      member_id,
      old_status: before,
      new_status: left,
    });
    // Lifting a ban also passes through here, and since nobody leaves the group then, no message
    // appears.
    if (isInside(before) && group.kind !== 'channel') {
      this.report(chat, actorId, { _: 'messageChatDeleteMember', user_id: userId });
    }
  }

  /** Changes somebody's status in the chat, on the viewer's behalf. */
  change(chat: Chat, userId: number, status: Td.ChatMemberStatus): void {
    const { account } = this;
    const group = groupOf(chat);
    const { viewerId } = account;
    if (group.upgradedToId) throw invalid('Chat is deactivated');
    if (userId === viewerId && status._ === 'chatMemberStatusCreator' && group.status._ === status._) {
      group.setStatus(userId, status, account.now()); // an owner chooses whether to be anonymous
      account.tellGroup(group);
      return;
    }
    // For oneself, any status outside the group means leaving; rights and limits do not apply to
    // it.
    if (userId === viewerId) {
      if (isInside(status)) throw invalid("Can't change own status");
      account.leave(chat);
      return;
    }
    account.people.get(userId);
    const before = group.statusOf(userId);
    const wasInside = isInside(before);
    // Comes before the counting, so an attempt without the needed rights does not use up the
    // limit.
    this.requireAuthority(group, before, status);
    this.countChanges(1);
    // In a basic group somebody who is not a member can be neither banned nor removed.
    if (!wasInside && !isInside(status) && group.kind === 'basicGroup') throw invalid('USER_NOT_PARTICIPANT');
    if (!wasInside && isInside(status) && this.isRestrictedForSpam) throw invalid('PEER_FLOOD');
    if (!wasInside && isInside(status) && account.people.isReluctant(userId))
      throw invalid('USER_PRIVACY_RESTRICTED');
    // Nothing would change, so nothing is logged. A banned person does not stop here: they go on
    // to expel, which lifts the ban by deleting their entry.
    if (!wasInside && status._ === 'chatMemberStatusLeft' && before._ === 'chatMemberStatusLeft') return;
    if (status._ === 'chatMemberStatusLeft') {
      this.expel(chat, userId, viewerId);
      return;
    }
    group.setStatus(userId, status, account.now(), viewerId);
    // Giving, changing and taking away administrator rights are all logged as a promotion; bans
    // and restrictions are logged as a restriction.
    const action: Td.ChatEventAction =
      status._ === 'chatMemberStatusAdministrator' || before._ === 'chatMemberStatusAdministrator'
        ? { _: 'chatEventMemberPromoted', user_id: userId, old_status: before, new_status: status }
        : {
            _: 'chatEventMemberRestricted',
            member_id: { _: 'messageSenderUser', user_id: userId },
            old_status: before,
            new_status: status,
          };
    this.changed(group, viewerId, action);
    // Banning somebody who was already outside leaves no message in the chat.
    if (wasInside && !isInside(status) && group.kind !== 'channel') {
      this.report(chat, viewerId, { _: 'messageChatDeleteMember', user_id: userId });
    }
  }

  /** Somebody joins by a link, or by the group's public name. */
  join(chat: Chat, userId: number, invite_link?: Td.chatInviteLink): void {
    // The person who joins is also recorded as the one who acted, and no inviter is stored.
    const group = groupOf(chat);
    group.setStatus(userId, member, this.account.now());
    if (userId === this.account.viewerId) this.account.enter(chat);
    this.changed(
      group,
      userId,
      invite_link
        ? { _: 'chatEventMemberJoinedByInviteLink', invite_link, via_chat_folder_invite_link: false }
        : { _: 'chatEventMemberJoined' },
    );
    if (group.kind !== 'channel') this.report(chat, userId, { _: 'messageChatJoinByLink' });
  }

  /** Somebody other than the viewer leaves. */
  leave(chat: Chat, userId: number): void {
    const group = groupOf(chat);
    // The entry is kept with the status of having left, unlike in expel, so adding the person
    // again requires a mutual contact.
    group.setStatus(userId, left, this.account.now());
    this.changed(group, userId, { _: 'chatEventMemberLeft' });
    if (group.kind !== 'channel')
      this.report(chat, userId, { _: 'messageChatDeleteMember', user_id: userId });
  }

  mayInvite({ group, record }: Chat): boolean {
    if (!group) return false;
    // The right to invite is enough in any group. Without it, plain members of a group may invite
    // when the chat's permissions allow it, but subscribers of a channel may not.
    if (hasRight(group.status, 'can_invite_users')) return true;
    return group.kind !== 'channel' && isInside(group.status) && record.permissions.can_invite_users;
  }

  private requireAuthority(group: Group, before: Td.ChatMemberStatus, status: Td.ChatMemberStatus): void {
    const { status: own } = group;
    if (!isInside(own)) throw invalid('Have no access to the chat');
    // An owner cannot be changed through this path, and nobody can be made one.
    if (before._ === 'chatMemberStatusCreator' || status._ === 'chatMemberStatusCreator') {
      throw invalid(group.kind === 'basicGroup' ? "Can't remove chat owner" : 'USER_CREATOR');
    }
    // Taking the role away counts as well, so it needs the right to promote, not the right to
    // restrict.
    const isPromotion =
      status._ === 'chatMemberStatusAdministrator' || before._ === 'chatMemberStatusAdministrator';
    if (isPromotion) {
      if (!hasRight(own, 'can_promote_members')) throw invalid('CHAT_ADMIN_REQUIRED');
      const isForeign = before._ === 'chatMemberStatusAdministrator' && !before.can_be_edited;
      // The owner skips the two checks below and may change administrators appointed by others.
      if (own._ === 'chatMemberStatusCreator') return;
      if (isForeign) throw invalid('USER_ADMIN_INVALID');
      const rights = status._ === 'chatMemberStatusAdministrator' ? status.rights : {};
      // Only rights set to true are compared with the viewer's own, which also drops the type name
      // that stands among the entries. An administrator can thus give no right they lack. When the
      // role is taken away the list is empty and the check passes.
      const given = Object.entries(rights).filter(([, isGiven]) => isGiven === true);
      if (!given.every(([right]) => hasRight(own, right as Right))) throw invalid('RIGHT_FORBIDDEN');
    } else if (!hasRight(own, 'can_restrict_members')) {
      throw invalid('CHAT_ADMIN_REQUIRED');
    }
  }

  private countChanges(count: number): void {
    const now = this.account.clock.now();
    // The times are in order, so removing from the front until one is younger than a minute drops
    // all the old ones.
    while (this.changes.length > 0 && this.changes[0]! <= now - PERIOD_MS) this.changes.shift();
    if (this.changes.length >= CHANGES_PER_PERIOD) {
      // The wait lasts until the oldest change is a minute old: if it was made 45 seconds ago, 15
      // seconds remain.
      throw tooManyRequests((this.changes[0]! + PERIOD_MS - now) / 1000);
    }
    this.changes.push(...Array<number>(count).fill(now));
  }

  /**
   * Call this after the status has been changed, because the update shows the group as it is at
   * that moment.
   */
  private changed(group: Group, actorId: number, action: Td.ChatEventAction): void {
    group.log(actorId, this.account.now(), action);
    this.account.emit(groupUpdate(group));
  }

  /**
   * The message goes through the normal way of receiving, so somebody else's action raises the
   * unread count and the viewer's own does not.
   */
  private report(chat: Chat, userId: number, content: Td.MessageContent): void {
    this.account.mail.receive(chat, { content, sender: { _: 'messageSenderUser', user_id: userId } });
  }
}

/** The group behind a chat; refuses private chats. */
export function groupOf({ group }: Chat): Group {
  // Callers can rely on a group being returned; a private chat ends in this refusal.
  if (!group) throw invalid('The chat is not a group chat');
  return group;
}

const refusedBy = (user_id: number): Td.failedToAddMember => ({
  _: 'failedToAddMember',
  user_id,
  premium_would_allow_invite: false,
  premium_required_to_send_messages: false,
});
