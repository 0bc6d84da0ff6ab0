/*
 * Sends, forwards, edits and deletes messages, and keeps drafts. A new message passes through a
 * chain: the input becomes content, the reply is resolved, the topic follows from the request or
 * the reply, a closed topic is refused, and the account's mail sends the result. Edits share one
 * check of who may edit and one step that changes the message and logs it. Albums, resends and
 * deletions check all their messages before touching the first, so a refusal there leaves nothing
 * half done.
 */
import type { Account } from '../account';
import type { Chat } from '../account/chats';
import { isOrdinary, type Letter } from '../account/mail';
import { hasRight } from '../account/rights';
import { toFormatted } from '../account/text';
import { toCaption, writeContent } from '../account/writing';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';
import { findMessage, messagesOf } from './messages';

const MIN_IN_ALBUM = 2;
const MAX_IN_ALBUM = 10;
const MAX_FORWARDED = 100;

/** The field for a message's topic in requests; some still use only its number. */
type Topical = { readonly topic_id?: Td.MessageTopic$Input | null; readonly message_thread_id?: number };

/** The forum topic or thread in a request, if there is one. */
export function topicOf(chat: Chat, request: object): Td.MessageTopic | undefined {
  const { topic_id, message_thread_id } = request as Topical;
  // A full topic wins over the bare number when a request has both.
  if (topic_id) return topic_id as Td.MessageTopic;
  if (!message_thread_id) return undefined;
  // The same number means a forum topic in a forum and a thread in any other chat, so the chat
  // decides how to read it.
  return chat.group?.switches.is_forum
    ? { _: 'messageTopicForum', forum_topic_id: message_thread_id }
    : { _: 'messageTopicThread', message_thread_id };
}

function replyOf(
  { id, history }: Chat,
  replyTo: Td.InputMessageReplyTo$Input | null | undefined,
): Td.messageReplyToMessage | undefined {
  // Reply targets without a message id, or with the id 0, count as no reply.
  if (!replyTo || !('message_id' in replyTo) || !replyTo.message_id) return undefined;
  // The answered message may be in another chat. Only one in this chat is looked up; a reply to a
  // message elsewhere is passed on unchecked.
  const chat_id = 'chat_id' in replyTo ? (replyTo.chat_id ?? id) : id;
  if (chat_id === id && !history.get(replyTo.message_id)) return undefined; // the library sends it without the reply
  const quote = replyTo.quote?.text;
  return {
    _: 'messageReplyToMessage',
    chat_id,
    message_id: replyTo.message_id,
    quote: quote && {
      _: 'textQuote',
      text: quote as Td.formattedText,
      position: replyTo.quote?.position ?? 0,
      is_manual: true,
    },
    checklist_task_id: 0,
    origin_send_date: 0,
  };
}

/** A reply belongs to the topic of the message that it answers. */
function placeOf(
  chat: Chat,
  request: object,
  replyTo: Td.messageReplyToMessage | undefined,
): Td.MessageTopic | undefined {
  const topic = topicOf(chat, request);
  // The topic named in the request wins. A message answered in another chat says nothing about
  // topics in this one, so it gives none.
  if (topic || !replyTo || replyTo.chat_id !== chat.id) return topic;
  const answered = chat.history.get(replyTo.message_id);
  if (answered?.topic_id) return answered.topic_id;
  // In a supergroup, answering a message that has no topic makes that message the root of a
  // thread: a reply to message 500 goes into thread 500. Other chats have no such threads.
  return chat.group?.kind === 'supergroup'
    ? { _: 'messageTopicThread', message_thread_id: replyTo.message_id }
    : undefined;
}

function requireOpenTopic(account: Account, chat: Chat, topic: Td.MessageTopic | undefined): void {
  if (topic?._ !== 'messageTopicForum') return;
  const { info } = account.topics.get(chat, topic.forum_topic_id);
  // A closed topic still accepts messages from members who may manage topics.
  if (info.is_closed && !hasRight(chat.group!.status, 'can_manage_topics')) throw invalid('TOPIC_CLOSED');
}

/**
 * Builds what is sent for one forwarded message. A copy carries the content alone, with no trace
 * of its origin; a true forward adds the forward info.
 */
