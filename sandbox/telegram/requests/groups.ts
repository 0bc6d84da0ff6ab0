/*
 * Creates groups and channels, upgrades basic groups, and handles chat photos, reactions,
 * auto-delete times, username checks, deletion and reports. Creation and some of the changes also
 * put a service message from the user into the chat through account.mail, besides any log entry or
 * update. Handlers check rights before they touch the record, and they take the old value first
 * where the log needs it. The reports need no stored state: the client sends the chosen option
 * back.
 */
import { photoInfo } from '../account/chats';
import { groupOf } from '../account/membership';
import { isInside } from '../account/rights';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const MAX_TITLE_LENGTH = 128;
/** How many public groups and channels an account may own. */
const MAX_PUBLIC_CHATS = 10;
/**
 * Needs at least 5 characters, so a username missing from a request, which becomes '', counts as
 * invalid.
 */
const usernamePattern = /^[a-z]\w{3,30}[a-z\d]$/i;

/**
 * The blank check comes last, so a missing title and one made of spaces are refused alike, while a
 * long one is cut to 128 characters.
 */
const titleOf = (title = '') => {
  const trimmed = title.trim().slice(0, MAX_TITLE_LENGTH);
  if (trimmed === '') throw invalid("Title can't be empty");
  return trimmed;
};

/** The uploaded picture as the two sizes of a chat photo. */
export function toChatPhoto(
  { account }: Device,
  input: Td.InputChatPhoto$Input | null | undefined,
): { small: Td.file; big: Td.file } | undefined {
  // No input is not an error: setChatPhoto takes the undefined as removal of the photo.
  if (!input) return undefined;
  if (input._ !== 'inputChatPhotoStatic') throw invalid('Only static photos are supported by the sandbox');
  const file = account.files.keepPhoto(input.photo);
  // One stored file serves as both sizes; no smaller picture is made.
  return { small: file, big: file };
}

