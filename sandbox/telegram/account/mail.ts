/*
 * Builds messages, keeps them in a chat's history and reports what happens to them as updates
 * through the account. A message from somebody else goes through receive and gets its lasting id
 * at once. The user's own message goes through send, which stores a pending copy under a temporary
 * id and queues it; transmit later replaces that copy with a delivered or a failed one under a new
 * id. Both paths share compose, which only builds, and arrive, which stores and announces. The
 * chat's history, unread count and read marker are shared by nearly all methods, so they are
 * changed before the update that reports them is emitted.
 */
import sharp from 'sharp';
import { invalid, Refusal, tooManyRequests } from '../refusal';
import type { Td } from '../td';
import type { Account } from '.';
import { letBotAnswer } from './bots';
import type { Chat } from './chats';
import type { Group } from './groups';
import { MESSAGE_ID_STEP } from './history';
import { isService, plainMessage, replyInfo } from './message-parts';
import { hasRight, type Permission } from './rights';

/** The parts of a new message. */
export interface Letter {
  content: Td.MessageContent;
  /**
   * When this is left out, the message counts as the user's own, even in a channel, where the
   * channel is shown as the sender.
   */
  sender?: Td.MessageSender;
  replyTo?: Td.MessageReplyTo;
  /**
   * When this is left out in a forum, compose files the message under topic 1.
   */
  topic?: Td.MessageTopic;
  albumId?: string;
  forwardInfo?: Td.messageForwardInfo;
  viaBotId?: number;
  replyMarkup?: Td.ReplyMarkup;
}

/** Sends, receives, edits and deletes messages. */
export class Mail {
  /** The last message being sent in each chat; Telegram accepts them one after another. */
  private readonly outboxes = new Map<number, Promise<void>>();
  /**
   * Clock time in milliseconds of the user's last message that passed the slow mode check, by chat
   * id. Groups without slow mode, and those the user manages, get no entry.
   */
  private readonly lastSent = new Map<number, number>();
  private lastAlbum = 0;
  /** Every message by somebody else since the sandbox began. */
  readonly received: Td.message[] = [];

  constructor(private readonly account: Account) {}

  /**
   * Ids are strings and differ within one Mail: the first call returns "13000000001", the second
   * "13000000002". Messages outside an album carry "0" instead.
   */
  newAlbumId(): string {
    this.lastAlbum += 1;
    return String(13_000_000_000 + this.lastAlbum);
  }

  /** Adds a message by somebody else, or a service message about the user's action. */
  receive(chat: Chat, letter: Letter): Td.message {
    const message = this.compose(chat, chat.history.nextId(), letter);
    // Not new means the user's own action or a message in the chat with themselves; neither may
    // raise the unread count or enter the received list.
    const isNew = !message.is_outgoing && chat.id !== this.account.viewerId;
    // Set before arrive, so that the announced message already carries the flag. Outside groups it
    // stays false.
    message.contains_unread_mention = isNew && chat.group !== null && this.namesViewer(chat, message);
    if (isNew) this.received.push(message);
    // With nothing unread, the user's own message moves the read marker up to itself. While
    // something is unread the marker must stay, or the waiting messages would count as read.
    if (isNew) chat.unreadCount += 1;
    else if (chat.unreadCount === 0) chat.lastReadInboxId = message.id;
    this.arrive(chat, message);
    if (message.contains_unread_mention) this.countMentions(chat, 1);
    if (isNew) this.tellUnread(chat);
    this.showKeyboard(chat, message);
    // For a channel post this calls receive again with the discussion group as the chat. The
    // nesting ends there unless that chat is a channel too.
    this.discuss(chat, message);
    return message;
  }

  /** Sends the user's message; returns it in the sending state, and the outcome follows in updates. */
  send(chat: Chat, letter: Letter): Td.message {
    // Missing rights throw here, before anything is stored. Slow mode, spam limits and bad photos
    // are found only in transmit and show up as a failed message.
    this.requirePermission(chat, letter.content);
    const message = this.compose(chat, chat.history.temporaryId(), letter);
    message.sending_state = { _: 'messageSendingStatePending', sending_id: message.id % 1_000_000 };
    this.arrive(chat, message);
    this.dispatch(chat, message);
    return message;
  }

