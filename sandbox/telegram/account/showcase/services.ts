/*
 * Lists the contents that a chat shows as a single line, and turns each of them into a line of a
 * script. A content that depends on the chat, its writers or the date is a function of the props;
 * the others are plain objects. The export at the end calls the first sort and passes on the
 * second, so a plain object is the same one at every reading and must not be changed by whoever
 * receives it. The order of the list is the order in the chat.
 */
import type { Td } from '../../td';
import { chatPhotoObject, photoObject } from '../media-objects';
import { topicIcon } from '../message-parts';
import type { Line, Props } from '../scripted-past';
import { plain } from '../text';

const day = 86_400;
/**
 * Shared by the messages about creating, upgrading and renaming, so that they all speak of one
 * group.
 */
const title = 'Show and tell';

/**
 * The duration is in seconds and matters for calls that were answered: 125 is 2 minutes 5 seconds.
 * Missed, declined and empty calls leave it at 0.
 */
const call = (discard_reason: Td.CallDiscardReason, duration = 0): Td.messageCall => ({
  _: 'messageCall',
  unique_id: '0',
  is_video: false,
  discard_reason,
  duration,
});

/**
 * The name is the fill colour written in hexadecimal, so the two have to change together.
 */
const background: Td.chatBackground = {
  _: 'chatBackground',
  background: {
    _: 'background',
    id: '1',
    is_default: false,
    is_dark: true,
    name: '1b2836',
    type: { _: 'backgroundTypeFill', fill: { _: 'backgroundFillSolid', color: 0x1b2836 } },
  },
  dark_theme_dimming: 0,
};

/**
 * The supergroup id is the chat id without its `-100` prefix: −1001234567890 gives 1234567890. The
 * members added are the writers from the third on, which is an empty list when there are two or
 * fewer. The video chat is scheduled for 1200 seconds after its message, which is the script's
 * pause between lines, so its start falls exactly on the next message, "started"; keep these two
 * adjacent. They share the call id 1 with the invitation. Protection is switched on and then off,
 * with the old value always the opposite of the new.
 */
const contents: (Td.MessageContent | ((props: Props) => Td.MessageContent))[] = [
  ({ writers }) => ({ _: 'messageBasicGroupChatCreate', title, member_user_ids: writers }),
  ({ chatId }) => ({ _: 'messageChatUpgradeTo', supergroup_id: Number(String(chatId).replace('-100', '')) }),
  { _: 'messageChatUpgradeFrom', title, basic_group_id: 0 },
  { _: 'messageSupergroupChatCreate', title },
  ({ writers }) => ({ _: 'messageChatAddMembers', member_user_ids: writers.slice(2) }),
  { _: 'messageChatJoinByLink' },
  { _: 'messageChatJoinByRequest' },
  ({ writers }) => ({ _: 'messageChatDeleteMember', user_id: writers[0]! }),
  { _: 'messageContactRegistered' },
  { _: 'messageChatChangeTitle', title },
  { _: 'messageChatDeletePhoto' },
  ({ files, chatId, date }) => ({ _: 'messageChatChangePhoto', photo: chatPhotoObject(files, chatId, date) }),
  { _: 'messageChatSetTheme', theme: { _: 'chatThemeEmoji', name: '🌷' } },
  { _: 'messageChatSetBackground', old_background_message_id: 0, background, only_for_self: false },
  { _: 'messageChatSetMessageAutoDeleteTime', message_auto_delete_time: 7 * day, from_user_id: 0 },
  { _: 'messageChatSetMessageAutoDeleteTime', message_auto_delete_time: 0, from_user_id: 0 },
  ...[true, false].map(
    (isOn): Td.MessageContent => ({
      _: 'messageChatHasProtectedContentToggled',
      request_message_id: 0,
      old_has_protected_content: !isOn,
      new_has_protected_content: isOn,
    }),
  ),
  { _: 'messageChatBoost', boost_count: 3 },
  ({ date }) => ({ _: 'messageVideoChatScheduled', group_call_id: 1, start_date: date + 1200 }),
  { _: 'messageVideoChatStarted', group_call_id: 1 },
  ({ writers }) => ({
    _: 'messageInviteVideoChatParticipants',
    group_call_id: 1,
    user_ids: writers.slice(0, 2),
  }),
  { _: 'messageVideoChatEnded', duration: 3725 },
  call({ _: 'callDiscardReasonHungUp' }, 125),
  call({ _: 'callDiscardReasonMissed' }),
  call({ _: 'callDiscardReasonDeclined' }),
  call({ _: 'callDiscardReasonDisconnected' }, 12),
  call({ _: 'callDiscardReasonEmpty' }),
  { _: 'messageForumTopicCreated', name: 'Rides', is_name_implicit: false, icon: topicIcon(2) },
  {
    _: 'messageForumTopicEdited',
    name: 'Lifts',
    edit_icon_custom_emoji_id: false,
    icon_custom_emoji_id: '0',
  },
  { _: 'messageForumTopicIsClosedToggled', is_closed: true },
  { _: 'messageForumTopicIsHiddenToggled', is_hidden: true },
  { _: 'messageScreenshotTaken' },
  { _: 'messageCustomServiceAction', text: 'This group is a year old today' },
  { _: 'messageExpiredPhoto' },
  { _: 'messageExpiredVideo' },
  { _: 'messageExpiredVideoNote' },
  { _: 'messageExpiredVoiceNote' },
  ({ writers }) => ({
    _: 'messageStory',
    story_poster_chat_id: writers[0]!,
    story_id: 1,
    via_mention: false,
  }),
  { _: 'messageDice', emoji: '🎲', value: 4, success_animation_frame_number: 0 },
  ({ files }) => ({
    _: 'messageGame',
    game: {
      _: 'game',
      id: '1',
      short_name: 'chairs',
      title: 'Musical Chairs',
      text: plain(''),
      description: 'Find a seat before the music stops.',
      photo: photoObject(files, 7),
    },
  }),
  { _: 'messageUnsupported' },
  // a kind that the program has no view for
  ({ people }) => ({ _: 'messageChatOwnerChanged', new_owner_user_id: people.viewerId }),
];

/** All service messages, and other contents that are shown as one line. */
export const serviceLines: Line[] = contents.map((content) => (props) => ({
  content: typeof content === 'function' ? content(props) : content,
}));
