/*
 * Answers requests about messages: pages of history, single messages, threads, links, viewers,
 * read marks, pins and speech recognition. Handlers that name one message resolve it through
 * findMessage and then work on the chat and message it returns. Pinning, unpinning and the viewer
 * list check the same propertiesOf result that getMessageProperties hands out, so an action that
 * is offered is also accepted. Chat history and thread history share readHistory, which remembers
 * in device.readMessages what this device was already given. Refusals are thrown, and requests
 * with nothing to return answer with ok.
 */
import type { Account } from '../account';
import type { Chat } from '../account/chats';
import { MESSAGE_ID_STEP } from '../account/history';
import { isOrdinary } from '../account/mail';
import { isService } from '../account/message-parts';
import { threadRootOf } from '../account/past';
import { hasRight, type Right } from '../account/rights';
import type { Device } from '../device';
import { invalid, notFound } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

/**
 * Cuts the limit and also bounds the offset, where the bound itself is excluded: -99 is accepted
 * and -100 is refused.
 */
const MAX_PAGE_SIZE = 100;
/** Own messages can be changed for two days, in seconds. */
const EDIT_PERIOD = 2 * 24 * 3600;
/** Only small groups provide who has seen a message, and only for a week. */
const VIEWERS_GROUP_SIZE = 100;
const VIEWERS_PERIOD = 7 * 24 * 3600;

interface PageRequest {
  readonly from_message_id?: number;
  readonly offset?: number;
  readonly limit?: number;
}

/** The page that a request describes, checked against the library's rules. */
export function pageOf({ from_message_id = 0, offset = 0, limit = 0 }: PageRequest) {
  // A missing limit has become 0 by now, so a request without one is refused and gets no default
  // page.
  if (limit <= 0) throw invalid('Parameter limit must be positive');
  if (offset > 0) throw invalid('Parameter offset must be non-positive');
  if (offset <= -MAX_PAGE_SIZE) throw invalid('Parameter offset must be greater than -100');
  // The page must reach back at least as far as the negative offset: offset -10 with limit 5 is
  // refused, with limit 10 it passes.
  if (limit < -offset) throw invalid('Parameter limit must be greater than or equal to -offset');
  // A limit that is too large is cut instead of refused, so 500 becomes 100. The offset is at
  // least -99 here, so the cut limit still covers it.
  return { fromId: from_message_id, offset, limit: Math.min(limit, MAX_PAGE_SIZE) };
}

/**
 * Null entries count towards the default total, because it is the plain length of the list.
 */
export function messagesOf(messages: (Td.message | null)[], total_count = messages.length): Td.messages {
  return { _: 'messages', total_count, messages };
}

/** The chat and the message that a request names. */
export function findMessage(
  device: Device,
  { chat_id, message_id }: { readonly chat_id?: number; readonly message_id?: number },
): { chat: Chat; message: Td.message } {
  const chat = device.chat(chat_id);
  // A missing id is looked up as 0 and takes the same path as an unknown one.
  const message = chat.history.get(message_id ?? 0);
  if (!message) throw invalid('Message not found');
  return { chat, message };
}

/**
 * Takes the thread first and the message later, so that the result can be passed on as the filter
 * of a history page. Messages without a topic, or with another kind of topic, do not match.
 */
export const isInThread = (threadId: number) => (message: Td.message) =>
  message.topic_id?._ === 'messageTopicThread' && message.topic_id.message_thread_id === threadId;

/** The chat and the first message of the discussion of a post, or of the answers to a message in a group. */
function findThread(account: Account, chat: Chat, message: Td.message): { chat: Chat; rootId: number } {
  const { group } = chat;
  if (group?.kind === 'channel' && group.linkedChatId) {
    // The thread of a channel post lies in the linked group, so the returned chat differs from the
    // one in the request.
    const discussion = account.chats.open(group.linkedChatId)!;
    // A thread recorded for this chat and message wins; threadRootOf is asked only when there is
    // no such entry.
    const rootId =
      account.threads.get(`${chat.id}:${message.id}`) ??
      threadRootOf(account.index, chat.id, discussion.id, message.id);
    // The root has to carry its own id as its thread. If the discussion does not hold it, the post
    // itself is tested, and a post without that topic ends in the error below.
    if (rootId && isInThread(rootId)(discussion.history.get(rootId) ?? message))
      return { chat: discussion, rootId };
  }
  // Each message of a thread names its root, so the root and any answer to it lead to the same
  // thread.
  if (group?.kind === 'supergroup' && message.topic_id?._ === 'messageTopicThread') {
    return { chat, rootId: message.topic_id.message_thread_id };
  }
  throw invalid('Message has no thread');
}

