/*
 * Changes the settings of groups, supergroups and channels one at a time. A handler finds the
 * group, checks the user's right or ownership, tidies the new value, and in most cases answers ok
 * without a trace if nothing would change. Otherwise it writes the old and new values to the
 * group's event log, stores the new one and sends an update. The log entry has to be built before
 * the assignment, because it reads the old value from the same field.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Chat } from '../account/chats';
import { type Group, groupUpdate } from '../account/groups';
import { usernamesOf } from '../account/people';
import { toPermissions } from '../account/rights';
import type { Device } from '../device';
import { invalid } from '../refusal';
import { type Handlers, ok } from './handlers';

const TITLE_LIMIT = 128;
const DESCRIPTION_LIMIT = 255;
/** In seconds. */
const slowModeDelays = [0, 5, 10, 30, 60, 300, 900, 3600];
/**
 * Allows 5 to 32 characters: a letter, then 3 to 30 letters, digits or underscores, then a letter
 * or digit. So "abcd" is too short and "news_" fails on its last character.
 */
const usernamePattern = /^[a-z]\w{3,30}[a-z\d]$/i;

/**
 * Private chats have no group, and the caller supplies the refusal because its wording differs
 * from request to request.
 */
function groupChat(
  chatId: number | undefined,
  device: Device,
  refusal: string,
): { chat: Chat; group: Group } {
  const chat = device.chat(chatId);
  const { group } = chat;
  if (!group) throw invalid(refusal);
  return { chat, group };
}

/** A supergroup or channel of which the user is the owner. */
function ownSupergroup(id: number | undefined, { account }: Device, refusal: string): Group {
  const group = account.groups.supergroup(id);
  if (group.status._ !== 'chatMemberStatusCreator') throw invalid(refusal);
  return group;
}

