/*
 * Keeps the forum topics of the account's group chats and derives their Telegram objects from the
 * chat's history. A forum's topics are created the first time `of` is asked for them, and the
 * other lookups go through it. Messages aren't stored here: `messagesOf` picks them out of the
 * chat's history, and unread counts follow from comparing their ids with the topic's read marker.
 * `tell` and `tellInfo` send changes to the program.
 */
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Account } from '.';
import { type Chat, defaultNotifications } from './chats';
import { MESSAGE_ID_STEP } from './history';
import { topicIcon } from './message-parts';

/**
 * Equals the id that `of` gives to the first name in its list, so that topic becomes the general
 * one and `remove` refuses it.
 */
export const GENERAL_TOPIC_ID = 1;

/** The data of a forum topic; its messages are those of the chat with its id. */
export interface Topic {
  info: Td.forumTopicInfo;
  isPinned: boolean;
  notifications: Td.chatNotificationSettings;
  draft: Td.draftMessage | undefined;
  /**
   * Incoming messages with a higher id count as unread.
   */
  lastReadInboxId: number;
}

/** The topics of the account's forums. */
export class Topics {
  /**
   * By chat id, then by topic id; a chat has no entry until `of` has been called for it.
   */
  private readonly forums = new Map<number, Map<number, Topic>>();

  constructor(private readonly account: Account) {}

  /**
   * Throws for a chat that isn't a forum, even if its topics were created earlier, since the
   * switch is checked at each call. Initial ids follow the order of the names: `['News', 'Help']`
   * gives News id 1 and Help id 2.
   */
  of(chat: Chat): Map<number, Topic> {
    if (!chat.group?.switches.is_forum) throw invalid('The chat is not a forum');
    let topics = this.forums.get(chat.id);
    if (!topics) {
      const names = chat.group.topicStories.length > 0 ? chat.group.topicStories : ['General'];
      topics = new Map(names.map((name, place) => [place + 1, this.make(chat, place + 1, name)]));
      this.forums.set(chat.id, topics);
    }
    return topics;
  }

  get(chat: Chat, id: number | undefined): Topic {
    // An omitted id is looked up as 0, which the initial numbering never hands out, so it normally
    // ends in the same refusal as an unknown one.
    const topic = this.of(chat).get(id ?? 0);
    if (!topic) throw invalid('Topic not found');
    return topic;
  }

  object(chat: Chat, topic: Topic): Td.forumTopic {
    const { info, isPinned, notifications, draft, lastReadInboxId } = topic;
    const isHere = this.messagesOf(info.forum_topic_id);
    const [last] = chat.history.page({ fromId: 0, offset: 0, limit: 1 }, isHere);
    const unread = chat.unreadCount === 0 ? [] : this.unread(chat, topic);
    // A draft newer than the last message raises the topic's order too; without messages the
    // creation date is the starting point.
    const date = Math.max(last?.date ?? info.creation_date, draft?.date ?? 0);
    // In `order` the date fills the bits above the lowest 32 and the message's number breaks ties:
    // date 2 and message number 3 give 2 * 2^32 + 3 = "8589934595". It is a string because real
    // dates exceed what a number holds exactly.
    return {
      _: 'forumTopic',
      info,
      last_message: last,
      order: String((BigInt(date) << 32n) + BigInt(Math.floor((last?.id ?? 0) / MESSAGE_ID_STEP))),
      is_pinned: isPinned,
      unread_count: unread.length,
      last_read_inbox_message_id: lastReadInboxId,
      last_read_outbox_message_id: chat.lastReadOutboxId,
      unread_mention_count: 0,
      unread_reaction_count: 0,
      notification_settings: notifications,
      draft_message: draft,
    };
  }

  /**
   * Returns a filter for `history.page`. A message without a forum topic matches no id, not even
   * the general one.
   */
  messagesOf =
    (topicId: number) =>
    ({ topic_id }: Td.message): boolean =>
      topic_id?._ === 'messageTopicForum' && topic_id.forum_topic_id === topicId;

  /**
   * Replaces a topic that already has this id. It sends nothing; telling the program is up to the
   * caller.
   */
  add(chat: Chat, id: number, name: string): Topic {
    const topic = this.make(chat, id, name);
    this.of(chat).set(id, topic);
    return topic;
  }

  /** Devices only get the deletion of its messages. */
  remove(chat: Chat, { info: { forum_topic_id: id } }: Topic): void {
    if (id === GENERAL_TOPIC_ID) throw invalid("General topic can't be deleted");
    // The limit is the size of the whole history, so that the topic's messages aren't cut off at a
    // page.
    const messages = chat.history.page(
      { fromId: 0, offset: 0, limit: chat.history.size },
      this.messagesOf(id),
    );
    // The topic goes before its messages, so whatever the deletion sets off no longer finds it.
    this.of(chat).delete(id);
    this.account.mail.delete(
      chat,
      messages.map((message) => message.id),
    );
  }

  tellInfo({ info }: Topic): void {
    this.account.emit({ _: 'updateForumTopicInfo', info });
  }

  tell(chat: Chat, topic: Topic): void {
    this.account.emit({
      _: 'updateForumTopic',
      chat_id: chat.id,
      forum_topic_id: topic.info.forum_topic_id,
      is_pinned: topic.isPinned,
      last_read_inbox_message_id: topic.lastReadInboxId,
      last_read_outbox_message_id: chat.lastReadOutboxId,
      unread_mention_count: 0,
      unread_reaction_count: 0,
      notification_settings: topic.notifications,
      draft_message: topic.draft,
    });
  }

  /** Marks the message's topic as read up to that message. */
  read(chat: Chat, { id, topic_id }: Td.message): void {
    if (topic_id?._ !== 'messageTopicForum') return;
    const topic = this.get(chat, topic_id.forum_topic_id);
    // The marker moves forward only: reading an older message changes nothing and sends no update.
    if (id <= topic.lastReadInboxId) return;
    topic.lastReadInboxId = id;
    this.tell(chat, topic);
  }

  hasUnread(chat: Chat): boolean {
    return [...this.of(chat).values()].some((topic) => this.unread(chat, topic).length > 0);
  }

  /**
   * Asks for no more messages than the chat itself has unread; outgoing ones never count.
   */
  private unread(chat: Chat, { info, lastReadInboxId }: Topic): Td.message[] {
    const isHere = this.messagesOf(info.forum_topic_id);
    return chat.history.page(
      { fromId: 0, offset: 0, limit: chat.unreadCount },
      (message) => message.id > lastReadInboxId && !message.is_outgoing && isHere(message),
    );
  }

  /**
   * The creation date is that of the message whose id is the topic's id times `MESSAGE_ID_STEP`,
   * or the present if there is none. The read marker starts at the chat's, so messages already
   * read there don't turn up as unread in the topic.
   */
  private make(chat: Chat, id: number, name: string): Topic {
    const { group } = chat;
    return {
      info: {
        _: 'forumTopicInfo',
        chat_id: chat.id,
        forum_topic_id: id,
        name,
        icon: topicIcon(id),
        creation_date: chat.history.get(id * MESSAGE_ID_STEP)?.date ?? this.account.now(),
        creator_id: { _: 'messageSenderUser', user_id: group?.creatorId ?? 0 },
        is_general: id === GENERAL_TOPIC_ID,
        is_outgoing: group?.creatorId === this.account.viewerId,
        is_closed: false,
        is_hidden: false,
        is_name_implicit: false,
      },
      isPinned: false,
      notifications: defaultNotifications,
      draft: undefined,
      lastReadInboxId: chat.lastReadInboxId,
    };
  }
}