/** The allowed actions for the message; the program requests them before it offers an action. */
function propertiesOf({ viewerId, now }: Account, chat: Chat, message: Td.message): Td.messageProperties {
  const { group } = chat;
  // False for every right in a private chat, which is why some conditions below test for a null
  // group separately.
  const may = (right: Right) => group !== null && hasRight(group.status, right);
  const ordinary = isOrdinary(message);
  const age = now() - message.date;
  const isProtected = chat.record.has_protected_content;
  // In the chat with oneself all messages count as own, whatever their direction.
  const isOwn = message.is_outgoing || chat.id === viewerId;
  const isChannel = group?.kind === 'channel';
  const hasText = 'caption' in message.content || message.content._ === 'messageText';
  const isSupergroup = group !== null && group.kind !== 'basicGroup';
  // Two conditions must hold: authorship or the channel's editing right, and an age below the
  // limit or the right to pin. An own message that is three days old has an age of 259200 seconds
  // against 172800, so it can be edited only with can_pin_messages. In a private chat that right
  // is missing, so the period is final.
  const canBeEdited =
    ordinary &&
    hasText &&
    (isOwn || (isChannel && may('can_edit_messages'))) &&
    (age < EDIT_PERIOD || may('can_pin_messages'));
  // While sending_state is set, deletion for everybody, replies, links and viewers stay off. In a
  // private chat messages of both sides can be deleted for everybody, and the read date needs an
  // own message that lastReadOutboxId has reached. Pinning in a group is open to members as well
  // if the chat's general permissions allow it. Actions with a literal false are not offered for
  // any message.
  return {
    _: 'messageProperties',
    can_add_offer: false,
    can_add_tasks: false,
    can_be_approved: false,
    can_be_copied: ordinary && !isProtected,
    can_be_copied_to_secret_chat: false,
    can_be_declined: false,
    can_be_deleted_only_for_self: !isSupergroup,
    can_be_deleted_for_all_users:
      !message.sending_state && (isOwn || group === null || may('can_delete_messages')),
    can_be_edited: canBeEdited,
    can_be_forwarded: ordinary && !isProtected,
    can_be_paid: false,
    can_be_pinned:
      ordinary && (group === null || may('can_pin_messages') || chat.record.permissions.can_pin_messages),
    can_be_replied: !message.sending_state && !isChannel,
    can_be_replied_in_another_chat: ordinary && !isProtected,
    can_be_saved: !isService(message.content) && !isProtected,
    can_be_shared_in_story: false,
    can_edit_media: canBeEdited && 'caption' in message.content,
    can_edit_scheduling_state: false,
    can_edit_suggested_post_info: false,
    can_get_author: false,
    can_get_embedding_code: false,
    can_get_link: isSupergroup && !message.sending_state,
    can_get_media_timestamp_links: false,
    can_get_message_thread: message.interaction_info?.reply_info !== undefined,
    can_get_read_date: group === null && isOwn && chat.id !== viewerId && message.id <= chat.lastReadOutboxId,
    can_get_statistics: false,
    can_get_video_advertisements: false,
    can_get_viewers:
      !message.sending_state &&
      isOwn &&
      group !== null &&
      !isChannel &&
      group.memberCount <= VIEWERS_GROUP_SIZE &&
      age < VIEWERS_PERIOD,
    can_mark_tasks_as_done: false,
    can_recognize_speech:
      message.content._ === 'messageVoiceNote' || message.content._ === 'messageVideoNote',
    can_report_chat: !isOwn && isSupergroup,
    can_report_reactions: false,
    can_report_supergroup_spam: false,
    can_set_fact_check: false,
    has_protected_content_by_current_user: false,
    has_protected_content_by_other_user: false,
    need_show_statistics: false,
  };
}

/**
 * Part of a history as the library returns it, which may be less than requested: only the message itself if
 * the library has not read it yet, otherwise one message less.
 */
export function readHistory(
  device: Device,
  { id, history }: Chat,
  request: PageRequest,
  keep?: (message: Td.message) => boolean,
): Td.messages {
  const page = pageOf(request);
  const found = history.page(page, keep);
  // Present only if the page contains the message that the request starts from.
  const anchor = found.find((message) => message.id === page.fromId);
  // The set is kept per chat, so the plain history and the threads of one chat share it. It must
  // be stored again, since the first request for a chat creates it.
  const read = device.readMessages.get(id) ?? new Set<number>();
  device.readMessages.set(id, read);
  // A place is new if this device was not given its message before. Continuing from a message of
  // an earlier answer is therefore not a new place.
  const isNewPlace = anchor !== undefined && !read.has(anchor.id);
  // For limit 20 from an unread message the first answer holds that message alone, and the same
  // request repeated gives up to 19. The lower bound of 1 keeps limit 1 from returning nothing
  // forever. Callers have to go on asking and must not take a short page for the end.
  const given = isNewPlace ? [anchor] : found.slice(0, Math.max(1, page.limit - 1));
  for (const message of given) read.add(message.id);
  // The total is the number of messages given, not the size of the history.
  return messagesOf(given);
}

