// The texts of service messages, which report an event of the chat.
import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { DAY_SECONDS, HOUR_SECONDS } from '../../../shared/time-units';
import { fetchSenderUser, getCachedSenderUser } from '../../foundation/avatars';
import { formatCount, formatMediaDuration, fullName } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { isChannelChat } from '../../telegram/data';
import { durationParts, formatMonthDayTime } from '../../telegram/media';
import type { RowChat } from '../bubble';
import type { BubbleContentType, ContentOf, ContentType } from '../content';

/**
 * What a wording can draw on besides the content: the message for its sender id and outgoing flag,
 * the chat for its title and kind.
 */
interface ServiceFacts {
  message: Td.message;
  /** The sender's display name. */
  sender: string;
  /**
   * Null is allowed: the contact wording then falls back to "A contact", and the pin wording to
   * `sender`.
   */
  user: Td.user | null;
  chat: RowChat;
}

/**
 * Either a fixed line or a function of the content and the facts. `serviceText` tells the two
 * apart by `typeof`, so a function here is called directly and is not rendered as a component.
 */
type Wording<Content> = string | ((content: Content, facts: ServiceFacts) => ReactNode);

/**
 * Partial, because `messageCall` words a reason that has no entry here as plain "Call".
 */
const CALL_ENDINGS: Partial<Record<Td.CallDiscardReason['_'], string>> = {
  callDiscardReasonDeclined: 'Call declined',
  callDiscardReasonDisconnected: 'Call disconnected',
  callDiscardReasonEmpty: 'Call ended',
  callDiscardReasonHungUp: 'Call hung up',
  callDiscardReasonMissed: 'Missed call',
};

/** A service line shows no sender. */
export const isServiceMessage = ({ content }: Td.message): boolean => content._ in SERVICE_TEXTS;

/** In the largest unit that fits: "1 day", "12 hours". */
function wholeTime(seconds: number): string {
  // The unit is chosen before rounding, so 36 hours become 1.5 days and read as 2 days, while 23.5
  // hours are still below a day and read as 24 hours.
  if (seconds >= DAY_SECONDS) return formatCount(Math.round(seconds / DAY_SECONDS), 'day');
  if (seconds >= HOUR_SECONDS) return formatCount(Math.round(seconds / HOUR_SECONDS), 'hour');
  // Seconds are exact below a minute; from there on they are rounded, so 90 seconds read as 2
  // minutes.
  return seconds >= 60 ? formatCount(Math.round(seconds / 60), 'minute') : formatCount(seconds, 'second');
}

/**
 * Makes a wording that needs only the sender's name. It ignores the content, hence `unknown`,
 * which lets one helper serve entries of different content types.
 */
const bySender =
  (action: string): Wording<unknown> =>
  (_, { sender }) =>
    `${sender} ${action}`;

/**
 * The keys decide what counts as a service message: `isServiceMessage` tests for them and
 * `serviceText` looks them up, so adding or removing an entry changes both. The mapped type
 * rejects content types that are drawn in bubbles and gives each function the content of its own
 * key.
 */
