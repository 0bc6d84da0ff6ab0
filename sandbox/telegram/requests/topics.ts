/*
 * Answers the requests about the topics of a forum group, with the state kept in device.account.
 * Handlers for an existing topic look it up through findTopic, and those that need a right pass
 * requireManager before anything changes. Creating, editing, closing and hiding then update the
 * topic's info, announce it through account.topics, log an event for the group and post a service
 * message through report. Pinning and notification settings are only announced, and a deletion is
 * only removed and logged.
 */
import type { Chat } from '../account/chats';
import { hasRight } from '../account/rights';
import { GENERAL_TOPIC_ID, type Topic } from '../account/topics';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';
import { readHistory } from './messages';
import { toNotifications } from './notifications';

/**
 * Longer names are cut to this many UTF-16 units by nameOf rather than refused.
 */
const MAX_NAME_LENGTH = 128;
const MAX_PINNED = 5;

type Named = { readonly chat_id?: number; readonly forum_topic_id?: number };

/**
 * Resolves the chat first, because topics are looked up within a chat. Handlers may pass their
 * whole request, as only the two ids are read.
 */
function findTopic(device: Device, { chat_id, forum_topic_id }: Named): { chat: Chat; topic: Topic } {
  const chat = device.chat(chat_id);
  return { chat, topic: device.account.topics.get(chat, forum_topic_id) };
}

/** A topic's creator may change it; others need the right to. */
function requireManager({ group }: Chat, topic?: Topic): void {
  // Without a topic the first test is true, so the right is required even of a creator. Pinning
  // and hiding rely on this by passing the chat alone.
  if (!topic?.info.is_outgoing && !hasRight(group!.status, 'can_manage_topics')) {
    throw invalid('Not enough rights to edit the topic');
  }
}

/**
 * A missing name counts as empty and is refused like one made of spaces. Trimming comes before
 * cutting, so spaces in front don't use up the allowed length.
 */
function nameOf(name = ''): string {
  const trimmed = name.trim();
  if (trimmed === '') throw invalid('Title must be non-empty');
  return trimmed.slice(0, MAX_NAME_LENGTH);
}

/** Adds the service message for a change of a topic. */
function report(device: Device, chat: Chat, topicId: number, content: Td.MessageContent): void {
  const { mail, viewerId } = device.account;
  mail.receive(chat, {
    content,
    sender: { _: 'messageSenderUser', user_id: viewerId },
    topic: { _: 'messageTopicForum', forum_topic_id: topicId },
  });
}