export const messageRequests = {
  getChatHistory: (request, device) => readHistory(device, device.chat(request.chat_id), request),

  // This request and the local one below read the same history, so they find the same messages.
  getMessage: (request, device) => findMessage(device, request).message,
  getMessageLocally: (request, device) => findMessage(device, request).message,

  getMessages({ chat_id, message_ids = [] }, device) {
    const { history } = device.chat(chat_id);
    // Unknown ids give null in their place, so the answer lines up with message_ids.
    return messagesOf(message_ids.map((id) => history.get(id) ?? null));
  },

  getRepliedMessage(request, device) {
    const { message } = findMessage(device, request);
    if (message.reply_to?._ !== 'messageReplyToMessage') throw notFound();
    // The reply carries its own chat and message ids, so a message from another chat is looked up
    // there. If it is gone, the refusal is that of findMessage.
    return findMessage(device, message.reply_to).message;
  },

  getChatPinnedMessage({ chat_id }, device) {
    // Asks the history directly and not through readHistory, so the lookup leaves no trace in
    // device.readMessages.
    const [message] = device
      .chat(chat_id)
      .history.page({ fromId: 0, offset: 0, limit: 1 }, (it) => it.is_pinned);
    if (!message) throw notFound();
    return message;
  },

  getChatMessageByDate({ chat_id, date = 0 }, device) {
    const { history } = device.chat(chat_id);
    const ids = history.ids;
    // Binary search for the number of messages dated up to the given date; it relies on dates that
    // do not fall along the ids. Everything before low is dated at or before it, everything from
    // high on is later. With dates 10, 20, 20, 30 and date 20, low ends at 3 and index 2 is the
    // answer, the last of the equal ones.
    let low = 0;
    let high = ids.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (history.dateOf(ids[middle]!) <= date) low = middle + 1;
      else high = middle;
    }
    // With low at 0 every message is later than the date; the lookup then falls back to id 0.
    const message = history.get(ids[low - 1] ?? 0);
    if (!message) throw notFound();
    return message;
  },

  getMessageProperties(request, device) {
    const { chat, message } = findMessage(device, request);
    return propertiesOf(device.account, chat, message);
  },

  getMessageThread(request, device) {
    const { account } = device;
    const found = findMessage(device, request);
    const thread = findThread(account, found.chat, found.message);
    const root = thread.chat.history.get(thread.rootId)!;
    // The chat and thread ids are those of the thread, which for a channel post means the
    // discussion group. Callers need them to address the thread afterwards.
    return {
      _: 'messageThreadInfo',
      chat_id: thread.chat.id,
      message_thread_id: thread.rootId,
      reply_info: root.interaction_info?.reply_info,
      unread_message_count: 0,
      messages: [root],
    };
  },

  getMessageThreadHistory(request, device) {
    const found = findMessage(device, request);
    const { chat, rootId } = findThread(device.account, found.chat, found.message);
    // The message_id has only chosen the thread; from_message_id is searched in the thread's chat,
    // which may be another one than chat_id.
    return readHistory(device, chat, request, isInThread(rootId));
  },

  getMessageLink(request, device) {
    const { chat, message } = findMessage(device, request);
    const { group } = chat;
    if (!group || group.kind === 'basicGroup')
      throw invalid('Message links are available only for messages in supergroups and channel chats');
    const name = group.switches.usernames?.active_usernames[0];
    // Links count in whole steps: an id of five times MESSAGE_ID_STEP gives 5, and so do the ids
    // up to the next multiple.
    const number = Math.floor(message.id / MESSAGE_ID_STEP);
    // Without an active username the link is built from the group's own id, and is_public is
    // false.
    const link = name ? `https://t.me/${name}/${number}` : `https://t.me/c/${group.id}/${number}`;
    return { _: 'messageLink', link, is_public: name !== undefined };
  },

  getMessageViewers(request, device) {
    const { account } = device;
    const { chat, message } = findMessage(device, request);
    // Besides the rights this ensures that the chat has a group, which the assertion below depends
    // on.
    if (!propertiesOf(account, chat, message).can_get_viewers)
      throw invalid("Message viewers can't be received");
    const others = chat.group!.writerIds(5).filter((id) => id !== account.viewerId);
    // The dates are made up, one minute apart: a message dated 1000 was viewed at 1060, then at
    // 1120.
    const viewers = others.map((user_id, place) => ({
      _: 'messageViewer' as const,
      user_id,
      view_date: message.date + 60 * (place + 1),
    }));
    return { _: 'messageViewers', viewers };
  },

  getMessageReadDate(request, device) {
    const { chat, message } = findMessage(device, request);
    if (chat.group || !message.is_outgoing) throw invalid("Message read date can't be received");
    // The read mark is an id, so an outgoing message counts as read once the mark has reached or
    // passed it.
    if (message.id > chat.lastReadOutboxId) return { _: 'messageReadDateUnread' };
    return { _: 'messageReadDateRead', read_date: message.date + 60 };
  },

  viewMessages({ chat_id, message_ids = [], source, force_read = false }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    // Ids that the history does not know are dropped, so the lookups below can assert a result.
    const seen = message_ids.filter((id) => chat.history.get(id));
    // Messages count as viewed only while the chat is open on this device, unless force_read is
    // set.
    if (seen.length === 0 || !(force_read || device.openChats.has(chat.id))) return ok;
    // Mentions are read for any source, so this has to precede the return for other sources.
    for (const id of seen) account.mail.readMention(chat, chat.history.get(id)!);
    // Each history has a place of its own up to which it was read.
    const isTopic = source?._ === 'messageSourceForumTopicHistory';
    // A missing source is treated like the chat history. Views from elsewhere do not move a read
    // mark.
    if (source && !isTopic && source._ !== 'messageSourceChatHistory') return ok;
    for (const id of seen) account.topics.read(chat, chat.history.get(id)!);
    const last = Math.max(...seen);
    // Must follow the loop that reads the topics, or the messages just seen could still count as
    // unread. Viewing a topic moves the mark of the whole chat only when no topic has unread
    // messages left.
    const isRead = !isTopic || !account.topics.hasUnread(chat);
    // The mark only moves forward: seeing message 40 with the mark at 60 changes nothing.
    if (isRead && last > chat.lastReadInboxId) account.readChat(chat, last);
    return ok;
  },

  openMessageContent(request, device) {
    const { chat, message } = findMessage(device, request);
    const { content } = message;
    if (content._ === 'messageVoiceNote') content.is_listened = true;
    if (content._ === 'messageVideoNote') content.is_viewed = true;
    // Sent for every kind of content, though only voice and video notes have a flag to set.
    device.account.emit({ _: 'updateMessageContentOpened', chat_id: chat.id, message_id: message.id });
    return ok;
  },

  // The notification flag is split off and ignored; pinning works the same with or without it.
  pinChatMessage({ disable_notification: _quiet, ...request }, device) {
    const { account } = device;
    const { chat, message } = findMessage(device, request);
    if (!propertiesOf(account, chat, message).can_be_pinned) {
      throw invalid('Not enough rights to manage pinned messages in the chat');
    }
    account.mail.pin(chat, message, true);
    // The log gets a shallow copy, so later changes to the message's own fields do not rewrite the
    // entry.
    account.log(chat.group, { _: 'chatEventMessagePinned', message: { ...message } });
    // The service message about the pin is left out in channels and for a pin that only the user
    // sees.
    if (chat.group?.kind !== 'channel' && !request.only_for_self) {
      account.mail.receive(chat, {
        content: { _: 'messagePinMessage', message_id: message.id },
        sender: { _: 'messageSenderUser', user_id: account.viewerId },
      });
    }
    return ok;
  },

  unpinChatMessage(request, device) {
    const { account } = device;
    const { chat, message } = findMessage(device, request);
    if (!propertiesOf(account, chat, message).can_be_pinned) {
      throw invalid('Not enough rights to manage pinned messages in the chat');
    }
    account.mail.pin(chat, message, false);
    account.log(chat.group, { _: 'chatEventMessageUnpinned', message: { ...message } });
    return ok;
  },

  unpinAllChatMessages({ chat_id }, device) {
    const chat = device.chat(chat_id);
    // The limit is the size of the history, so one page covers it all; pageOf would cut it at 100.
    // The list is complete before the first message is unpinned, so the filter is not affected by
    // the changes.
    const pinned = chat.history.page(
      { fromId: 0, offset: 0, limit: chat.history.size },
      (it) => it.is_pinned,
    );
    for (const message of pinned) device.account.mail.pin(chat, message, false);
    return ok;
  },

  recognizeSpeech(request, device) {
    const { chat, message } = findMessage(device, request);
    const { content } = message;
    const note =
      content._ === 'messageVoiceNote'
        ? content.voice_note
        : content._ === 'messageVideoNote'
          ? content.video_note
          : null;
    if (!note) throw invalid('Invalid message specified');
    // The text is fixed and does not depend on the recording. It has to be set before
    // contentChanged is called with the message.
    note.speech_recognition_result = {
      _: 'speechRecognitionResultText',
      text: 'Hello, it is me. I will call again later.',
    };
    device.account.mail.contentChanged(chat, message);
    return ok;
  },
} satisfies Handlers;