const SERVICE_TEXTS: { [Type in Exclude<ContentType, BubbleContentType>]?: Wording<ContentOf<Type>> } = {
  messageBasicGroupChatCreate: ({ title }, { sender }) => `${sender} created the group chat: ${title}`,
  messageSupergroupChatCreate: (_, { chat }) => (isChannelChat(chat) ? 'Channel created' : 'Group created'),
  messageChatUpgradeFrom: 'Chat upgraded to a supergroup',
  messageChatUpgradeTo: 'Chat upgraded to a supergroup',

  // Someone who adds only themselves has joined: sender 5 with ids [5] reads as joined, but [5, 7]
  // or [7] as added. A chat as the sender has no user id to compare, so it reads as added.
  messageChatAddMembers: ({ member_user_ids: ids }, { message: { sender_id: by }, sender }) =>
    by._ === 'messageSenderUser' && ids.length === 1 && ids[0] === by.user_id ? (
      `${sender} joined the group`
    ) : (
      <>
        {sender} added <Names ids={ids} meanwhile={formatCount(ids.length, 'member')} />
      </>
    ),
  // The name is looked up from the removed user's id, because the sender may be the one who did
  // the removing. The two are the same user only when someone left.
  messageChatDeleteMember: ({ user_id: id }, { message: { sender_id: by } }) => (
    <>
      <Names ids={[id]} meanwhile="..." />{' '}
      {by._ === 'messageSenderUser' && by.user_id === id ? 'left the group' : 'was removed from the group'}
    </>
  ),
  messageChatJoinByLink: bySender('joined the group via invite link'),
  messageChatJoinByRequest: bySender('joined the group by request.'),
  // An empty name also leads to the fallback, hence `||` and not `??`.
  messageContactRegistered: (_, { user }) => `${fullName(user) || 'A contact'} joined Telegram`,

  // A duration of zero is left out, so an unanswered call reads "📞 Missed call" with no time after
  // it.
  messageCall: ({ discard_reason: reason, duration }) =>
    `📞 ${CALL_ENDINGS[reason._] ?? 'Call'}${duration > 0 ? ` ${formatMediaDuration(duration)}` : ''}`,
  messageVideoChatStarted: (_, { chat }) =>
    chat.title ? `${chat.title} started a video chat` : 'Video chat started',
  // The three parts are written even where they are zero, unlike the duration of a call.
  messageVideoChatEnded: ({ duration }, { chat }) => {
    const { hours, minutes, seconds } = durationParts(duration);
    const ended = chat.title ? `${chat.title} ended the video chat` : 'Video chat ended';
    return `${ended} (${hours}h ${minutes}m ${seconds}s)`;
  },
  messageVideoChatScheduled: ({ start_date }, { sender }) =>
    `${sender} scheduled a video chat for ${formatMonthDayTime(start_date)}`,
  messageInviteVideoChatParticipants: ({ user_ids: ids }, { sender }) => (
    <>
      {sender} invited <Names ids={ids} meanwhile="users" /> to the video chat
    </>
  ),

  messageChatChangePhoto: bySender('changed the group photo'),
  messageChatDeletePhoto: bySender('removed the group photo'),
  messageChatChangeTitle: ({ title }, { sender }) => `${sender} changed the group name to "${title}"`,
  // No theme means that it was removed. Only an emoji theme contributes a name; another kind is
  // reported as a change without one.
  messageChatSetTheme: ({ theme }, { sender }) => {
    if (!theme) return `${sender} removed the chat theme`;
    return `${sender} changed the chat theme${theme._ === 'chatThemeEmoji' ? ` to "${theme.name}"` : ''}`;
  },
  messageChatSetBackground: (_, { message, sender }) =>
    `${message.is_outgoing ? 'You' : sender} set new wallpaper for this chat`,
  // Zero means that the timer is off, so it has to be handled before `wholeTime`, which would word
  // it as a number of seconds.
  messageChatSetMessageAutoDeleteTime: ({ message_auto_delete_time: seconds }, { sender }) =>
    seconds === 0
      ? `${sender} disabled the auto-delete timer`
      : `${sender} set message auto-delete in ${wholeTime(seconds)}`,
  // The flag tells whether content is protected, which is the opposite of sharing: true therefore
  // reads as "disabled".
  messageChatHasProtectedContentToggled: ({ new_has_protected_content: isProtected }, { message, sender }) =>
    `${message.is_outgoing ? 'You' : sender} ${isProtected ? 'disabled' : 'enabled'} sharing in this chat`,

  // Uses the first name alone where the user is known, and the full display name for a chat or a
  // user not yet loaded.
  messagePinMessage: (_, { user, sender }) => `${user?.first_name || sender} pinned a message`,
  messageScreenshotTaken: bySender('took a screenshot'),
  messageStory: bySender('shared a story'),
  messageGame: bySender('played a game'),
  messageDice: ({ emoji }, { sender }) => `${sender} sent a ${emoji || 'dice'}`,
  // A single boost gets no count; 3 boosts add "3 times".
  messageChatBoost: ({ boost_count: count }, { sender }) =>
    `${sender} boosted the group${count > 1 ? ` ${count} times` : ''}`,

  messageExpiredPhoto: 'Photo has expired',
  messageExpiredVideo: 'Video has expired',
  messageExpiredVideoNote: 'Video message has expired',
  messageExpiredVoiceNote: 'Voice message has expired',
  messageUnsupported: 'Message type not supported by Telegram',
  messageCustomServiceAction: ({ text }) => text,

  messageForumTopicCreated: ({ name }) => `"${name}" was created`,
  // An edit without a name did not rename the topic, for example when only its icon changed.
  messageForumTopicEdited: ({ name }) => (name ? `Topic renamed to "${name}"` : 'Topic was edited'),
  messageForumTopicIsClosedToggled: ({ is_closed }) =>
    is_closed ? 'Topic was closed' : 'Topic was reopened',
  messageForumTopicIsHiddenToggled: ({ is_hidden }) =>
    is_hidden ? 'General topic was hidden' : 'General topic was shown',
};

/** Undefined for a message that is not a service message. */
export function serviceText(facts: ServiceFacts): ReactNode {
  const { content } = facts.message;
  // Widened so that any content type can be looked up, including those without an entry, which
  // give undefined.
  const texts: Partial<Record<ContentType, unknown>> = SERVICE_TEXTS;
  // The compiler can't link the key to its content type. The cast holds because the wording is
  // found by the type of the same content that it is then called with.
  const wording = texts[content._] as Wording<Td.MessageContent> | undefined;
  return typeof wording === 'function' ? wording(content, facts) : wording;
}

/** The names of users; the id of a user who can't be looked up. */
function Names({ ids, meanwhile }: { ids: readonly number[]; meanwhile: string }) {
  // The joined ids form the key, which stays equal when a render passes a new array with the same
  // ids. The names come back in the order of the ids, whichever lookup ends first.
  const { value } = useFollow(ids.join(), {
    read: () => Promise.all(ids.map(async (id) => fullName(await fetchSenderUser(id)) || String(id))),
  });
  // Cached names stand in only if all are known: with two of three cached, `meanwhile` is shown
  // and not a partial list. An empty list of ids also ends in `meanwhile`, as it joins to an empty
  // string.
  const cached = ids.map((id) => fullName(getCachedSenderUser(id)));
  return (value ?? (cached.every(Boolean) ? cached : [])).join(', ') || meanwhile;
}