  /** Retries sending a failed message. */
  resend(chat: Chat, failed: Td.message): Td.message {
    // The new attempt gets its own id, so the failed copy is removed and reported as deleted
    // first; otherwise the chat would show both.
    chat.history.remove([failed.id]);
    this.account.emit(deletion(chat, [failed.id]));
    const message: Td.message = {
      ...failed,
      id: chat.history.temporaryId(),
      date: this.account.now(),
      sending_state: { _: 'messageSendingStatePending', sending_id: failed.id % 1_000_000 },
    };
    this.arrive(chat, message);
    this.dispatch(chat, message);
    return message;
  }

  /**
   * Changes the given message itself, so it must be the object that the history holds. Two updates
   * follow: one with the new content, one with the edit date and the buttons.
   */
  edit(chat: Chat, message: Td.message, content: Td.MessageContent): void {
    message.content = content;
    message.edit_date = this.account.now();
    chat.history.editedIds.add(message.id);
    this.contentChanged(chat, message);
    this.account.emit({
      _: 'updateMessageEdited',
      chat_id: chat.id,
      message_id: message.id,
      edit_date: message.edit_date,
      reply_markup: message.reply_markup,
    });
    // The chat list shows only the last message, so an edit further up does not concern it.
    if (chat.history.lastId === message.id) this.account.lastMessageChanged(chat);
  }

  /**
   * Only announces: the caller must already have put the new content into the message. No edit
   * date is touched.
   */
  contentChanged(chat: Chat, { id, content }: Td.message): void {
    this.account.emit({
      _: 'updateMessageContent',
      chat_id: chat.id,
      message_id: id,
      new_content: content,
    });
  }

  delete(chat: Chat, messageIds: readonly number[]): void {
    // Read before the removal, to tell afterwards whether the chat's last message has gone.
    const { lastId } = chat.history;
    const deleted = chat.history.remove(messageIds);
    // When none of the ids was in the history, no update is sent.
    if (deleted.length === 0) return;
    this.account.emit(deletion(chat, deleted));
    // Counts the incoming messages left after the read marker. With 5 unread and 2 of those
    // deleted it gives 3, and the count drops to 3. It is never raised here, and deleting messages
    // already read changes nothing.
    const unread = chat.history.incomingAfter(chat.lastReadInboxId);
    if (chat.unreadCount > unread) {
      chat.unreadCount = unread;
      this.tellUnread(chat);
    }
    if (chat.history.lastId !== lastId) this.account.lastMessageChanged(chat);
  }

  /** Deletes the whole history. */
  clear(chat: Chat): void {
    // The ids are copied first, so the list stays fixed while the history shrinks.
    this.delete(chat, [...chat.history.ids]);
  }

  /** Replaces the counts of views, replies and reactions. */
  interact(chat: Chat, message: Td.message, change: Partial<Td.messageInteractionInfo>): void {
    // A message without counts starts from zero. Fields missing from the change keep their value:
    // adding reply_info to a post with 5 views leaves the 5.
    const before = message.interaction_info ?? {
      _: 'messageInteractionInfo',
      view_count: 0,
      forward_count: 0,
    };
    message.interaction_info = { ...before, ...change };
    this.account.emit({
      _: 'updateMessageInteractionInfo',
      chat_id: chat.id,
      message_id: message.id,
      interaction_info: message.interaction_info,
    });
  }

  pin(chat: Chat, message: Td.message, isPinned: boolean): void {
    message.is_pinned = isPinned;
    this.account.emit({
      _: 'updateMessageIsPinned',
      chat_id: chat.id,
      message_id: message.id,
      is_pinned: isPinned,
    });
  }

