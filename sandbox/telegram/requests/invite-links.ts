/*
 * Lists, creates, revokes, previews and follows invite links, which are stored with their group in
 * inviteLinks. Managing links starts from a chat and needs the right to invite users. Previewing
 * and joining start from the link alone and search the groups for it. Revoking marks a link but
 * leaves it in the list, so it can still be listed while no longer opening the chat.
 */
import type { Account } from '../account';
import type { Chat } from '../account/chats';
import type { Group } from '../account/groups';
import { groupOf } from '../account/membership';
import { isInside } from '../account/rights';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Handlers } from './handlers';

/**
 * A revoked link and an unknown one give the same error, so the caller cannot tell them apart.
 */
function findLink({ groups }: Account, link = ''): { group: Group; found: Td.chatInviteLink } {
  for (const group of groups.all()) {
    const found = group.inviteLinks.find(({ invite_link }) => invite_link === link);
    if (found && !found.is_revoked) return { group, found };
  }
  throw invalid('INVITE_HASH_EXPIRED');
}

function manager(chat: Chat): Group {
  const group = groupOf(chat);
  group.requireRight('can_invite_users', 'Not enough rights to manage chat invite links');
  return group;
}

export const inviteLinkRequests = {
  getChatInviteLinks({ chat_id, creator_user_id = 0, is_revoked = false, limit = 0 }, device) {
    const group = manager(device.chat(chat_id));
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // The result is not used. The call stands before the filter so that the user's primary link
    // can be among the links that are read.
    group.primaryLink(device.account.viewerId);
    // The count is taken before the limit cuts the list: with 5 matching links and a limit of 2,
    // total_count is 5 and 2 links are returned. A creator_user_id of 0 matches links of any
    // creator.
    const links = group.inviteLinks.filter(
      (link) =>
        link.is_revoked === is_revoked && (!creator_user_id || link.creator_user_id === creator_user_id),
    );
    return { _: 'chatInviteLinks', total_count: links.length, invite_links: links.slice(0, limit) };
  },

  createChatInviteLink(request, device) {
    const { account } = device;
    const { name = '', expiration_date = 0, member_limit = 0, creates_join_request = false } = request;
    // Zero means no member limit, so it may be combined with join requests; any other number is
    // refused.
    if (creates_join_request && member_limit)
      throw invalid("Member limit can't be specified for links requiring administrator approval");
    return manager(device.chat(request.chat_id)).addLink({
      name,
      expiration_date,
      member_limit,
      creates_join_request,
      creator_user_id: account.viewerId,
      date: account.now(),
    });
  },

  revokeChatInviteLink({ chat_id, invite_link }, device) {
    const { account } = device;
    const group = manager(device.chat(chat_id));
    const link = group.inviteLinks.find((it) => it.invite_link === invite_link);
    if (!link) throw invalid('INVITE_HASH_EXPIRED');
    link.is_revoked = true;
    // The log gets a copy, so later changes to the live link do not alter the recorded event.
    account.log(group, { _: 'chatEventInviteLinkRevoked', invite_link: { ...link } });
    // a revoked lasting link is replaced at once
    const links = link.is_primary ? [link, group.primaryLink(link.creator_user_id)!] : [link];
    return { _: 'chatInviteLinks', total_count: links.length, invite_links: links };
  },

  checkChatInviteLink({ invite_link }, { account }) {
    const { group, found } = findLink(account, invite_link);
    const chat = account.chats.open(group.chatId)!;
    // The chat's id is given just to a user who is already inside; others see 0 along with the
    // title, photo and description. Whatever is not a channel is described as a supergroup.
    return {
      _: 'chatInviteLinkInfo',
      chat_id: isInside(group.status) ? chat.id : 0,
      accessible_for: 0,
      type: { _: group.kind === 'channel' ? 'inviteLinkChatTypeChannel' : 'inviteLinkChatTypeSupergroup' },
      title: group.title,
      photo: chat.record.photo,
      accent_color_id: chat.record.accent_color_id,
      description: group.description,
      member_count: group.memberCount,
      member_user_ids: group.writerIds(3),
      creates_join_request: found.creates_join_request,
      is_public: group.isPublic,
    };
  },

  joinChatByInviteLink({ invite_link }, device) {
    const { account } = device;
    const { group, found } = findLink(account, invite_link);
    const chat = account.chats.open(group.chatId)!;
    // Checked before the kind of link, so a member who follows an approval link hears that they
    // already take part.
    if (isInside(group.status)) throw invalid('USER_ALREADY_PARTICIPANT');
    // A link that needs approval ends in this error and does not make the user a member.
    if (found.creates_join_request) throw invalid('INVITE_REQUEST_SENT');
    // The membership gets its own copy of the link, so a later revocation, which changes the link
    // in place, does not reach it.
    account.membership.join(chat, account.viewerId, { ...found });
    return device.briefing.chatObject(chat);
  },
} satisfies Handlers;
