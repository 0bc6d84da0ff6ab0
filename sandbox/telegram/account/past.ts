import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import type { Group } from './groups';
import { messageIdStep, type Past } from './history';
import type { People } from './people';
import { aspect, traitsOf } from './traits';

const day = 24 * 3600;
/** The oldest last message of a chat, and how long private chats have gone on. */
const quietDays = 250;
const acquaintanceDays = 700;
const longestHistory = 6000;
/** People write in bursts: so many messages at a time, within a tenth of the time until the next burst. */
const burstSize = 8;
const burstShare = 0.1;

/** What was written in a chat before the sandbox began, all of it by the seed. */
export function tellPast(chat: {
  index: WorldIndex;
  people: People;
  group: Group | null;
  chatId: number;
}): Past {
  const { index, people, group, chatId } = chat;
  const { seed, nowMs } = index.world;
  const traits = traitsOf(seed, chatId, aspect.history);
  const now = Math.floor(nowMs / 1000);
  const lastDate = now - 60 - Math.floor(traits.fraction() ** 4 * quietDays * day);
  const firstDate = Math.min(lastDate - day, group?.createdDate ?? now - acquaintanceDays * day);
  const count = 5 + Math.floor(traits.fraction() ** 3 * longestHistory);
  const isOwn = chatId === people.viewerId;
  const unreadCount = isOwn || traits.chance(0.7) ? 0 : Math.min(count - 1, traits.between(1, 40));

  const dateOf = (number: number) => {
    const place = (number - 1) / (count - 1);
    const burst = Math.floor(((number - 1) / burstSize) * 1) * burstSize;
    const start = burst / (count - 1);
    return Math.round(firstDate + (lastDate - firstDate) * Math.min(1, start + (place - start) * burstShare));
  };
  return {
    count,
    unreadCount,
    dateOf,
    message(number) {
      const random = traitsOf(seed, chatId + number * 7919, aspect.message);
      const isOutgoing = isOwn || (number <= count - unreadCount && random.chance(0.3));
      return {
        ...plainMessage,
        id: number * messageIdStep,
        chat_id: chatId,
        date: dateOf(number),
        sender_id: {
          _: 'messageSenderUser',
          user_id: isOutgoing ? people.viewerId : group ? group.creatorId : chatId,
        },
        is_outgoing: isOutgoing,
        content: {
          _: 'messageText',
          text: { _: 'formattedText', text: `Message ${number}`, entities: [] },
        },
      } satisfies Td.message;
    },
  };
}

/** The fields of an ordinary message that most messages leave as they are. */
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
