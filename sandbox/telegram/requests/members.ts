/*
 * Lists, adds, changes and tags members, moves ownership and reads a group's event log. Members
 * live in each group's Map of user id to member, which also keeps entries for people who are not
 * inside, so code here tests the status rather than mere presence. The two listing requests share
 * findMembers for the selection and page for the cut. Changes of status are put into full form by
 * toStatus and handed to account.membership, while a transfer of ownership sets both statuses
 * itself.
 */
import type { Account } from '../account';
import { memberObject } from '../account/full-info';
import type { Group, Member } from '../account/groups';
import { groupOf } from '../account/membership';
import { creator, hasRight, isInside, toPermissions, usualRights } from '../account/rights';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Telegram } from '../telegram';
import { type Handlers, ok } from './handlers';

const MAX_PAGE_SIZE = 200;

type Entry = [id: number, member: Member];
type Filter = 'recent' | 'administrators' | 'contacts' | 'restricted' | 'banned' | 'bots';

/** The filters' names in the two requests for members. */
const filterNames: Record<string, Filter> = {
  supergroupMembersFilterRecent: 'recent',
  supergroupMembersFilterSearch: 'recent',
  supergroupMembersFilterMention: 'recent',
  supergroupMembersFilterContacts: 'contacts',
  supergroupMembersFilterAdministrators: 'administrators',
  supergroupMembersFilterRestricted: 'restricted',
  supergroupMembersFilterBanned: 'banned',
  supergroupMembersFilterBots: 'bots',
  chatMembersFilterMembers: 'recent',
  chatMembersFilterMention: 'recent',
  chatMembersFilterContacts: 'contacts',
  chatMembersFilterAdministrators: 'administrators',
  chatMembersFilterRestricted: 'restricted',
  chatMembersFilterBanned: 'banned',
  chatMembersFilterBots: 'bots',
};

/**
 * Lists of restricted or banned people, and any list of a channel, need an administrator; the
 * user's own standing is read from group.status. The result keeps the order of the members Map, so
 * offsets stay meaningful between calls while the members do not change.
 */
function findMembers(account: Account, group: Group, filter: Filter, query: string): Entry[] {
  const { people } = account;
  const isAdministrator = hasRight(group.status, 'can_manage_chat');
  const isSecret = filter === 'restricted' || filter === 'banned' || group.kind === 'channel';
  if (isSecret && !isAdministrator) throw invalid('CHAT_ADMIN_REQUIRED');
  // Contacts and bots must also be inside the group, while restricted and banned look at the
  // status alone and so include people who are no longer members.
  const tests: Record<Filter, (entry: Entry) => boolean> = {
    recent: ([, { status }]) => isInside(status),
    administrators: ([, { status }]) => hasRight(status, 'can_manage_chat'),
    contacts: ([id, { status }]) => isInside(status) && people.contactIds.has(id),
    restricted: ([, { status }]) => status._ === 'chatMemberStatusRestricted',
    banned: ([, { status }]) => status._ === 'chatMemberStatusBanned',
    bots: ([id, { status }]) => isInside(status) && people.isBot(id),
  };
  return [...group.members].filter(tests[filter]).filter(([id]) => people.isCalled(id, query));
}

/** Every page in the middle of a list is one short, as if Telegram could not describe that member. */
function page(entries: Entry[], offset: number, limit: number): Td.chatMembers {
  // With 10 entries, offset 0 and limit 4 end at 4, so 3 members are returned with a total of 10.
  // Offset 8 ends at 12, past the list, and returns the last 2 in full.
  const end = offset + Math.min(limit, MAX_PAGE_SIZE);
  // Math.max keeps a middle page from being empty: limit 1 at offset 0 gives one member, not none.
  // A page shorter than the limit is therefore no sign of the end; a client has to compare with
  // total_count.
  const members = entries.slice(offset, end < entries.length ? Math.max(offset + 1, end - 1) : end);
  return {
    _: 'chatMembers',
    total_count: entries.length,
    members: members.map(([id, it]) => memberObject(id, it)),
  };
}

/**
 * A chat as sender is refused just like a missing one, because members here are users. A sender
 * without an id gives 0.
 */
const userIdOf = (sender: Td.MessageSender$Input | undefined): number => {
  if (sender?._ !== 'messageSenderUser') throw invalid('Member identifier must be non-empty');
  return sender.user_id ?? 0;
};