  /** Marks a mention of the user as read. */
  readMention(chat: Chat, message: Td.message): void {
    // Makes a second call harmless: each mention lowers the count once.
    if (!message.contains_unread_mention) return;
    message.contains_unread_mention = false;
    // Must come before the next update, which reports the lowered count as well.
    this.countMentions(chat, -1);
    this.account.emit({
      _: 'updateMessageMentionRead',
      chat_id: chat.id,
      message_id: message.id,
      unread_mention_count: chat.record.unread_mention_count,
    });
  }

  private countMentions(chat: Chat, change: number): void {
    chat.record.unread_mention_count += change;
    const { unread_mention_count } = chat.record;
    this.account.emit({ _: 'updateChatUnreadMentionCount', chat_id: chat.id, unread_mention_count });
  }

  /** Whether the message is a reply to the user or mentions them. */
  private namesViewer(chat: Chat, { content, reply_to }: Td.message): boolean {
    // The answered message is looked up in this chat's history only. If it is no longer there, the
    // text alone decides.
    const answered =
      reply_to?._ === 'messageReplyToMessage' ? chat.history.get(reply_to.message_id) : undefined;
    if (answered?.is_outgoing) return true;
    const name = this.account.people.viewer.usernames?.editable_username;
    // Only text messages are searched, not captions, and a viewer without a public name cannot be
    // mentioned this way.
    return content._ === 'messageText' && name !== undefined && content.text.text.includes(`@${name}`);
  }

  private compose(chat: Chat, id: number, letter: Letter): Td.message {
    const { viewerId } = this.account;
    // In a channel every post is signed by the channel, whatever sender the letter names. The
    // letter still decides the direction: no sender makes the post outgoing, another person as
    // sender makes it incoming.
    const isChannel = chat.group?.kind === 'channel';
    const sender: Td.MessageSender = isChannel
      ? { _: 'messageSenderChat', chat_id: chat.id }
      : (letter.sender ?? { _: 'messageSenderUser', user_id: viewerId });
    return {
      ...plainMessage,
      id,
      chat_id: chat.id,
      sender_id: sender,
      is_outgoing:
        letter.sender === undefined || (sender._ === 'messageSenderUser' && sender.user_id === viewerId),
      is_channel_post: isChannel,
      can_be_saved: !chat.record.has_protected_content,
      date: this.account.now(),
      content: letter.content,
      reply_to: letter.replyTo,
      topic_id:
        letter.topic ??
        (chat.group?.switches.is_forum ? { _: 'messageTopicForum', forum_topic_id: 1 } : undefined),
      media_album_id: letter.albumId ?? '0',
      forward_info: letter.forwardInfo,
      via_bot_user_id: letter.viaBotId ?? 0,
      reply_markup: letter.replyMarkup,
      interaction_info: isChannel
        ? { _: 'messageInteractionInfo', view_count: 1, forward_count: 0 }
        : undefined,
    };
  }

  private arrive(chat: Chat, message: Td.message): void {
    // Comes first, because the steps below look messages up in the history.
    chat.history.add(message);
    // A chat that is in no list appears in the main one with its first message. A group the viewer
    // has not joined stays out, for example when they only comment in it.
    if (chat.list === null && (!chat.group || chat.group.isMember(this.account.viewerId))) chat.list = 'main';
    this.account.emit({ _: 'updateNewMessage', message });
    this.account.lastMessageChanged(chat);
    this.countReply(chat, message);
  }

  private showKeyboard(chat: Chat, message: Td.message): void {
    const kind = message.reply_markup?._;
    // Other markup, such as inline buttons, belongs to its message and leaves the chat's keyboard
    // alone.
    if (kind !== 'replyMarkupShowKeyboard' && kind !== 'replyMarkupRemoveKeyboard') return;
    const reply_markup_message = kind === 'replyMarkupShowKeyboard' ? message : undefined;
    // 0 stands for no keyboard; the update then carries no message either.
    chat.record.reply_markup_message_id = reply_markup_message?.id ?? 0;
    this.account.emit({ _: 'updateChatReplyMarkup', chat_id: chat.id, reply_markup_message });
  }

