/*
 * Recognises service messages by the type name of their content, and supplies default values for
 * generated ones: the fields of an ordinary message, an empty reply summary and a topic icon.
 * `plainMessage` is meant to be spread first, so that the fields set after it win.
 */
import type { Td } from '../td';

/**
 * Anchored at the start only, so one prefix covers a family: `messageChat` also matches
 * `messageChatUpgradeFrom`.
 */
const serviceContents =
  /^message(BasicGroup|Supergroup|Chat|Pin|Forum|Call|VideoChat|ContactReg|Custom|Screenshot|InviteVideo|Expired)/;

/** Whether this is the content of a service message, which can't be edited, forwarded or reacted to. */
export const isService = ({ _ }: Td.MessageContent) => serviceContents.test(_);

/** The default fields of an ordinary message. */
export const plainMessage = {
  _: 'message',
  is_pinned: false,
  is_from_offline: false,
  can_be_saved: true,
  has_timestamped_media: false,
  is_channel_post: false,
  is_paid_star_suggested_post: false,
  is_paid_ton_suggested_post: false,
  contains_unread_mention: false,
  edit_date: 0,
  unread_reactions: [],
  self_destruct_in: 0,
  auto_delete_in: 0,
  via_bot_user_id: 0,
  sender_business_bot_user_id: 0,
  sender_boost_count: 0,
  sender_tag: '',
  paid_message_star_count: 0,
  author_signature: '',
  media_album_id: '0',
  effect_id: '0',
  summary_language_code: '',
} satisfies Partial<Td.message>;

export function replyInfo(reply_count: number): Td.messageReplyInfo {
  return {
    _: 'messageReplyInfo',
    reply_count,
    recent_replier_ids: [],
    last_read_inbox_message_id: 0,
    last_read_outbox_message_id: 0,
    last_message_id: 0,
  };
}

const topicColors = [0x6fb9f0, 0xffd67e, 0xcb86db, 0x8eee98, 0xff93b2, 0xfb6f5f];

/**
 * The remainder wraps the number round the six colours: 7 gives index 1, the same colour as 1.
 */
export function topicIcon(number: number): Td.forumTopicIcon {
  return { _: 'forumTopicIcon', color: topicColors[number % topicColors.length]!, custom_emoji_id: '0' };
}
