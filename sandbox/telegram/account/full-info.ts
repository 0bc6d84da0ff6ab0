/*
 * Assembles the detailed objects that describe a supergroup, channel, basic group or user, out of
 * what the account holds at that moment. Each call builds a new object, and many fields are
 * constants for features that are switched off. The group builders share the helpers for photos,
 * bot commands and the viewer's invite link. Reading is not free of effects: asking a group for
 * its primary link may create that link, and asking for a person's status makes the group build
 * its member map.
 */
import type { Td } from '../td';
import type { Account } from '.';
import type { Group, Member } from './groups';
import { chatPhotoOf } from './media-objects';
import { hasRight, isInside } from './rights';
import { aspect, traitsOf } from './traits';

export function memberObject(userId: number, member: Member): Td.chatMember {
  return {
    _: 'chatMember',
    member_id: { _: 'messageSenderUser', user_id: userId },
    tag: member.tag,
    inviter_user_id: member.inviterId,
    joined_chat_date: member.joinedDate,
    status: member.status,
  };
}

/**
 * Matches the exact status type, so the owner, whose status is chatMemberStatusCreator, is not
 * counted among the administrators. That is why administrator_count adds 1: an owner and two
 * administrators give 3.
 */
const count = (group: Group, type: Td.ChatMemberStatus['_']) =>
  [...group.members.values()].filter(({ status }) => status._ === type).length;

export function supergroupFullInfo(account: Account, group: Group): Td.supergroupFullInfo {
  // Without this right the three counts are reported as 0, and the members of a channel cannot be
  // listed.
  const isAdministrator = hasRight(group.status, 'can_manage_chat');
  const isChannel = group.kind === 'channel';
  const isOwner = group.status._ === 'chatMemberStatusCreator';
  // The chat of a basic group has the negated group id: group 500 is chat -500. If no chat is
  // found, as for a group that was never upgraded, the last message id below falls back to 0.
  const before = account.chats.open(-group.upgradedFromId);
  return {
    _: 'supergroupFullInfo',
    photo: photoOf(account, group.chatId),
    description: group.description,
    member_count: group.memberCount,
    administrator_count: isAdministrator ? count(group, 'chatMemberStatusAdministrator') + 1 : 0,
    restricted_count: isAdministrator ? count(group, 'chatMemberStatusRestricted') : 0,
    banned_count: isAdministrator ? count(group, 'chatMemberStatusBanned') : 0,
    linked_chat_id: group.linkedChatId,
    direct_messages_chat_id: 0,
    slow_mode_delay: group.slowModeDelay,
    slow_mode_delay_expires_in: account.mail.slowModeWait(group),
    can_enable_paid_messages: false,
    can_enable_paid_reaction: false,
    can_get_members: !isChannel || isAdministrator,
    has_hidden_members: false,
    can_hide_members: false,
    can_set_sticker_set: isOwner && !isChannel,
    can_set_location: false,
    can_get_statistics: false,
    can_get_revenue_statistics: false,
    can_get_star_revenue_statistics: false,
    can_send_gift: false,
    can_toggle_aggressive_anti_spam: false,
    is_all_history_available: group.isAllHistoryAvailable,
    can_have_sponsored_messages: isChannel,
    has_aggressive_anti_spam_enabled: false,
    has_paid_media_allowed: false,
    has_pinned_stories: false,
    gift_count: 0,
    my_boost_count: 0,
    unrestrict_boost_count: 0,
    outgoing_paid_message_star_count: 0,
    sticker_set_id: '0',
    custom_emoji_sticker_set_id: '0',
    invite_link: group.primaryLink(account.viewerId),
    bot_commands: botCommands(account, group),
    upgraded_from_basic_group_id: group.upgradedFromId,
    upgraded_from_max_message_id: before?.history.lastId ?? 0,
  };
}

/**
 * After an upgrade the member list is empty, since the people are then found in the supergroup.
 * Before it, only those inside are listed, so people who left or were banned do not appear.
 */
export function basicGroupFullInfo(account: Account, group: Group): Td.basicGroupFullInfo {
  return {
    _: 'basicGroupFullInfo',
    photo: photoOf(account, group.chatId),
    description: group.description,
    creator_user_id: group.creatorId,
    members: group.upgradedToId ? [] : group.membersInside().map(([id, member]) => memberObject(id, member)),
    can_hide_members: false,
    can_toggle_aggressive_anti_spam: false,
    invite_link: group.primaryLink(account.viewerId),
    bot_commands: botCommands(account, group),
  };
}