  /**
   * Reports the marker and the count as they are now, so both must be set beforehand.
   */
  private tellUnread(chat: Chat): void {
    this.account.emit({
      _: 'updateChatReadInbox',
      chat_id: chat.id,
      last_read_inbox_message_id: chat.lastReadInboxId,
      unread_count: chat.unreadCount,
    });
    this.account.chatMoved(chat);
  }

  /**
   * Every reply in a thread is counted for its first message, and for the channel post that this belongs to.
   */
  private countReply(chat: Chat, { id, topic_id }: Td.message): void {
    // The first message of a thread has the thread's own id and is not a reply to itself.
    if (topic_id?._ !== 'messageTopicThread' || topic_id.message_thread_id === id) return;
    const root = chat.history.get(topic_id.message_thread_id);
    if (!root) return;
    // The new total is worked out once from the first message and then copied to the channel post,
    // so the two show the same number: 4 replies become 5 in both places.
    const reply_info = replyInfo((root.interaction_info?.reply_info?.reply_count ?? 0) + 1);
    this.interact(chat, root, { reply_info });
    // The forward source recorded by discuss leads back from the group's copy to the post. A
    // thread begun in the group itself has none, and the counting ends here.
    const source = root.forward_info?.source;
    const channel = source && this.account.chats.find(source.chat_id);
    const post = channel?.history.get(source?.message_id ?? 0);
    if (channel && post) this.interact(channel, post, { reply_info });
  }

  /** Forwards a channel's post to its discussion group. */
  private discuss(chat: Chat, post: Td.message): void {
    const { group } = chat;
    const discussion = this.account.chats.open(group?.linkedChatId ?? 0);
    if (group?.kind !== 'channel' || !discussion || isService(post.content)) return;
    const where = { chat_id: chat.id, message_id: post.id };
    // The copy is sent by a channel, not by the viewer, so receive treats it as new and unread in
    // the group. The thread id is worked out before the message exists and must equal the id that
    // receive then gives it, because countReply recognises the first message by that equality.
    const root = this.receive(discussion, {
      content: post.content,
      sender: post.sender_id,
      topic: { _: 'messageTopicThread', message_thread_id: discussion.history.nextNumber * MESSAGE_ID_STEP },
      forwardInfo: {
        _: 'messageForwardInfo',
        origin: { _: 'messageOriginChannel', ...where, author_signature: '' },
        date: post.date,
        source: {
          _: 'forwardSource',
          ...where,
          sender_id: post.sender_id,
          sender_name: '',
          date: post.date,
          is_outgoing: post.is_outgoing,
        },
        public_service_announcement_type: '',
      },
    });
    // Lets a post's thread be found from "chat id:post id".
    this.account.threads.set(`${chat.id}:${post.id}`, root.id);
    this.interact(chat, post, { reply_info: replyInfo(0) });
  }

  /**
   * Chains each message to the one before it in the same chat, so they go out in the order of the
   * calls, while other chats do not wait. A refusal is handled inside transmit and does not hold
   * up the messages behind it.
   */
  private dispatch(chat: Chat, message: Td.message): void {
    const previous = this.outboxes.get(chat.id) ?? Promise.resolve();
    this.outboxes.set(
      chat.id,
      previous.then(() => this.transmit(chat, message)),
    );
  }

