/*
 * Serves single chats and the groups behind them: looking them up, opening, marking, joining and
 * leaving. Ids are resolved through the device or the account's groups before anything changes.
 * Chat objects are built by the device's briefing, whereas group objects come from the groups
 * themselves. Full info is both emitted as an update and returned.
 */
import { basicGroupFullInfo, supergroupFullInfo } from '../account/full-info';
import { invalid } from '../refusal';
import { type Handlers, ok } from './handlers';

/** The share of a group's people who are online at any time. */
const ONLINE_SHARE = 0.1;

export const chatRequests = {
  getChat: ({ chat_id }, device) => device.briefing.chatObject(device.chat(chat_id)),

  openChat({ chat_id }, device) {
    const chat = device.chat(chat_id);
    device.openChats.add(chat.id);
    // Private chats and channels get no online count.
    if (chat.group && chat.group.kind !== 'channel') {
      // Rounded up, so a group with members never shows zero: 25 members give 2.5 and thus 3
      // online.
      const online_member_count = Math.ceil(chat.group.memberCount * ONLINE_SHARE);
      device.tell({ _: 'updateChatOnlineMemberCount', chat_id: chat.id, online_member_count });
    }
    return ok;
  },

  closeChat({ chat_id }, device) {
    device.openChats.delete(device.chat(chat_id).id);
    return ok;
  },

  createPrivateChat({ user_id = 0 }, device) {
    // A private chat has the same id as its user, so the user's id opens it. Looking up the user
    // first is what justifies the assertion that there is a chat.
    return device.briefing.chatObject(device.account.chats.open(device.user(user_id).id)!);
  },

  createBasicGroupChat({ basic_group_id }, device) {
    // A group's own id differs from the id of its chat, so the chat is reached through the group.
    // Supergroups work the same way.
    const group = device.account.groups.basicGroup(basic_group_id);
    return device.briefing.chatObject(device.account.chats.open(group.chatId)!);
  },

  createSupergroupChat({ supergroup_id }, device) {
    const group = device.account.groups.supergroup(supergroup_id);
    return device.briefing.chatObject(device.account.chats.open(group.chatId)!);
  },

  getBasicGroup: ({ basic_group_id }, { account }) => account.groups.basicGroup(basic_group_id).basicGroup(),

  getBasicGroupFullInfo({ basic_group_id }, { account }) {
    const group = account.groups.basicGroup(basic_group_id);
    const basic_group_full_info = basicGroupFullInfo(account, group);
    account.emit({ _: 'updateBasicGroupFullInfo', basic_group_id: group.id, basic_group_full_info });
    return basic_group_full_info;
  },

  getSupergroup: ({ supergroup_id }, { account }) => account.groups.supergroup(supergroup_id).supergroup(),

  getSupergroupFullInfo({ supergroup_id }, { account }) {
    const group = account.groups.supergroup(supergroup_id);
    const supergroup_full_info = supergroupFullInfo(account, group);
    account.emit({ _: 'updateSupergroupFullInfo', supergroup_id: group.id, supergroup_full_info });
    return supergroup_full_info;
  },

  toggleChatIsMarkedAsUnread({ chat_id, is_marked_as_unread = false }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    // Without a change there is no update and the chat is not moved.
    if (chat.record.is_marked_as_unread === is_marked_as_unread) return ok;
    chat.record.is_marked_as_unread = is_marked_as_unread;
    account.emit({ _: 'updateChatIsMarkedAsUnread', chat_id: chat.id, is_marked_as_unread });
    account.chatMoved(chat);
    return ok;
  },

  joinChat({ chat_id }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const { group } = chat;
    if (!group) throw invalid("Can't join private chats");
    const status = group.status._;
    // The order matters: a ban must be refused before the next line, which treats every status
    // other than having left as nothing to do.
    if (status === 'chatMemberStatusBanned') throw invalid('CHANNEL_PRIVATE');
    if (status !== 'chatMemberStatusLeft') return ok;
    // A group that is not public can still be joined if it is linked to another chat.
    if (!group.isPublic && !group.linkedChatId) throw invalid('CHANNEL_PRIVATE');
    // Where joining needs approval, the refusal itself reports the request, and the viewer does
    // not become a member.
    if (group.switches.join_by_request) throw invalid('INVITE_REQUEST_SENT');
    account.membership.join(chat, account.viewerId);
    return ok;
  },

  leaveChat({ chat_id }, device) {
    const chat = device.chat(chat_id);
    if (!chat.group) throw invalid("Can't leave private chats");
    device.account.leave(chat);
    return ok;
  },
} satisfies Handlers;
