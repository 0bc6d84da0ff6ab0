/*
 * Computes a chat's messages from the seed on demand, one number at a time. `tellPast` hands bots
 * and the showcase to scripts; for other chats it draws the extent and returns functions that date
 * and build a message. A `Storyteller` makes one message in a fixed order: sender, content,
 * extras, topic. These steps share one generator, so their order decides the result. Channels and
 * their discussion groups derive the commented posts from the same first draws, which keeps both
 * sides in step.
 */
import type { Random } from '../../world/random';
import { activeReactions } from '../reactions';
import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import { botScript } from './bots';
import { photoContent, tellContent } from './contents';
import type { Files } from './files';
import type { Group } from './groups';
import { type History, MESSAGE_ID_STEP, type Past } from './history';
import { isService, plainMessage, replyInfo, topicIcon } from './message-parts';
import type { People } from './people';
import { captions } from './phrases';
import { scriptedPast } from './scripted-past';
import { showcaseScript } from './showcase';
import type { Stickers } from './stickers';
import { plain } from './text';
import { aspect, traitsOf } from './traits';

const day = 24 * 3600;
/** The age of the oldest last message of a chat, and the duration of private chats. */
const QUIET_DAYS = 250;
/**
 * The first message is this old where there is no group to give a creation date.
 */
const ACQUAINTANCE_DAYS = 700;
const MAX_HISTORY_LENGTH = 6000;
/** People write in bursts of this many messages, within a tenth of the time until the next burst. */
const BURST_SIZE = 8;
const BURST_SHARE = 0.1;
/** How many people of a group write messages. */
const WRITER_COUNT = 25;
/** In a discussion group, each post of the channel and its comments are this many messages. */
const THREAD_SIZE = 12;
/**
 * No size may exceed `BURST_SIZE`: messages look for their album in their own burst, so a longer
 * one would be cut off.
 */
const albumSizes = [2, 3, 4, 6];

/**
 * What the messages of one chat are made from. `channel` is a function, so the channel's history
 * is asked for only when a thread needs one of its posts.
 */
export interface ToldChat {
  index: WorldIndex;
  people: People;
  files: Files;
  stickers: Stickers;
  /** Null for a private chat. */
  group: Group | null;
  chatId: number;
  /** The history of the channel whose posts a discussion group comments on. */
  channel: () => History | undefined;
}

/** The messages in a chat from before the start of the sandbox, all generated from the seed. */
export function tellPast(chat: ToldChat): Past {
  const { index, people, group, chatId } = chat;
  const { seed, nowMs, landmarks } = index.world;
  const traits = traitsOf(seed, chatId, aspect.history);
  const bot = index.bots.get(chatId);
  if (bot) return scriptedPast(chat, botScript(bot), bot.hasKeyboards ? 3600 : traits.between(20, 60) * day);
  // the newest of all, so that it stands at the top of the list
  if (chatId === Number(landmarks.showcase))
    return scriptedPast(chat, showcaseScript(Number(landmarks.keyboardBot)), 30);
  const now = Math.floor(nowMs / 1000);
  // Has to precede any other draw from `traits` here, because `discussedPosts` repeats it with
  // fresh traits and must arrive at the same count.
  const { quietSeconds, count } = drawExtent(traits);
  const lastDate = now - 60 - quietSeconds;
  // The first message is at least a day older than the last, even in a group created later than
  // that.
  const firstDate = Math.min(lastDate - day, group?.createdDate ?? now - ACQUAINTANCE_DAYS * day);
  const isOwn = chatId === people.viewerId;
  // The cap of `count - 1` keeps message 1 read. The viewer's chat with themselves has nothing
  // unread.
  const unreadCount = isOwn || traits.chance(0.7) ? 0 : Math.min(count - 1, traits.between(1, 40));

  // Spreads the bursts evenly over the time and squeezes the messages within each. Of 101
  // messages, number 10 is at place 9 in the burst from 8, so its share is (8 + 0.1) / 100 =
  // 0.081. The count is at least 5, so the divisor isn't zero. The last message gets `lastDate`
  // directly, since the formula would date it too early when it stands inside a burst.
  const dateOf = (number: number) => {
    const place = number - 1;
    const burst = Math.floor(place / BURST_SIZE) * BURST_SIZE;
    const share = (burst + (place - burst) * BURST_SHARE) / (count - 1);
    return number === count ? lastDate : Math.round(firstDate + (lastDate - firstDate) * share);
  };
  return {
    count,
    unreadCount,
    dateOf,
    message: (number) =>
      new Storyteller(chat, {
        number,
        count,
        isUnread: number > count - unreadCount,
        date: dateOf(number),
      }).tell(),
  };
}