export const groupSettingRequests = {
  setChatTitle({ chat_id, title = '' }, device) {
    const { chat, group } = groupChat(chat_id, device, "Can't change private chat title");
    group.requireRight('can_change_info', 'Not enough rights to change chat title');
    // Trimming comes before cutting, so outer blanks do not use up the limit: two spaces followed
    // by 130 letters are stored as the first 128 letters. A title that is too long is shortened,
    // not refused.
    const name = title.trim().slice(0, TITLE_LIMIT);
    if (name === '') throw invalid("Title can't be empty");
    device.account.rename(chat, name, device.account.viewerId);
    return ok;
  },

  setChatDescription({ chat_id, description = '' }, device) {
    const { group } = groupChat(chat_id, device, "Can't change private chat description");
    group.requireRight('can_change_info', 'Not enough rights to set chat description');
    // Unlike a title, a description may end up empty, which is how it is removed.
    const new_description = description.trim().slice(0, DESCRIPTION_LIMIT);
    // The comparison uses the tidied text, so adding blanks at the ends is no change and leaves no
    // event in the log.
    if (new_description === group.description) return ok;
    device.account.log(group, {
      _: 'chatEventDescriptionChanged',
      old_description: group.description,
      new_description,
    });
    group.description = new_description;
    device.account.tellGroupInfo(group);
    return ok;
  },

  setChatPermissions({ chat_id, permissions }, device) {
    const { chat, group } = groupChat(chat_id, device, "Can't change private chat permissions");
    if (!permissions) throw invalid('New permissions must be non-empty');
    if (group.kind === 'channel') throw invalid("Can't change channel chat permissions");
    group.requireRight('can_restrict_members', 'Not enough rights to change chat permissions');
    const new_permissions = toPermissions(permissions);
    // These are two separate objects, so they are compared by content; a plain === would report a
    // change even for equal permissions.
    if (isDeepStrictEqual(new_permissions, chat.record.permissions)) return ok;
    // Has to run while the record still holds the old permissions.
    device.account.log(group, {
      _: 'chatEventPermissionsChanged',
      old_permissions: chat.record.permissions,
      new_permissions,
    });
    chat.record.permissions = new_permissions;
    device.account.emit({
      _: 'updateChatPermissions',
      chat_id: chat.id,
      permissions: chat.record.permissions,
    });
    return ok;
  },

  setChatSlowModeDelay({ chat_id, slow_mode_delay = 0 }, device) {
    const { group } = groupChat(chat_id, device, 'Chat is not a supergroup');
    // A second check with the same words, since groupChat also lets basic groups and channels
    // through.
    if (group.kind !== 'supergroup') throw invalid('Chat is not a supergroup');
    // The delay must be one of the listed steps: 30 is accepted, 20 is refused and not rounded. 0
    // turns slow mode off.
    if (!slowModeDelays.includes(slow_mode_delay)) throw invalid('Invalid new value for slow mode delay');
    group.requireRight('can_restrict_members', 'Not enough rights in the supergroup');
    if (slow_mode_delay === group.slowModeDelay) return ok;
    device.account.log(group, {
      _: 'chatEventSlowModeDelayChanged',
      old_slow_mode_delay: group.slowModeDelay,
      new_slow_mode_delay: slow_mode_delay,
    });
    group.slowModeDelay = slow_mode_delay;
    device.account.emit(groupUpdate(group));
    // The delay is told twice, through the supergroup's own update and through the group's fuller
    // information.
    device.account.tellGroupInfo(group);
    return ok;
  },

  toggleChatHasProtectedContent({ chat_id, has_protected_content = false }, device) {
    const { chat, group } = groupChat(chat_id, device, "Can't restrict saving content in the chat");
    // Ownership is tested directly instead of a right, so an administrator is refused whatever
    // rights they hold.
    if (group.status._ !== 'chatMemberStatusCreator')
      throw invalid('Not enough rights to restrict saving content');
    if (has_protected_content === chat.record.has_protected_content) return ok;
    device.account.log(group, { _: 'chatEventHasProtectedContentToggled', has_protected_content });
    chat.record.has_protected_content = has_protected_content;
    device.account.emit({ _: 'updateChatHasProtectedContent', chat_id: chat.id, has_protected_content });
    return ok;
  },

  setSupergroupUsername({ supergroup_id, username = '' }, device) {
    const { account } = device;
    const group = ownSupergroup(supergroup_id, device, 'Not enough rights to change supergroup username');
    if (username !== '' && !usernamePattern.test(username)) throw invalid('USERNAME_INVALID');
    // The group itself is left out, so sending its present username again is not refused as
    // occupied but reaches the comparison below.
    const isTaken = [...account.groups.all()].some(
      (other) => other !== group && other.switches.usernames?.editable_username === username,
    );
    // An empty username means removal, so it skips both the pattern and the search for another
    // holder. Otherwise the name must be free among groups as well as among users.
    if (username !== '' && (isTaken || account.index.userIdByName(username) !== undefined)) {
      throw invalid('USERNAME_OCCUPIED');
    }
    const old_username = group.switches.usernames?.editable_username ?? '';
    if (username === old_username) return ok;
    account.log(group, { _: 'chatEventUsernameChanged', old_username, new_username: username });
    // Removal stores undefined rather than an entry with an empty name; the ?? '' above turns it
    // back into '' for the comparison and the log.
    group.switches.usernames = username === '' ? undefined : usernamesOf(username);
    account.emit(groupUpdate(group));
    return ok;
  },

  toggleSupergroupJoinByRequest({ supergroup_id, join_by_request = false }, device) {
    const group = device.account.groups.supergroup(supergroup_id);
    group.requireRight('can_restrict_members', 'Not enough rights');
    group.switches.join_by_request = join_by_request;
    device.account.emit(groupUpdate(group));
    return ok;
  },

  toggleSupergroupIsAllHistoryAvailable({ supergroup_id, is_all_history_available = false }, device) {
    const group = device.account.groups.supergroup(supergroup_id);
    if (group.kind === 'channel') throw invalid("Message history can't be hidden in channels");
    group.requireRight('can_change_info', 'Not enough rights to toggle all supergroup history availability');
    if (is_all_history_available === group.isAllHistoryAvailable) return ok;
    device.account.log(group, { _: 'chatEventIsAllHistoryAvailableToggled', is_all_history_available });
    group.isAllHistoryAvailable = is_all_history_available;
    device.account.tellGroupInfo(group);
    return ok;
  },

  toggleSupergroupIsForum({ supergroup_id, is_forum = false, has_forum_tabs = false }, device) {
    const group = ownSupergroup(supergroup_id, device, 'Not enough rights to convert the group to a forum');
    if (group.kind === 'channel') throw invalid("Forums can't be enabled in channels");
    // A linkedChatId of 0 means that no chat is linked. The test applies to switching on, so a
    // forum can be switched off in either case.
    if (is_forum && group.linkedChatId !== 0) throw invalid('CHAT_DISCUSSION_UNALLOWED');
    // There is no early return here, because has_forum_tabs can change while is_forum stays the
    // same. The log gets an entry just for a change of is_forum.
    if (is_forum !== group.switches.is_forum)
      device.account.log(group, { _: 'chatEventIsForumToggled', is_forum });
    group.switches.is_forum = is_forum;
    // Tabs cannot outlive the forum: is_forum false with has_forum_tabs true stores false.
    group.switches.has_forum_tabs = is_forum && has_forum_tabs;
    device.account.emit(groupUpdate(group));
    return ok;
  },
} satisfies Handlers;