  private async transmit(chat: Chat, message: Td.message): Promise<void> {
    const { id } = message;
    try {
      await this.account.road('message');
      // Checked on delivery rather than in send, so that messages queued earlier have already
      // counted towards the wait.
      this.requireSlowMode(chat);
      this.requireAcquaintance(chat);
      // Corrects the size inside the content object, which the delivered copy then shares.
      await measurePhoto(message.content);
      if (chat.history.remove([id]).length === 0) return; // deleted while it was being sent
      // Takes the sending state off: a message without one counts as delivered, which isOrdinary
      // relies on.
      const { sending_state, ...sent } = message;
      // The lasting id is taken only now, so messages that came in while this one was on its way
      // stand before it.
      const delivered: Td.message = { ...sent, id: chat.history.nextId(), date: this.account.now() };
      chat.history.add(delivered);
      if (chat.unreadCount === 0) chat.lastReadInboxId = delivered.id;
      // The old id lets the receiver of the update match this message with the pending one it
      // already shows.
      this.account.emit({ _: 'updateMessageSendSucceeded', message: delivered, old_message_id: id });
      this.account.lastMessageChanged(chat);
      // Has to wait until now, because the forwarded copy refers to the post by its lasting id.
      this.discuss(chat, delivered);
      this.account.sent(delivered);
      letBotAnswer(this.account, chat, delivered);
    } catch (error) {
      if (error instanceof Refusal) this.failToSend(chat, message, error);
      else throw error;
    }
  }

  private failToSend(chat: Chat, message: Td.message, { code, message: text }: Refusal): void {
    const { id } = message;
    // A message deleted in the meantime must not come back as a failed one.
    if (chat.history.remove([id]).length === 0) return;
    const error: Td.error = { _: 'error', code, message: text };
    // The waiting time is read from the digits that end the error text: code 429 with a text
    // ending in "12" gives 12 seconds. Without digits, or with another code, it is 0.
    const failed: Td.message = {
      ...message,
      id: chat.history.temporaryId() + 1,
      sending_state: {
        _: 'messageSendingStateFailed',
        error,
        can_retry: true,
        need_another_sender: false,
        need_another_reply_quote: false,
        need_drop_reply: false,
        required_paid_message_star_count: 0,
        retry_after: code === 429 ? Number(/\d+$/.exec(text)?.[0] ?? 0) : 0,
      },
    };
    chat.history.add(failed);
    this.account.emit({ _: 'updateMessageSendFailed', message: failed, old_message_id: id, error });
    this.account.lastMessageChanged(chat);
  }

  /** Throws the library's error when the user may not send this content here. */
  requirePermission({ group, record }: Chat, content: Td.MessageContent): void {
    if (!group) return;
    const { status } = group;
    // In a channel only the right to post matters; the kind of content is not looked at.
    if (group.kind === 'channel') {
      if (!hasRight(status, 'can_post_messages'))
        throw invalid('Need administrator rights in the channel chat');
      return;
    }
    // People who have left, or never joined, may still write in a group linked to a channel,
    // because that is how comments are made.
    const isCommenting = group.linkedChatId !== 0 && status._ === 'chatMemberStatusLeft';
    if (!group.isMember(this.account.viewerId) && !isCommenting)
      throw invalid('Have no write access to the chat');
    if (status._ === 'chatMemberStatusCreator' || status._ === 'chatMemberStatusAdministrator') return;
    // A restricted member needs both their own permission and the chat's: allowed photos
    // personally, they are still refused where the chat forbids photos. For everybody else both
    // sides of the check are the chat's permissions.
    const own = status._ === 'chatMemberStatusRestricted' ? status.permissions : record.permissions;
    // Content missing from the table is judged as text.
    const [permission, name] = permissionFor[content._] ?? permissionFor.messageText!;
    if (!own[permission] || !record.permissions[permission]) {
      throw invalid(`Not enough rights to send ${name} to the chat`);
    }
  }

  /** An account restricted for spam may write only to contacts and to people who have written to it. */
  private requireAcquaintance({ id, group, history }: Chat): void {
    const { membership, people, viewerId } = this.account;
    if (!membership.isRestrictedForSpam || group || id === viewerId || people.contactIds.has(id)) return;
    // Counting from 0 takes in every incoming message in the history, so one is enough to allow an
    // answer.
    if (history.incomingAfter(0) === 0) throw invalid('PEER_FLOOD');
  }