export const topicRequests = {
  getForumTopics(request, device) {
    const { account } = device;
    const chat = device.chat(request.chat_id);
    // A request without a limit gets 0 here and is refused below.
    const { query = '', offset_message_id = 0, offset_forum_topic_id = 0, limit = 0 } = request;
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // An empty query keeps every topic, since any string includes the empty one.
    const wanted = query.trim().toLowerCase();
    // Pinned topics come first, then those with the higher order. The orders are compared as
    // BigInt because they are 64-bit numbers held as text, which Number could round and a text
    // comparison would misplace.
    const topics = [...account.topics.of(chat).values()]
      .filter(({ info }) => info.name.toLowerCase().includes(wanted))
      .map((topic) => account.topics.object(chat, topic))
      .sort(
        (one, other) =>
          Number(other.is_pinned) - Number(one.is_pinned) ||
          (BigInt(other.order) > BigInt(one.order) ? 1 : -1),
      );
    // The page starts after the topic named by the offset: found at index 99, it gives a start of
    // 100. A topic that is no longer listed gives -1, so the listing starts again at 0.
    const last = topics.findIndex(({ info }) => info.forum_topic_id === offset_forum_topic_id);
    const start = offset_message_id === 0 && offset_forum_topic_id === 0 ? 0 : last + 1;
    // At most 100 topics are given whatever the limit: with 250 topics, a start of 100 and a limit
    // of 200, the page holds indexes 100 to 199.
    const page = topics.slice(start, start + Math.min(limit, 100));
    // Only a page with more topics after it has an end. On the last page all three next offsets
    // are therefore 0.
    const end = start + page.length < topics.length ? page.at(-1) : undefined;
    return {
      _: 'forumTopics',
      total_count: topics.length,
      topics: page,
      next_offset_date: end?.last_message?.date ?? 0,
      next_offset_message_id: end?.last_message?.id ?? 0,
      next_offset_forum_topic_id: end?.info.forum_topic_id ?? 0,
    };
  },

  getForumTopic(request, device) {
    const { chat, topic } = findTopic(device, request);
    return device.account.topics.object(chat, topic);
  },

  getForumTopicHistory(request, device) {
    const { chat, topic } = findTopic(device, request);
    const isHere = device.account.topics.messagesOf(topic.info.forum_topic_id);
    return readHistory(device, chat, request, isHere);
  },

  getForumTopicLink(request, device) {
    const { chat, topic } = findTopic(device, request);
    return {
      _: 'messageLink',
      link: `https://t.me/c/${chat.group!.id}/${topic.info.forum_topic_id}`,
      is_public: false,
    };
  },

  createForumTopic({ chat_id, name, icon }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    account.topics.of(chat);
    // Either the chat's general permission or the viewer's own right is enough.
    const mayCreate =
      chat.record.permissions.can_create_topics || hasRight(chat.group!.status, 'can_manage_topics');
    if (!mayCreate) throw invalid('Not enough rights to create a topic');
    // The name is checked before the topic is added, so a refused name leaves no topic behind.
    const title = nameOf(name);
    const id = chat.history.nextNumber; // a topic's id is that of the message about its creation
    const topic = account.topics.add(chat, id, title);
    // Fills in the info before it is announced, logged and returned. Icon fields left out of the
    // request keep the values the new topic already has, and the emoji id becomes text.
    Object.assign(topic.info, {
      creator_id: { _: 'messageSenderUser', user_id: account.viewerId },
      is_outgoing: true,
      icon: { ...topic.info.icon, ...icon, custom_emoji_id: String(icon?.custom_emoji_id ?? 0) },
    });
    account.topics.tellInfo(topic);
    account.log(chat.group, { _: 'chatEventForumTopicCreated', topic_info: topic.info });
    report(device, chat, id, {
      _: 'messageForumTopicCreated',
      name: title,
      is_name_implicit: false,
      icon: topic.info.icon,
    });
    return topic.info;
  },

  editForumTopic(request, device) {
    const { chat, topic } = findTopic(device, request);
    requireManager(chat, topic);
    const { name = '', edit_icon_custom_emoji = false, icon_custom_emoji_id = '0' } = request;
    // This stays the state before the edit, because the changes below replace topic.info with
    // copies instead of writing into it.
    const old_topic_info = topic.info;
    // A blank or unchanged name means no renaming, so an edit of the icon alone needs no name.
    const isRenamed = name.trim() !== '' && name.trim() !== topic.info.name;
    if (isRenamed) topic.info = { ...topic.info, name: nameOf(name) };
    if (edit_icon_custom_emoji) {
      const icon = { ...topic.info.icon, custom_emoji_id: String(icon_custom_emoji_id) };
      topic.info = { ...topic.info, icon };
    }
    device.account.topics.tellInfo(topic);
    device.account.log(chat.group, {
      _: 'chatEventForumTopicEdited',
      old_topic_info,
      new_topic_info: topic.info,
    });
    // An empty name in the service message stands for a name that was not changed.
    report(device, chat, topic.info.forum_topic_id, {
      _: 'messageForumTopicEdited',
      name: isRenamed ? topic.info.name : '',
      edit_icon_custom_emoji_id: edit_icon_custom_emoji,
      icon_custom_emoji_id: String(icon_custom_emoji_id),
    });
    return ok;
  },

  toggleForumTopicIsClosed({ is_closed = false, ...request }, device) {
    const { chat, topic } = findTopic(device, request);
    requireManager(chat, topic);
    topic.info = { ...topic.info, is_closed };
    device.account.log(chat.group, { _: 'chatEventForumTopicToggleIsClosed', topic_info: topic.info });
    device.account.topics.tellInfo(topic);
    report(device, chat, topic.info.forum_topic_id, { _: 'messageForumTopicIsClosedToggled', is_closed });
    return ok;
  },

  toggleGeneralForumTopicIsHidden({ chat_id, is_hidden = false }, device) {
    const { chat, topic } = findTopic(device, { chat_id, forum_topic_id: GENERAL_TOPIC_ID });
    requireManager(chat);
    // Hiding the general topic also closes it, and showing it opens it again.
    topic.info = { ...topic.info, is_hidden, is_closed: is_hidden };
    device.account.log(chat.group, { _: 'chatEventForumTopicToggleIsHidden', topic_info: topic.info });
    device.account.topics.tellInfo(topic);
    report(device, chat, GENERAL_TOPIC_ID, { _: 'messageForumTopicIsHiddenToggled', is_hidden });
    return ok;
  },

  toggleForumTopicIsPinned({ is_pinned = false, ...request }, device) {
    const { chat, topic } = findTopic(device, request);
    requireManager(chat);
    const { topics } = device.account;
    // The topic itself is left out of the count, so pinning one of five pinned topics again
    // passes, while pinning a sixth is refused.
    const pinned = [...topics.of(chat).values()].filter((it) => it.isPinned && it !== topic);
    if (is_pinned && pinned.length >= MAX_PINNED) throw invalid('PINNED_TOO_MUCH');
    topic.isPinned = is_pinned;
    topics.tell(chat, topic);
    return ok;
  },

  setForumTopicNotificationSettings({ notification_settings, ...request }, device) {
    const { chat, topic } = findTopic(device, request);
    topic.notifications = toNotifications(notification_settings);
    device.account.topics.tell(chat, topic);
    return ok;
  },

  deleteForumTopic(request, device) {
    const { chat, topic } = findTopic(device, request);
    requireManager(chat, topic);
    const { account } = device;
    account.topics.remove(chat, topic);
    account.log(chat.group, { _: 'chatEventForumTopicDeleted', topic_info: topic.info });
    return ok;
  },
} satisfies Handlers;
