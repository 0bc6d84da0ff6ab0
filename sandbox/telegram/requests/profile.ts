/*
 * Changes the user's own profile, contacts and block list, and lists photos, shared groups and
 * suitable channels. Changes to a user object go through change, which also sends updateUser;
 * names go through rename, which adds the checks and the chat title. Bio, birthdate and personal
 * chat are kept in separate collections of account.people, so their handlers finish with
 * tellFullInfo instead.
 */
import type { Account } from '../account';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { digitsOf } from '../world-index';
import { toChatPhoto } from './groups';
import { type Handlers, ok } from './handlers';

const MAX_NAME_LENGTH = 64;
const MAX_BIO_LENGTH = 70;

/**
 * Writes into the object that people.get returns and announces that same object. A field given as
 * undefined overwrites the old value, which deleteProfilePhoto uses.
 */
function change(account: Account, userId: number, fields: Partial<Td.user>): Td.user {
  const user = Object.assign(account.people.get(userId), fields);
  account.emit({ _: 'updateUser', user });
  return user;
}

/** Changes the user's own name for the person, which is also the title of their private chat. */
function rename(
  { account }: Device,
  userId: number,
  first_name: string,
  last_name = '',
  more: Partial<Td.user> = {},
): void {
  // Spaces are removed before the cut, so they do not use up the 64 places. Longer names are
  // shortened without an error.
  const name = first_name.trim().slice(0, MAX_NAME_LENGTH);
  // A name of spaces alone is refused here, before the user has changed.
  if (name === '') throw invalid('First name must be non-empty');
  const user = change(account, userId, {
    first_name: name,
    last_name: last_name.trim().slice(0, MAX_NAME_LENGTH),
    ...more,
  });
  // A private chat has the id of its user. Without such a chat there is no title to announce.
  if (account.chats.find(userId)) {
    // The trim removes the space that an empty last name leaves behind.
    const title = `${user.first_name} ${user.last_name}`.trim();
    account.emit({ _: 'updateChatTitle', chat_id: userId, title });
  }
}