/** The complete status for the one in a request. */
function toStatus(input: Td.ChatMemberStatus$Input | undefined): Td.ChatMemberStatus {
  if (!input) throw invalid('Chat member status must be non-empty');
  if (input._ === 'chatMemberStatusAdministrator') {
    // Starts from a full set with the names of usualRights, all false except can_manage_chat, so
    // rights left out of a request are stored as false instead of being missing.
    const none = Object.fromEntries(
      Object.keys(usualRights).map((name) => [name, name === 'can_manage_chat']),
    ) as unknown as Td.chatAdministratorRights;
    // The order of the spreads matters: the request overrides the defaults, and the last two
    // fields override the request. An administrator thus keeps can_manage_chat even if the request
    // says false, which matters because that right is how administrators are recognised here.
    const rights = { ...none, ...input.rights, _: 'chatAdministratorRights', can_manage_chat: true } as const;
    return { _: 'chatMemberStatusAdministrator', can_be_edited: true, rights };
  }
  if (input._ === 'chatMemberStatusRestricted') {
    const { is_member = true, restricted_until_date = 0, permissions } = input;
    return {
      _: 'chatMemberStatusRestricted',
      is_member,
      restricted_until_date,
      permissions: toPermissions(permissions),
    };
  }
  if (input._ === 'chatMemberStatusBanned') {
    return { _: 'chatMemberStatusBanned', banned_until_date: input.banned_until_date ?? 0 };
  }
  if (input._ === 'chatMemberStatusMember') return { _: 'chatMemberStatusMember', member_until_date: 0 };
  if (input._ === 'chatMemberStatusCreator') return { ...creator, is_anonymous: input.is_anonymous ?? false };
  // Whatever was not matched above counts as having left.
  return { _: 'chatMemberStatusLeft' };
}

const failures = (failed: Td.failedToAddMember[]): Td.failedToAddMembers => ({
  _: 'failedToAddMembers',
  failed_to_add_members: failed,
});

/**
 * The password is asked for first, then the waiting time. Times are in milliseconds and the answer
 * in seconds, rounded up: 1500 ms left gives a retry_after of 2, so the client does not return too
 * early. Without a set delay, until is 0, the difference is not positive and the answer is ok.
 */
function whetherOwnershipMoves(telegram: Telegram, userId: number): Td.CanTransferOwnershipResult {
  if (!telegram.passwordOf(userId)) return { _: 'canTransferOwnershipResultPasswordNeeded' };
  const { tooNew, until } = telegram.ownershipDelay ?? { tooNew: 'session', until: 0 };
  const retry_after = Math.ceil((until - telegram.clock.now()) / 1000);
  if (retry_after <= 0) return { _: 'canTransferOwnershipResultOk' };
  return tooNew === 'session'
    ? { _: 'canTransferOwnershipResultSessionTooFresh', retry_after }
    : { _: 'canTransferOwnershipResultPasswordTooFresh', retry_after };
}