export const groupRequests = {
  createNewBasicGroupChat({ user_ids = [], title, message_auto_delete_time = 0 }, device) {
    const { account } = device;
    const name = titleOf(title);
    // Users who are reluctant to be added do not stop the creation. With user_ids [5, 6, 7] and 6
    // reluctant, the group is founded with [5, 7] and 6 is returned as failed.
    const refused = user_ids.filter((id) => account.people.isReluctant(device.user(id).id));
    const members = user_ids.filter((id) => !refused.includes(id));
    const chat = account.found('basicGroup', name, members);
    chat.record.message_auto_delete_time = message_auto_delete_time;
    // The service message names just the members who were really added, so it agrees with the
    // group's member list.
    account.mail.receive(chat, {
      content: { _: 'messageBasicGroupChatCreate', title: name, member_user_ids: members },
      sender: { _: 'messageSenderUser', user_id: account.viewerId },
    });
    return {
      _: 'createdBasicGroupChat',
      chat_id: chat.id,
      failed_to_add_members: {
        _: 'failedToAddMembers',
        failed_to_add_members: refused.map((user_id) => ({
          _: 'failedToAddMember',
          user_id,
          premium_would_allow_invite: false,
          premium_required_to_send_messages: false,
        })),
      },
    };
  },

  createNewSupergroupChat(request, device) {
    const { account } = device;
    const {
      title,
      is_forum = false,
      is_channel = false,
      description = '',
      message_auto_delete_time = 0,
    } = request;
    const name = titleOf(title);
    const chat = account.found(is_channel ? 'channel' : 'supergroup', name, []);
    chat.record.message_auto_delete_time = message_auto_delete_time;
    chat.group!.description = description.trim();
    // A request for a channel that is also a forum is not refused; the forum part is dropped.
    chat.group!.switches.is_forum = is_forum && !is_channel;
    account.mail.receive(chat, {
      content: { _: 'messageSupergroupChatCreate', title: name },
      sender: { _: 'messageSenderUser', user_id: account.viewerId },
    });
    return device.briefing.chatObject(chat);
  },

  upgradeBasicGroupChatToSupergroupChat({ chat_id }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const { group } = chat;
    // Asking again is harmless: a chat that is already a supergroup is returned as it is.
    if (group?.kind === 'supergroup') return device.briefing.chatObject(chat);
    // Private chats, where group is undefined, and channels both stop here, so below this line the
    // group is known to be a basic one.
    if (group?.kind !== 'basicGroup') throw invalid("Can't convert the chat to a supergroup");
    // A basic group that was upgraded before leads to its existing supergroup instead of a second
    // one. This comes before the ownership check, so it holds for members who are not the creator
    // too.
    if (group.upgradedToId) return device.briefing.chatObject(account.upgradedChat(group));
    if (group.status._ !== 'chatMemberStatusCreator') throw invalid('Need creator rights in the chat');
    return device.briefing.chatObject(account.upgrade(chat));
  },

  setChatPhoto({ chat_id, photo }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    groupOf(chat).requireRight('can_change_info', 'Not enough rights to change chat photo');
    // Done before the record changes, so a refused kind of photo leaves the old one in place.
    const files = toChatPhoto(device, photo);
    // fullPhoto is asked by chat id, once before and once after the record is replaced. Moving
    // this line below the assignment would lose the old photo for the log.
    const old_photo = account.fullPhoto(chat.id);
    chat.record.photo = files && photoInfo(files);
    account.emit({ _: 'updateChatPhoto', chat_id: chat.id, photo: chat.record.photo });
    const changed = account.fullPhoto(chat.id);
    account.log(chat.group, { _: 'chatEventPhotoChanged', old_photo, new_photo: changed });
    // The second reading decides the message: with a photo present it tells of a change, without
    // one of a deletion.
    account.mail.receive(chat, {
      content: changed ? { _: 'messageChatChangePhoto', photo: changed } : { _: 'messageChatDeletePhoto' },
      sender: { _: 'messageSenderUser', user_id: account.viewerId },
    });
    return ok;
  },

  setChatAvailableReactions({ chat_id, available_reactions }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const group = groupOf(chat);
    group.requireRight('can_change_info', 'Not enough rights to change chat available reactions');
    if (!available_reactions) throw invalid('Available reactions must be non-empty');
    // Kept aside because, unlike in most handlers here, the record is overwritten before the log
    // entry is built.
    const before = chat.record.available_reactions;
    chat.record.available_reactions = available_reactions as Td.ChatAvailableReactions;
    account.log(group, {
      _: 'chatEventAvailableReactionsChanged',
      old_available_reactions: before,
      new_available_reactions: chat.record.available_reactions,
    });
    account.emit({
      _: 'updateChatAvailableReactions',
      chat_id: chat.id,
      available_reactions: chat.record.available_reactions,
    });
    return ok;
  },

  setChatMessageAutoDeleteTime({ chat_id, message_auto_delete_time = 0 }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    // A private chat has no group, so the check is skipped there and either side may set the time.
    chat.group?.requireRight(
      'can_change_info',
      'Not enough rights to set message auto-delete time in the chat',
    );
    // Without this, repeating the present time would add another service message to the chat.
    if (chat.record.message_auto_delete_time === message_auto_delete_time) return ok;
    account.log(chat.group, {
      _: 'chatEventMessageAutoDeleteTimeChanged',
      old_message_auto_delete_time: chat.record.message_auto_delete_time,
      new_message_auto_delete_time: message_auto_delete_time,
    });
    chat.record.message_auto_delete_time = message_auto_delete_time;
    account.emit({ _: 'updateChatMessageAutoDeleteTime', chat_id: chat.id, message_auto_delete_time });
    account.mail.receive(chat, {
      content: { _: 'messageChatSetMessageAutoDeleteTime', message_auto_delete_time, from_user_id: 0 },
      sender: { _: 'messageSenderUser', user_id: account.viewerId },
    });
    return ok;
  },

  checkChatUsername({ chat_id, username = '' }, device) {
    const { account } = device;
    const own = [...account.groups.all()].filter((it) => it.isPublic && it.creatorId === account.viewerId);
    const current = account.chats.find(chat_id ?? 0)?.group;
    // The answers are tried in a fixed order: bad form, then occupied, then too many public chats.
    // When several apply, the client hears of the first.
    if (!usernamePattern.test(username)) return { _: 'checkChatUsernameResultUsernameInvalid' };
    const holder = account.publicity.find(username);
    // A name held by the very chat asked about is fine, so checking a chat's own current username
    // gives ok.
    if (holder !== undefined && holder !== chat_id) return { _: 'checkChatUsernameResultUsernameOccupied' };
    // A chat that is already public adds nothing to the count. With 10 public chats, one of them
    // can still change its name, but a private one cannot become public.
    if (!current?.isPublic && own.length >= MAX_PUBLIC_CHATS)
      return { _: 'checkChatUsernameResultPublicChatsTooMany' };
    return { _: 'checkChatUsernameResultOk' };
  },

  deleteChat({ chat_id }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const { group } = chat;
    // The ownership rule concerns groups alone; a private chat has no group and passes.
    if (group && group.status._ !== 'chatMemberStatusCreator')
      throw invalid('Not enough rights to delete the chat');
    account.mail.clear(chat);
    account.leave(chat);
    return ok;
  },

  deleteChatHistory({ chat_id, remove_from_chat_list = false, revoke = false }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const { group } = chat;
    // Basic groups and private chats pass with any combination. In supergroups and channels,
    // revoke is refused outright, and clearing just for oneself is refused when the chat is
    // public.
    if (group && group.kind !== 'basicGroup' && (revoke || group.isPublic)) {
      throw invalid(
        revoke ? "Can't delete history for all users" : "Can't delete chat history in a public supergroup",
      );
    }
    // Both refusals stand before the clear, so a refused request deletes no messages.
    if (remove_from_chat_list && group && isInside(group.status)) throw invalid('Chat must be left first');
    account.mail.clear(chat);
    if (remove_from_chat_list) account.leave(chat);
    return ok;
  },

  reportChat({ chat_id, option_id = '', text = '' }, device) {
    device.chat(chat_id);
    // Reporting takes up to three calls: without an option the client gets the list, with one it
    // gets ok, and with the last option it must call again with a text.
    if (option_id === '') {
      return {
        _: 'reportChatResultOptionRequired',
        title: 'What is wrong with this chat?',
        options: reportOptions,
      };
    }
    // The option that needs a text is recognised by its place, so it has to stay last in
    // reportOptions.
    const isOther = option_id === reportOptions.at(-1)!.id;
    return isOther && text === ''
      ? { _: 'reportChatResultTextRequired', option_id, is_optional: false }
      : { _: 'reportChatResultOk' };
  },
} satisfies Handlers;

/**
 * Being a const below its user is fine, since the handler reads it when a request arrives, after
 * the module has loaded. The ids are the texts in base64, "Spam" becoming "U3BhbQ==", so they stay
 * the same between calls without being stored.
 */
const reportOptions = ['Spam', 'Violence', 'Scam', 'Something else'].map(
  (text): Td.reportOption => ({
    _: 'reportOption',
    id: Buffer.from(text).toString('base64'),
    text,
  }),
);