export const profileRequests = {
  setName({ first_name = '', last_name }, device) {
    rename(device, device.account.viewerId, first_name, last_name);
    return ok;
  },

  setBio({ bio = '' }, { account }) {
    // Spreading counts code points, so an emoji stored as a surrogate pair counts as one character
    // and not two.
    if ([...bio].length > MAX_BIO_LENGTH) throw invalid('ABOUT_TOO_LONG');
    account.people.bios.set(account.viewerId, bio);
    account.tellFullInfo(account.viewerId);
    return ok;
  },

  setBirthdate({ birthdate }, { account }) {
    const { birthdates } = account.people;
    if (birthdate) {
      const { day = 0, month = 0, year = 0 } = birthdate;
      // A missing day or month has become 0 and is refused here, while a missing year is stored as
      // 0.
      if (day < 1 || day > 31 || month < 1 || month > 12) throw invalid('Invalid birthdate specified');
      birthdates.set(account.viewerId, { _: 'birthdate', day, month, year });
    } else birthdates.delete(account.viewerId);
    account.tellFullInfo(account.viewerId);
    return ok;
  },

  setProfilePhoto({ photo }, device) {
    const { account } = device;
    // Converted first, so a refused photo does not use up an id.
    const files = toChatPhoto(device, photo);
    if (!files) throw invalid('Profile photo must be non-empty');
    // The count only grows, even when a photo is deleted, so a new photo does not get the id of an
    // earlier one.
    account.people.photoCount += 1;
    const id = String(account.people.photoCount);
    change(account, account.viewerId, {
      profile_photo: { _: 'profilePhoto', id, ...files, has_animation: false, is_personal: false },
    });
    return ok;
  },

  deleteProfilePhoto(_request, { account }) {
    change(account, account.viewerId, { profile_photo: undefined });
    return ok;
  },

  getUserProfilePhotos({ user_id = 0 }, { account }) {
    // Only the current photo is known, so the list has one entry or none, and paging fields are
    // ignored.
    const photo = account.fullPhoto(user_id);
    return { _: 'chatPhotos', total_count: photo ? 1 : 0, photos: photo ? [photo] : [] };
  },

  setPersonalChat({ chat_id = 0 }, device) {
    const { account } = device;
    // An id of 0 or a missing one removes the personal chat.
    if (chat_id) {
      const { group } = device.chat(chat_id);
      if (group?.kind !== 'channel' || !group.isPublic) throw invalid("Chat can't be set as a personal chat");
      account.people.personalChats.set(account.viewerId, chat_id);
    } else account.people.personalChats.delete(account.viewerId);
    account.tellFullInfo(account.viewerId);
    return ok;
  },

  getSuitablePersonalChats(_request, { account }) {
    const suitable = [...account.groups.all()].filter(
      (group) => group.kind === 'channel' && group.isPublic && group.creatorId === account.viewerId,
    );
    return { _: 'chats', total_count: suitable.length, chat_ids: suitable.map(({ chatId }) => chatId) };
  },

  setAccentColor({ accent_color_id = 0, background_custom_emoji_id = 0 }, { account }) {
    if (!account.people.viewer.is_premium) throw invalid('PREMIUM_ACCOUNT_REQUIRED');
    change(account, account.viewerId, {
      accent_color_id,
      background_custom_emoji_id: String(background_custom_emoji_id),
    });
    return ok;
  },

  getGroupsInCommon({ user_id = 0, offset_chat_id = 0, limit = 0 }, { account }) {
    const ids = account.groupsInCommon(user_id).map(({ chatId }) => chatId);
    // The page starts after the given chat. With ids 7, 8, 9 and offset 8 the start is 2 and the
    // page is 9. An offset of 0 or an unknown one is not found, and -1 + 1 starts at the
    // beginning.
    const start = ids.indexOf(offset_chat_id) + 1;
    return { _: 'chats', total_count: ids.length, chat_ids: ids.slice(start, start + limit) };
  },

  addContact({ user_id = 0, contact }, device) {
    const { people } = device.account;
    const user = people.get(user_id);
    // An empty first name keeps the present one, but a missing last name clears the old one, since
    // rename defaults it to an empty string.
    rename(device, user_id, contact?.first_name || user.first_name, contact?.last_name, {
      is_contact: true,
      phone_number: digitsOf(contact?.phone_number || user.phone_number),
    });
    people.contactIds.add(user_id);
    return ok;
  },

  importContacts({ contacts = [] }, device) {
    const { people, index } = device.account;
    const user_ids = contacts.map((contact) => {
      const userId = index.userIdByPhone(contact.phone_number ?? '');
      // Numbers without a user give 0 in their place, so user_ids lines up with the contacts of
      // the request.
      if (userId === undefined) return 0;
      rename(device, userId, contact.first_name || people.get(userId).first_name, contact.last_name, {
        is_contact: true,
        phone_number: digitsOf(contact.phone_number ?? ''),
      });
      people.contactIds.add(userId);
      return userId;
    });
    return { _: 'importedContacts', user_ids, importer_count: user_ids.map(() => 0) };
  },

  removeContacts({ user_ids = [] }, { account }) {
    for (const id of user_ids) {
      // Deleting tells whether the user was a contact; others are skipped without an update.
      if (!account.people.contactIds.delete(id)) continue;
      change(account, id, { is_contact: false, is_mutual_contact: false, phone_number: '' });
    }
    return ok;
  },

  setMessageSenderBlockList({ sender_id, block_list }, { account }) {
    // User and chat senders share one set of ids, so the private chat of a blocked user is found
    // below by the same id.
    const id = sender_id?._ === 'messageSenderUser' ? sender_id.user_id : sender_id?.chat_id;
    if (!id) throw invalid('Message sender must be non-empty');
    if (id === account.viewerId) throw invalid("Can't block self");
    // Any block list adds the sender to the one set; the kind of list is kept only in the chat's
    // record.
    if (block_list) account.people.blocked.add(id);
    else account.people.blocked.delete(id);
    const chat = account.chats.find(id);
    if (chat) {
      // Null becomes undefined, so an unblocked chat has no block list in its record or in the
      // update.
      chat.record.block_list = (block_list as Td.BlockList | null) ?? undefined;
      account.emit({ _: 'updateChatBlockList', chat_id: id, block_list: chat.record.block_list });
    }
    return ok;
  },

  getBlockedMessageSenders({ offset = 0, limit = 0 }, { account }) {
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // The sign tells the kinds apart: positive ids are users, the rest are chats.
    const senders = [...account.people.blocked].map(
      (id): Td.MessageSender =>
        id > 0 ? { _: 'messageSenderUser', user_id: id } : { _: 'messageSenderChat', chat_id: id },
    );
    // The total covers all blocked senders, while the list holds the requested page.
    return {
      _: 'messageSenders',
      total_count: senders.length,
      senders: senders.slice(offset, offset + limit),
    };
  },
} satisfies Handlers;