export const memberRequests = {
  getChatMember({ chat_id, member_id }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const userId = device.user(userIdOf(member_id)).id;
    const group = chat.group;
    // Stands for a user of whom the group has no record, so the answer is a member who has left
    // and not an error.
    const outsider: Member = { status: { _: 'chatMemberStatusLeft' }, inviterId: 0, joinedDate: 0, tag: '' };
    // In a private chat the chat's id is the other user's id, so just that user and the account's
    // own user count as members.
    if (!group) {
      const isHere = userId === chat.id || userId === account.viewerId;
      const status: Td.ChatMemberStatus = isHere
        ? { _: 'chatMemberStatusMember', member_until_date: 0 }
        : outsider.status;
      return memberObject(userId, { ...outsider, status });
    }
    return memberObject(userId, group.members.get(userId) ?? outsider);
  },

  getSupergroupMembers({ supergroup_id, filter, offset = 0, limit = 0 }, { account }) {
    const group = account.groups.supergroup(supergroup_id);
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // Not all filters carry a query, hence the test for the field before it is read.
    const query = filter && 'query' in filter ? (filter.query ?? '') : '';
    // The ! promises that the filter is in filterNames. A new filter type has to be added there,
    // or the lookup in findMembers finds no test and the filtering throws.
    const kind = filterNames[filter?._ ?? 'supergroupMembersFilterRecent']!;
    return page(findMembers(account, group, kind, query), offset, limit);
  },

  searchChatMembers({ chat_id, query = '', limit = 0, filter }, device) {
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    const group = groupOf(device.chat(chat_id));
    const kind = filterNames[filter?._ ?? 'chatMembersFilterMembers']!;
    // This request has no offset, so it gives the first page; as elsewhere, that page is one short
    // if more members follow.
    return page(findMembers(device.account, group, kind, query), 0, limit);
  },

  getChatAdministrators({ chat_id }, device) {
    const group = groupOf(device.chat(chat_id));
    const administrators = [...group.members].filter(([, { status }]) => hasRight(status, 'can_manage_chat'));
    return {
      _: 'chatAdministrators',
      administrators: administrators.map(([user_id, { status, tag }]) => ({
        _: 'chatAdministrator',
        user_id,
        custom_title: tag,
        is_owner: status._ === 'chatMemberStatusCreator',
      })),
    };
  },

  addChatMember({ chat_id, user_id = 0, forward_limit = 0 }, device) {
    if (forward_limit < 0) throw invalid("Can't forward negative number of messages");
    return failures(device.account.membership.add(device.chat(chat_id), [device.user(user_id).id]));
  },

  addChatMembers({ chat_id, user_ids = [] }, device) {
    const chat = device.chat(chat_id);
    // Exactly one user is accepted for a basic group, so an empty list is refused with the same
    // words as a long one.
    if (groupOf(chat).kind === 'basicGroup' && user_ids.length !== 1) {
      throw invalid("Can't add many members at once to a basic group chat");
    }
    // All ids are looked up before the first is added, so an error in the lookup adds nobody.
    const userIds = user_ids.map((id) => device.user(id).id);
    return failures(device.account.membership.add(chat, userIds));
  },

  setChatMemberStatus({ chat_id, member_id, status }, device) {
    const { account } = device;
    // The arguments are worked out from left to right before the call, so a bad chat, user or
    // status is refused before any membership changes.
    account.membership.change(device.chat(chat_id), device.user(userIdOf(member_id)).id, toStatus(status));
    return ok;
  },

  setChatMemberTag({ chat_id, user_id = 0, tag = '' }, device) {
    const { account } = device;
    const group = groupOf(device.chat(chat_id));
    const member = group.members.get(user_id);
    // Having an entry is not enough, since those who left or were banned can have one too.
    if (!member || !isInside(member.status)) throw invalid('USER_NOT_PARTICIPANT');
    // Users may set their own tag without any right; the right is needed for the tags of others.
    if (user_id !== account.viewerId) group.requireRight('can_manage_tags', 'CHAT_ADMIN_REQUIRED');
    // This property leaves out digits and "#", which the broader Emoji property would match, so a
    // tag such as "Team 7" passes.
    if (/\p{Extended_Pictographic}/u.test(tag)) throw invalid('ADMIN_RANK_EMOJI_NOT_ALLOWED');
    account.log(group, {
      _: 'chatEventMemberTagChanged',
      user_id,
      old_tag: member.tag,
      new_tag: tag,
    });
    member.tag = tag;
    return ok;
  },

  canTransferOwnership: (_request, { telegram, account }) =>
    whetherOwnershipMoves(telegram, account.viewerId),

  /** Telegram's own choice: here the administrator, or else the member, who has been there longest. */
  getChatOwnerAfterLeaving({ chat_id }, device) {
    const { account } = device;
    const group = groupOf(device.chat(chat_id));
    if (group.kind === 'basicGroup') throw invalid("Can't get owner after leaving of a basic group chat");
    if (group.status._ !== 'chatMemberStatusCreator') throw invalid('CHAT_ADMIN_REQUIRED');
    // Bots and the present owner cannot inherit. If nobody is left, heir is undefined and the
    // request fails below.
    const [heir] = [...group.members]
      .filter(([id, { status }]) => id !== account.viewerId && isInside(status) && !account.people.isBot(id))
      .sort(([, a], [, b]) => {
        // Administrators rank 0 and others 1, and the date decides just between equal ranks. An
        // administrator who joined at 500 thus comes before a plain member who joined at 100, as 0
        // - 1 is negative.
        const rank = (it: Member) => Number(!hasRight(it.status, 'can_manage_chat'));
        return rank(a) - rank(b) || a.joinedDate - b.joinedDate;
      });
    if (!heir) throw invalid('USER_NOT_FOUND');
    return device.user(heir[0]);
  },

  transferChatOwnership({ chat_id, user_id = 0, password = '' }, device) {
    const { account } = device;
    const group = groupOf(device.chat(chat_id));
    if (group.status._ !== 'chatMemberStatusCreator')
      throw invalid('Not enough rights to transfer chat ownership');
    const secret = device.telegram.passwordOf(account.viewerId);
    if (!secret) throw invalid('PASSWORD_MISSING');
    if (password !== secret.text) throw invalid('PASSWORD_HASH_INVALID');
    const result = whetherOwnershipMoves(device.telegram, account.viewerId);
    // Just the two answers that ask for a wait carry retry_after. The one that asks for a password
    // cannot come up, since its absence was refused above. A session with 2 seconds to wait gives
    // SESSION_TOO_FRESH_2.
    if ('retry_after' in result) {
      const cause = result._ === 'canTransferOwnershipResultSessionTooFresh' ? 'SESSION' : 'PASSWORD';
      throw invalid(`${cause}_TOO_FRESH_${result.retry_after}`);
    }
    if (account.people.isBot(user_id)) throw invalid('User is a bot');
    if (!isInside(group.statusOf(user_id))) throw invalid('USER_NOT_PARTICIPANT');
    // All refusals lie above this line, so a failed transfer changes neither person. The two calls
    // belong together: one makes the new owner, the other turns the former one into an
    // administrator, and the group is told after both.
    group.setStatus(user_id, creator, account.now());
    group.setStatus(
      account.viewerId,
      { _: 'chatMemberStatusAdministrator', can_be_edited: false, rights: usualRights },
      account.now(),
    );
    account.tellGroup(group);
    return ok;
  },

  getChatEventLog({ chat_id, query = '', from_event_id = 0, limit = 0, filters, user_ids = [] }, device) {
    const group = groupOf(device.chat(chat_id));
    group.requireRight('can_manage_chat', 'CHAT_ADMIN_REQUIRED');
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // Event ids are compared as BigInt, so that large ones stay exact and 9 comes before 10, which
    // text would reverse. 0 means to start at the newest event.
    const below = BigInt(from_event_id);
    const wanted = query.trim().toLowerCase();
    // The copy is needed because reverse works in place and would turn round the group's own log.
    const events = [...group.events]
      .reverse()
      .filter(({ id }) => below === 0n || BigInt(id) < below)
      .filter(({ member_id }) => user_ids.length === 0 || user_ids.includes(userIdOf(member_id)))
      .filter(({ action }) => wanted === '' || JSON.stringify(action).toLowerCase().includes(wanted))
      .filter(({ action }) => !filters || isWanted(action, filters));
    // The limit is applied after the filters, so a page holds as many matching events as there
    // are, up to the limit. As from_event_id itself is left out, a client can pass the last id it
    // got to fetch the next page.
    return { _: 'chatEvents', events: events.slice(0, limit) };
  },
} satisfies Handlers;