function forward(from: Chat, message: Td.message, isCopy: boolean, dropsCaption: boolean): Letter {
  // The caption is dropped only from copies, so remove_caption has no effect on a true forward.
  // The spread makes new content, which leaves the source message its caption.
  const content =
    isCopy && dropsCaption && 'caption' in message.content
      ? { ...message.content, caption: toCaption(undefined) }
      : message.content;
  if (isCopy) return { content };
  const sender = message.sender_id;
  // Channel posts are tested first, because they are credited to the channel and the post, whoever
  // the sender is.
  const origin: Td.MessageOrigin = message.is_channel_post
    ? { _: 'messageOriginChannel', chat_id: from.id, message_id: message.id, author_signature: '' }
    : sender._ === 'messageSenderUser'
      ? { _: 'messageOriginUser', sender_user_id: sender.user_id }
      : { _: 'messageOriginChat', sender_chat_id: sender.chat_id, author_signature: '' };
  // A message that was itself forwarded keeps its first forward info, so the origin stays the
  // original source and not the chat in between.
  return {
    content,
    forwardInfo: message.forward_info ?? {
      _: 'messageForwardInfo',
      origin,
      date: message.date,
      source: undefined,
      public_service_announcement_type: '',
    },
  };
}

function editable(device: Device, request: { readonly chat_id?: number; readonly message_id?: number }) {
  const found = findMessage(device, request);
  const { chat, message } = found;
  // Besides outgoing messages and channel posts, everything in the viewer's chat with themselves
  // may be edited; that chat has the viewer's own id.
  const mayEdit = message.is_outgoing || chat.id === device.account.viewerId || message.is_channel_post;
  if (!mayEdit || !isOrdinary(message)) throw invalid("Message can't be edited");
  return found;
}

function edit({ account }: Device, chat: Chat, message: Td.message, content: Td.MessageContent): void {
  // The copy must come before the edit, which changes the message object in place; taken later,
  // the log would show the new content as the old one.
  const old_message = { ...message };
  account.mail.edit(chat, message, content);
  account.log(chat.group, { _: 'chatEventMessageEdited', old_message, new_message: { ...message } });
}