/**
 * The time since a chat's last message, and the number of messages: must be the first draws
 * from the history's traits.
 */
function drawExtent(traits: Random): { quietSeconds: number; count: number } {
  // The powers favour small values: a fraction of 0.5 gives about 15.6 quiet days and 5 + 750 =
  // 755 messages. The quiet time is drawn first, so swapping the properties would change both.
  return {
    quietSeconds: Math.floor(traits.fraction() ** 4 * QUIET_DAYS * day),
    count: 5 + Math.floor(traits.fraction() ** 3 * MAX_HISTORY_LENGTH),
  };
}

/**
 * The numbers of a channel's posts that have comments: the newest, as many as fit into its discussion group.
 */
function discussedPosts(
  index: WorldIndex,
  channelId: number,
  groupId: number,
): { first: number; last: number } {
  // Repeats the first draws of the other chat, which gives its count without building its history.
  const countOf = (chatId: number) => drawExtent(traitsOf(index.world.seed, chatId, aspect.history)).count;
  const last = countOf(channelId);
  // The 2 keeps message 1 and the newest message out of the threads. A group of 100 messages has
  // room for floor(98 / 12) = 8 posts; if the channel has 50, these are 43 to 50. Without room,
  // `first` becomes `last + 1` and the range is empty.
  const room = Math.floor((countOf(groupId) - 2) / THREAD_SIZE);
  return { first: Math.max(1, last - room + 1), last };
}

/** The message of a discussion group under which a channel's past post is commented on, if it has one. */
export function threadRootOf(
  index: WorldIndex,
  channelId: number,
  groupId: number,
  postId: number,
): number | undefined {
  const { first, last } = discussedPosts(index, channelId, groupId);
  const number = postId / MESSAGE_ID_STEP;
  // Threads follow one another from message 2 on: if 43 is the first discussed post, the root of
  // post 45 is message 2 * 12 + 2 = 26. `placeInTopic` calculates the other way round, so the two
  // must change together.
  return number < first || number > last ? undefined : ((number - first) * THREAD_SIZE + 2) * MESSAGE_ID_STEP;
}

interface Moment {
  number: number;
  count: number;
  isUnread: boolean;
  date: number;
}

/** Generates one message. */
class Storyteller {
  /**
   * Shared by the methods that build this message: a draw that is added, removed or moved can
   * change whatever is drawn after it.
   */
  private readonly random: Random;

  constructor(
    private readonly chat: ToldChat,
    private readonly moment: Moment,
  ) {
    this.random = this.randomOf(moment.number, aspect.message);
  }

  tell(): Td.message {
    const { chat, moment, random } = this;
    const { group, chatId, people } = chat;
    const sender = this.sender();
    const isOutgoing =
      !moment.isUnread && sender._ === 'messageSenderUser' && sender.user_id === people.viewerId;
    const isChannel = group?.kind === 'channel';
    // The content is the first that applies: the service message of this position, a photo of an
    // album, or ordinary content.
    const message: Td.message = {
      ...plainMessage,
      id: moment.number * MESSAGE_ID_STEP,
      chat_id: chatId,
      sender_id: sender,
      is_outgoing: isOutgoing,
      is_channel_post: isChannel,
      date: moment.date,
      content: this.service() ?? this.albumPhoto() ?? this.content(isChannel),
    };
    if (message.content._ === 'messagePhoto' && this.album) message.media_album_id = this.album.id;
    if (!isService(message.content)) {
      if (random.chance(0.08)) message.edit_date = moment.date + random.between(5, 600);
      // Numbers above 20 leave room for the longest distance: 21 - 20 still reaches message 1.
      if (random.chance(0.12) && moment.number > 20) message.reply_to = this.replyTo(random.between(1, 20));
      if (random.chance(0.05) && !isChannel) message.forward_info = this.forwarded();
      // Only the newest 300 messages can be pinned; older ones don't draw at all.
      if (moment.count - moment.number < 300 && random.chance(0.01)) message.is_pinned = true;
      message.interaction_info = this.interaction(isChannel);
    }
    // Has to come last, because a thread overwrites the reply chosen above, and its root also the
    // content, sender, forward and interaction info.
    this.placeInTopic(message);
    return message;
  }

  /**
   * The same number and `about` lead to the same traits, whichever message asks. The album methods
   * rely on this to agree on a shared choice by passing the album's first number.
   */
  private randomOf(number: number, about: number): Random {
    return traitsOf(this.chat.index.world.seed, Math.abs(this.chat.chatId) + number * 7919, about);
  }