/**
 * The field of the log's filter that includes each kind of event; all others are changes of the chat itself.
 */
const eventFilters: [actions: RegExp, filter: Exclude<keyof Td.chatEventLogFilters$Input, '_'>][] = [
  [/MessageEdited/, 'message_edits'],
  [/MessageDeleted/, 'message_deletions'],
  [/Message(Un)?[Pp]inned/, 'message_pins'],
  [/MemberJoined/, 'member_joins'],
  [/MemberLeft/, 'member_leaves'],
  [/MemberInvited/, 'member_invites'],
  [/MemberPromoted/, 'member_promotions'],
  [/MemberRestricted/, 'member_restrictions'],
  [/InviteLink/, 'invite_link_changes'],
  [/VideoChat/, 'video_chat_changes'],
  [/Forum/, 'forum_changes'],
  [/Toggled|SlowMode|Permissions/, 'setting_changes'],
];

function isWanted({ _ }: Td.ChatEventAction, filters: Td.chatEventLogFilters$Input): boolean {
  // The first matching pattern wins, so the order of eventFilters matters: chatEventIsForumToggled
  // fits both Forum and Toggled and counts as forum_changes, as that row comes first.
  // chatEventMemberTagChanged fits none and falls under info_changes.
  const [, filter] = eventFilters.find(([actions]) => actions.test(_)) ?? [null, 'info_changes' as const];
  // A field missing from the filters counts as false, so a filter object shows just what it
  // switches on.
  return filters[filter] ?? false;
}