export const sendingRequests = {
  sendMessage(request, device) {
    const { account } = device;
    const chat = device.chat(request.chat_id);
    const { input_message_content: input } = request;
    const content = writeContent(input, account);
    const replyTo = replyOf(chat, request.reply_to);
    const topic = placeOf(chat, request, replyTo);
    requireOpenTopic(account, chat, topic);
    const message = account.mail.send(chat, { content, replyTo, topic });
    // The draft is cleared only after the message was sent, so a refused message leaves the draft
    // as it was.
    if (input?._ === 'inputMessageText' && input.clear_draft) account.setDraft(chat, topic, undefined);
    return message;
  },

  sendMessageAlbum(request, device) {
    const { account } = device;
    const { input_message_contents: inputs = [] } = request;
    const chat = device.chat(request.chat_id);
    if (inputs.length < MIN_IN_ALBUM) throw invalid('There are too few messages to send');
    if (inputs.length > MAX_IN_ALBUM) throw invalid('There are too many messages to send');
    const replyTo = replyOf(chat, request.reply_to);
    const topic = placeOf(chat, request, replyTo);
    requireOpenTopic(account, chat, topic);
    const contents = inputs.map((input) => writeContent(input, account));
    // Permissions are checked for all contents before the first send, so one forbidden item
    // refuses the whole album instead of leaving part of it in the chat.
    for (const content of contents) account.mail.requirePermission(chat, content);
    const albumId = account.mail.newAlbumId();
    return messagesOf(
      contents.map((content) => account.mail.send(chat, { content, replyTo, topic, albumId })),
    );
  },

  forwardMessages(request, device) {
    const { account } = device;
    const { message_ids = [], send_copy = false, remove_caption = false } = request;
    const chat = device.chat(request.chat_id);
    const from = device.chat(request.from_chat_id);
    if (message_ids.length === 0) throw invalid('There are no messages to forward');
    if (message_ids.length > MAX_FORWARDED) throw invalid('Too many messages to forward');
    // Each id must exceed the one before it, which rules out duplicates too: 3, 7 passes, while 3,
    // 3 and 5, 4 are refused.
    if (message_ids.some((id, place) => place > 0 && id <= message_ids[place - 1]!)) {
      throw invalid('Message identifiers must be in a strictly increasing order');
    }
    const topic = topicOf(chat, request);
    requireOpenTopic(account, chat, topic);
    // Maps the album ids of the source to new ones, so that messages from one album stay together
    // without joining the original album.
    const albums = new Map<string, string>();
    return messagesOf(
      message_ids.map((id) => {
        const message = from.history.get(id);
        // A message that is missing, not ordinary or from a protected chat gives null, and the
        // others are still forwarded.
        if (!message || !isOrdinary(message) || from.record.has_protected_content) return null;
        const { media_album_id: album } = message;
        // The id '0' marks a message outside any album. It never enters the map, so the lookup
        // below gives undefined for it. Two messages of one album and a single one thus get the
        // same new id twice and then none.
        if (album !== '0' && !albums.has(album)) albums.set(album, account.mail.newAlbumId());
        const letter = forward(from, message, send_copy, remove_caption);
        return account.mail.send(chat, { ...letter, topic, albumId: albums.get(album) });
      }),
    );
  },

  resendMessages({ chat_id, message_ids = [] }, device) {
    const chat = device.chat(chat_id);
    // The first pass only checks: a missing message, or one that didn't fail to send, throws
    // before anything is sent again.
    const failed = message_ids.map((id) => {
      const message = chat.history.get(id);
      if (message?.sending_state?._ !== 'messageSendingStateFailed')
        throw invalid("Message can't be re-sent");
      return message;
    });
    return messagesOf(failed.map((message) => device.account.mail.resend(chat, message)));
  },

  async editMessageText(request, device) {
    // Waits before looking up the message, so the checks see its state after the wait and not one
    // from before it.
    await device.connected();
    const { chat, message } = editable(device, request);
    if (request.input_message_content?._ !== 'inputMessageText')
      throw invalid('Input message content type must be InputMessageText');
    // An animated emoji counts as text here, so it can be edited into an ordinary text message.
    if (message.content._ !== 'messageText' && message.content._ !== 'messageAnimatedEmoji') {
      throw invalid('There is no text in the message to edit');
    }
    edit(device, chat, message, writeContent(request.input_message_content, device.account));
    return message;
  },

  async editMessageCaption(request, device) {
    await device.connected();
    const { chat, message } = editable(device, request);
    if (!('caption' in message.content)) throw invalid('There is no caption in the message to edit');
    // Only the caption is replaced; the rest of the content is carried over.
    edit(device, chat, message, { ...message.content, caption: toCaption(request.caption) });
    return message;
  },

  deleteMessages({ chat_id, message_ids = [], revoke = false }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    const mayDelete = chat.group !== null && hasRight(chat.group.status, 'can_delete_messages');
    for (const id of message_ids) {
      const message = chat.history.get(id);
      // The check is skipped for ids not found, messages with a sending state, members who may
      // delete messages, and chats that aren't groups.
      if (!message || message.sending_state || mayDelete || !chat.group) continue;
      const isSupergroup = chat.group.kind !== 'basicGroup';
      // Without revoke, other people's messages can be deleted in a basic group; in other kinds of
      // group the refusal applies with or without it.
      if ((revoke || isSupergroup) && !message.is_outgoing)
        throw invalid("Message can't be deleted for all users");
    }
    // Logging comes before the deletion, while the history still has the messages. Those with a
    // sending state aren't logged, but they are deleted with the rest below.
    for (const message of message_ids.flatMap((id) => chat.history.get(id) ?? [])) {
      if (message.sending_state) continue;
      account.log(chat.group, {
        _: 'chatEventMessageDeleted',
        message,
        can_report_anti_spam_false_positive: false,
      });
    }
    account.mail.delete(chat, message_ids);
    return ok;
  },

  setChatDraftMessage(request, device) {
    const chat = device.chat(request.chat_id);
    const draft = request.draft_message as Td.draftMessage | null | undefined;
    const input = draft?.input_message_text;
    if (draft && input?._ !== 'inputMessageText')
      throw invalid('Input message content type must be InputMessageText');
    const text = input?._ === 'inputMessageText' ? input.text : null;
    const stored = text && device.telegram.trimsDrafts ? toFormatted(text) : text;
    // A draft is worth keeping if it has text or a reply. With neither, kept is undefined, which
    // clears the stored draft just as a null draft does.
    const kept =
      draft && (stored?.text || draft.reply_to)
        ? {
            ...draft,
            input_message_text: { ...input, text: stored } as Td.inputMessageText,
            effect_id: String(draft.effect_id ?? 0),
            date: device.account.now(), // whatever date was sent
          }
        : undefined;
    device.account.setDraft(chat, topicOf(chat, request), kept);
    return ok;
  },

  sendChatAction({ chat_id }, device) {
    // The chat is looked up, but the action itself is neither stored nor announced.
    device.chat(chat_id);
    return ok;
  },
} satisfies Handlers;