  /** The possible senders; unread messages are never the viewer's own. */
  private get writers(): number[] {
    const { group, people, chatId } = this.chat;
    if (!group) return this.moment.isUnread ? [chatId] : [chatId, people.viewerId];
    const others = group.writerIds(WRITER_COUNT).filter((id) => id !== people.viewerId);
    // The viewer can be the author only of read messages, and only in groups they are a member of.
    return this.moment.isUnread || !group.isMember(people.viewerId) ? others : [...others, people.viewerId];
  }

  private sender(): Td.MessageSender {
    const { group, chatId, people } = this.chat;
    if (group?.kind === 'channel') return { _: 'messageSenderChat', chat_id: chatId };
    const { number } = this.moment;
    if (this.album)
      return { _: 'messageSenderUser', user_id: this.randomOf(this.album.first, 30).pick(this.writers) };
    if (number === 1 && group) return { _: 'messageSenderUser', user_id: group.creatorId };
    // This chance comes on top of the pick below, which can still choose the viewer, as `writers`
    // includes them.
    const own = this.writers.includes(people.viewerId) && this.random.chance(group ? 0.12 : 0.45);
    return { _: 'messageSenderUser', user_id: own ? people.viewerId : this.random.pick(this.writers) };
  }

  /** The service message at certain positions. */
  private service(): Td.MessageContent | undefined {
    const { group } = this.chat;
    const { number, count } = this.moment;
    if (!group) return undefined;
    if (number === 1) {
      const { title } = group;
      if (group.kind === 'basicGroup')
        return { _: 'messageBasicGroupChatCreate', title, member_user_ids: [] };
      if (group.upgradedFromId)
        return { _: 'messageChatUpgradeFrom', title, basic_group_id: group.upgradedFromId };
      return { _: 'messageSupergroupChatCreate', title };
    }
    if (number === count && group.upgradedToId) {
      return { _: 'messageChatUpgradeTo', supergroup_id: group.upgradedToId };
    }
    // Message n announces the topic at index n - 1, so a topic's id equals the number of its
    // message. Message 1 has returned above, so the topic at index 0 gets no announcement.
    const topic = group.topicStories[number - 1];
    if (!topic) return undefined;
    return { _: 'messageForumTopicCreated', name: topic, is_name_implicit: false, icon: topicIcon(number) };
  }

  /** Some bursts begin with several photos sent as one. */
  private get album(): { id: string; first: number } | null {
    const { number, count } = this.moment;
    // Number 28 belongs to the burst that starts at floor(27 / 8) * 8 + 1 = 25. The generator
    // below is made anew from that number, so the whole burst gets the same answer, and reading
    // this getter repeatedly doesn't disturb `random`.
    const first = Math.floor((number - 1) / BURST_SIZE) * BURST_SIZE + 1;
    const random = this.randomOf(first, 31);
    // Keeps albums away from the start of the history and from its last two bursts.
    if (first < 20 || count - first < BURST_SIZE * 2 || !random.chance(0.08)) return null;
    // With first 25 and size 3, the numbers 25 to 27 form album "25007"; 28 and later are ordinary
    // messages.
    return number < first + random.pick(albumSizes) ? { id: String(first * 1000 + 7), first } : null;
  }

  private albumPhoto(): Td.MessageContent | undefined {
    if (!this.album) return undefined;
    const { number } = this.moment;
    // The caption is on the first photo alone; the others have an empty text.
    const text = number === this.album.first ? this.random.pick(captions) : '';
    return photoContent(this.chat.files, this.random.between(1, 400), plain(text));
  }

  private content(isChannel: boolean): Td.MessageContent {
    const { random, writers, moment, chat } = this;
    const kind = isChannel ? 'channel' : chat.group ? 'group' : 'private';
    return tellContent(kind, { ...chat, random, writers, date: moment.date });
  }

  /**
   * The distance must be smaller than the message's own number, or the id would not belong to a
   * message.
   */
  private replyTo(distance: number): Td.MessageReplyTo {
    const message_id = (this.moment.number - distance) * MESSAGE_ID_STEP;
    return {
      _: 'messageReplyToMessage',
      chat_id: this.chat.chatId,
      message_id,
      checklist_task_id: 0,
      origin_send_date: 0,
    };
  }