export function userFullInfo(account: Account, userId: number): Td.userFullInfo {
  const { people, index } = account;
  const user = people.get(userId);
  const bot = index.bots.get(userId);
  // Only the world's seed, the user id and the aspect go in, so no clock or counter affects the
  // bio. The added 100 keeps these draws apart from those made with the plain person aspect.
  const traits = traitsOf(index.world.seed, userId, aspect.person + 100);
  const isViewer = userId === account.viewerId;
  // A stored bio wins even when it is an empty string, because `??` passes over only null and
  // undefined; a cleared bio is thus not replaced by a generated one. Otherwise about half of the
  // people get one from the list. An empty result is left out of the object below, and so is the
  // bio of a bot.
  const bio = people.bios.get(userId) ?? (traits.chance(0.5) ? traits.pick(bios) : '');
  // The viewer would share every group with themselves, so the count is 0 for them.
  const inCommon = isViewer ? 0 : account.groupsInCommon(userId).length;
  return {
    _: 'userFullInfo',
    photo: user.profile_photo && photoOf(account, userId),
    block_list: people.blocked.has(userId) ? { _: 'blockListMain' } : undefined,
    can_be_called: !bot,
    supports_video_calls: !bot,
    has_private_calls: false,
    has_private_forwards: false,
    has_restricted_voice_and_video_note_messages: false,
    has_posted_to_profile_stories: false,
    has_sponsored_messages_enabled: true,
    need_phone_number_privacy_exception: false,
    set_chat_background: false,
    bio: bot || bio === '' ? undefined : { _: 'formattedText', text: bio, entities: [] },
    birthdate: people.birthdates.get(userId),
    personal_chat_id: people.personalChats.get(userId) ?? 0,
    gift_count: 0,
    group_in_common_count: inCommon,
    incoming_paid_message_star_count: 0,
    outgoing_paid_message_star_count: 0,
    gift_settings: {
      _: 'giftSettings',
      show_gift_button: false,
      accepted_gift_types: {
        _: 'acceptedGiftTypes',
        unlimited_gifts: true,
        limited_gifts: true,
        upgraded_gifts: true,
        gifts_from_channels: true,
        premium_subscription: true,
      },
    },
    pending_rating_date: 0,
    bot_info: bot && {
      _: 'botInfo',
      short_description: `${bot.name} is at your service.`,
      description: `Send a command, and ${bot.name} will answer.`,
      commands: bot.commands.map((command) => ({ _: 'botCommand', ...command })),
      privacy_policy_url: '',
      web_app_background_light_color: -1,
      web_app_background_dark_color: -1,
      web_app_header_light_color: -1,
      web_app_header_dark_color: -1,
      can_get_revenue_statistics: false,
      can_manage_emoji_status: false,
      has_media_previews: false,
    },
  };
}

function botCommands({ index }: Account, group: Group): Td.botCommands[] {
  // All known bots are tried against this group. A bot without an entry there has the status
  // `left` and drops out, as does one that has no commands to offer.
  return [...index.bots]
    .filter(([id, bot]) => bot.commands.length > 0 && isInside(group.statusOf(id)))
    .map(([bot_user_id, { commands }]) => ({
      _: 'botCommands',
      bot_user_id,
      commands: commands.map((command) => ({ _: 'botCommand', ...command })),
    }));
}

/** The photo of a chat or person in all its sizes. */
export function photoOf({ chats, people, index }: Account, chatId: number): Td.chatPhoto | undefined {
  // The sign of the id tells the two apart: people have positive ids, groups and channels negative
  // ones. Without a photo the result is undefined.
  const photo = chatId > 0 ? people.get(chatId).profile_photo : chats.get(chatId).record.photo;
  // The world's clock runs in milliseconds and Telegram's dates in seconds. The photo is dated 100
  // days, or 8,640,000 seconds, before the world's present.
  return photo && chatPhotoOf(photo, chatId, Math.floor(index.world.nowMs / 1000) - PHOTO_AGE);
}

/** In seconds. */
const PHOTO_AGE = 100 * 24 * 3600;

/**
 * The traits pick from this list, so changing its length or order can give people other bios. The
 * last text is much longer than the rest, and one holds an emoji.
 */
const bios = [
  'Coffee first.',
  'Runs the neighbourhood library of things. Ask me about ladders.',
  'Photographs, mostly of bridges 🌉',
  'Please write, do not call.',
  'Organises the spring meetup, the summer meetup, the autumn meetup and, whenever somebody finds a warm room with enough chairs for everybody, the winter meetup too.',
];