  /** How many seconds the user must still wait because of slow mode. */
  slowModeWait(group: Group): number {
    const lastSent = this.lastSent.get(group.chatId);
    if (lastSent === undefined || hasRight(group.status, 'can_manage_chat')) return 0;
    // May be a fraction: with a delay of 30 seconds and a message sent 12.5 seconds ago, 17.5
    // remain. Once the delay has passed it is 0.
    return Math.max(0, group.slowModeDelay - (this.account.clock.now() - lastSent) / 1000);
  }

  private requireSlowMode({ id, group }: Chat): void {
    if (!group?.slowModeDelay || hasRight(group.status, 'can_manage_chat')) return;
    const wait = this.slowModeWait(group);
    if (wait > 0) throw tooManyRequests(wait);
    // Stored only after the check has passed, so a refused attempt does not lengthen the wait. The
    // group's information is announced afterwards, when the new time is in place.
    this.lastSent.set(id, this.account.clock.now());
    this.account.tellGroupInfo(group);
  }
}

/**
 * The permission each kind of content needs, and the words for it in the refusal. Stickers,
 * animations and dice share one permission.
 */
const permissionFor: Partial<Record<Td.MessageContent['_'], [permission: Permission, name: string]>> = {
  messageText: ['can_send_basic_messages', 'text messages'],
  messagePhoto: ['can_send_photos', 'photos'],
  messageVideo: ['can_send_videos', 'videos'],
  messageAudio: ['can_send_audios', 'music'],
  messageDocument: ['can_send_documents', 'documents'],
  messageVoiceNote: ['can_send_voice_notes', 'voice notes'],
  messageVideoNote: ['can_send_video_notes', 'video notes'],
  messagePoll: ['can_send_polls', 'polls'],
  messageSticker: ['can_send_other_messages', 'stickers'],
  messageAnimation: ['can_send_other_messages', 'animations'],
  messageDice: ['can_send_other_messages', 'dice'],
};

/**
 * Marked as permanent and not from the cache, which tells the receiver that the messages are gone
 * rather than merely unloaded.
 */
const deletion = ({ id }: Chat, message_ids: number[]): Td.updateDeleteMessages => ({
  _: 'updateDeleteMessages',
  chat_id: id,
  message_ids,
  is_permanent: true,
  from_cache: false,
});

/** Telegram's limits for photos: bytes, width plus height in pixels, and the ratio of the sides. */
const MAX_PHOTO_BYTES = 10_000_000;
const MAX_PHOTO_PIXELS = 10_000;
const MAX_PHOTO_RATIO = 20;

/** Telegram measures an uploaded picture itself and ignores the size that the program sends. */
async function measurePhoto(content: Td.MessageContent): Promise<void> {
  if (content._ !== 'messagePhoto') return;
  const [size] = content.photo.sizes;
  // Only a first size of type "i" is measured. The sandbox's own photos begin with "m" and keep
  // the sizes they were given.
  if (size?.type !== 'i') return;
  try {
    const { width = 0, height = 0, orientation = 1 } = await sharp(size.photo.local.path).metadata();
    const isTooLarge = width + height > MAX_PHOTO_PIXELS || size.photo.size > MAX_PHOTO_BYTES;
    // The longer side may be at most 20 times the shorter: 2000 by 100 passes, 2001 by 100 does
    // not.
    if (isTooLarge || Math.max(width, height) > MAX_PHOTO_RATIO * Math.min(width, height))
      throw new Error('Too large');
    // EXIF orientations 5 to 8 turn the picture by a quarter, while sharp reports the sides as
    // stored. A 4000 by 3000 file with orientation 6 is therefore recorded as 3000 by 4000. The
    // limits above treat both sides alike, so they can be checked before the swap.
    const isTurned = orientation > 4;
    Object.assign(size, isTurned ? { width: height, height: width } : { width, height });
  } catch {
    // A file that cannot be read ends here too, with the same refusal as one that is too large.
    throw invalid('PHOTO_INVALID_DIMENSIONS');
  }
}

/** Whether it can be forwarded, edited or answered. */
export const isOrdinary = (message: Td.message) => !isService(message.content) && !message.sending_state;