  private forwarded(): Td.messageForwardInfo {
    const { random, moment } = this;
    // The original is between a minute and 30 days older than the message.
    const date = moment.date - random.between(60, 30 * day);
    const origin: Td.MessageOrigin = random.chance(0.5)
      ? { _: 'messageOriginUser', sender_user_id: random.pick(this.writers) }
      : { _: 'messageOriginHiddenUser', sender_name: 'Somebody else' };
    return { _: 'messageForwardInfo', origin, date, public_service_announcement_type: '' };
  }

  private interaction(isChannel: boolean): Td.messageInteractionInfo | undefined {
    const { random, chat, moment } = this;
    const isGroup = chat.group !== null;
    // Channel posts have this info without a draw, about 15 % of group messages get it, and
    // private chats have none.
    if (!isGroup || !(isChannel || random.chance(0.15))) return undefined;
    const reactions = random.sample(activeReactions.slice(0, 8), random.between(1, 4)).map(
      (emoji): Td.messageReaction => ({
        _: 'messageReaction',
        type: { _: 'reactionTypeEmoji', emoji },
        total_count: random.between(1, 9),
        is_chosen: false,
        recent_sender_ids: [],
      }),
    );
    const discussionId = isChannel ? chat.group?.linkedChatId : undefined;
    // Used only as a yes or no; a root is at least message 2, so it can't be mistaken for zero.
    const hasComments =
      discussionId && threadRootOf(chat.index, chat.chatId, discussionId, moment.number * MESSAGE_ID_STEP);
    return {
      _: 'messageInteractionInfo',
      view_count: isChannel ? 100 + ((moment.number * 37) % 900) : 0,
      forward_count: isChannel ? random.between(0, 5) : 0,
      reply_info: hasComments ? replyInfo(THREAD_SIZE - 1) : undefined,
      reactions: {
        _: 'messageReactions',
        reactions,
        are_tags: false,
        paid_reactors: [],
        can_get_added_reactions: !isChannel,
      },
    };
  }

  /** Assigns the message to its forum topic, or to the channel's post that it comments on. */
  private placeInTopic(message: Td.message): void {
    const { group } = this.chat;
    const { number } = this.moment;
    if (group?.switches.is_forum) {
      const { length } = group.topicStories;
      // The first messages belong to the topics they stand for. Later ones choose from three
      // entries, two of which are topic 1, so that topic is the busiest.
      const forum_topic_id =
        number <= length ? number : this.random.pick([1, 1, this.random.between(1, length)]);
      message.topic_id = { _: 'messageTopicForum', forum_topic_id };
      return;
    }
    if (group?.kind !== 'supergroup' || !group.linkedChatId || number === 1) return;
    const { first, last } = discussedPosts(this.chat.index, group.linkedChatId, this.chat.chatId);
    // Message 27 is in thread floor(25 / 12) = 2, whose root is message 26. Threads beyond the
    // last post don't exist, so the messages after them stay outside any topic.
    const thread = Math.floor((number - 2) / THREAD_SIZE);
    if (first + thread > last) return;
    const root = thread * THREAD_SIZE + 2;
    const post = this.chat.channel()?.get((first + thread) * MESSAGE_ID_STEP);
    // Without an ordinary post to comment on, the messages of this thread remain as they were
    // generated.
    if (!post || isService(post.content)) return;
    message.topic_id = { _: 'messageTopicThread', message_thread_id: root * MESSAGE_ID_STEP };
    // Comments answer the root directly, which replaces a reply that `tell` may have drawn.
    if (number !== root) {
      message.reply_to = this.replyTo(number - root);
      return;
    }
    const origin: Td.MessageOrigin = {
      _: 'messageOriginChannel',
      chat_id: post.chat_id,
      message_id: post.id,
      author_signature: '',
    };
    // Turns the root into the forwarded copy of the channel's post. The album id is reset because
    // `tell` may have set one for the content that is replaced here. The reply count is 11, the
    // thread's 12 messages without the root.
    Object.assign(message, {
      content: post.content,
      sender_id: post.sender_id,
      is_outgoing: false,
      media_album_id: '0',
      forward_info: {
        _: 'messageForwardInfo',
        origin,
        date: post.date,
        source: {
          _: 'forwardSource',
          chat_id: post.chat_id,
          message_id: post.id,
          sender_id: post.sender_id,
          sender_name: '',
          date: post.date,
          is_outgoing: false,
        },
        public_service_announcement_type: '',
      },
      interaction_info: {
        _: 'messageInteractionInfo',
        view_count: 0,
        forward_count: 0,
        reply_info: replyInfo(THREAD_SIZE - 1),
      },
    } satisfies Partial<Td.message>);
  }
}
