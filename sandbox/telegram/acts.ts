/*
 * Lets a person of the sandbox act in the account from outside the program under test. `actsOf`
 * binds one person's id and returns methods that share its helpers: most open the chat through
 * `chatOf`, which refuses outsiders, then check authorship or admin rights, and only then change
 * anything through the account's parts. The methods keep no state of their own; what they do is
 * found in the account and in the updates it emits.
 */
import type { Account } from './account';
import type { Chat } from './account/chats';
import { type ContentKind, makeContent } from './account/contents';
import { groupOf } from './account/membership';
import { react } from './account/reacting';
import { hasRight } from './account/rights';
import { plain } from './account/text';
import { invalid } from './refusal';
import type { Td } from './td';

/** Ids can be Telegram's numbers or the world's strings. */
export type Id = number | string;

/** What somebody writes: a text, a generated message of some kind, or Telegram's own object. */
export type Words = string | { kind: ContentKind } | Td.MessageContent;

/**
 * A person's actions on Telegram, under its rules: somebody who is not in a group cannot write there. Chat
 * ids are those of the program's user, so the private chat of the two has the person's id.
 */
export interface Acts {
  /** Photos and videos with the same `albumId` are one album. */
  send(
    chatId: Id,
    words: Words,
    where?: { replyTo?: number; topicId?: number; albumId?: string },
  ): Td.message;
  /**
   * Works on the person's own messages only, and replaces the whole content with a text.
   */
  edits(chatId: Id, messageId: number, text: string): void;
  /**
   * If one of the messages is missing or somebody else's, none is deleted.
   */
  deletes(chatId: Id, messageIds: number[]): void;
  /** Marks everything in the chat as read. */
  reads(chatId: Id): void;
  reacts(chatId: Id, messageId: number, emoji: string): void;
  /**
   * Only emits the action; nothing about it is stored.
   */
  typing(chatId: Id): void;
  /**
   * Also posts a service message about the pin in the person's name.
   */
  pins(chatId: Id, messageId: number): void;
  /**
   * The one action on a chat that doesn't require being in it already.
   */
  joins(chatId: Id): void;
  leaves(chatId: Id): void;
  /**
   * Like `removes`, `renames` and `deletesTopic`, this needs the right to manage the chat.
   */
  adds(chatId: Id, userId: Id): void;
  removes(chatId: Id, userId: Id): void;
  renames(chatId: Id, title: string): void;
  deletesTopic(chatId: Id, topicId: number): void;
  /** Turns a basic group into a supergroup; returns the new chat's id. */
  upgrades(chatId: Id): number;
  /** Makes joining the group require an administrator's approval. */
  approvesMembers(chatId: Id): void;
  /** Mutes all chats of a kind except those with settings of their own; only for the user. */
  mutesAll(kind: keyof typeof scopes, seconds: number): void;
  /** Saves a draft from another device, or clears it with an empty text; only for the user. */
  drafts(chatId: Id, text: string): void;
  /**
   * The online status carries its own end, 300 seconds ahead: coming at 1000 sets `expires` to
   * 1300. No timer is started here.
   */
  comes(): void;
  goes(): void;
}

/**
 * The keys are the kinds that `mutesAll` accepts, so a new entry extends its parameter too.
 */
const scopes = {
  private: 'notificationSettingsScopePrivateChats',
  groups: 'notificationSettingsScopeGroupChats',
  channels: 'notificationSettingsScopeChannelChats',
} as const;

/** In seconds. */
const ONLINE_PERIOD = 300;

export function actsOf(account: Account, personId: Id): Acts {
  const userId = Number(personId);
  // `now` is called without the account in front of it, so it must not depend on `this`.
  const { mail, membership, now } = account;
  account.people.get(userId);
  const sender: Td.MessageSender = { _: 'messageSenderUser', user_id: userId };
  const chatOf = (id: Id): Chat => {
    const chat = account.chats.open(Number(id));
    if (!chat) throw invalid('Chat not found');
    // In a group, membership decides. A private chat has the id of the other person, so it is open
    // to that person and to the account's own user, who may act in any of them.
    const isHere = chat.group
      ? chat.group.isMember(userId)
      : chat.id === userId || userId === account.viewerId;
    if (!isHere) throw invalid('CHAT_WRITE_FORBIDDEN');
    return chat;
  };
  const messageOf = (chat: Chat, id: number): Td.message => {
    const message = chat.history.get(id);
    if (!message) throw invalid('MESSAGE_ID_INVALID');
    return message;
  };
  // A message sent in the name of a chat is refused too, even if this person wrote it, because its
  // sender isn't a user.
  const requireOwn = ({ sender_id }: Td.message) => {
    if (sender_id._ !== 'messageSenderUser' || sender_id.user_id !== userId)
      throw invalid('MESSAGE_AUTHOR_REQUIRED');
  };
  // Creators and administrators aren't told apart here; the right `can_manage_chat` decides.
  const requireAdmin = (chat: Chat) => {
    if (!hasRight(groupOf(chat).statusOf(userId), 'can_manage_chat')) throw invalid('CHAT_ADMIN_REQUIRED');
  };

  return {
    send(chatId, words, { replyTo, topicId, albumId } = {}) {
      const chat = chatOf(chatId);
      // Telegram's own objects are told from the generated kind by the key `kind`, and are used
      // unchanged.
      const content =
        typeof words === 'string'
          ? ({ _: 'messageText', text: plain(words) } as const)
          : 'kind' in words
            ? makeContent(words.kind, account, [userId])
            : words;
      // Looked up in the same chat, so a reply to an unknown message throws before anything is
      // received. A `replyTo` of 0 means no reply.
      const replied = replyTo ? messageOf(chat, replyTo) : undefined;
      // An explicit topic wins; without one, a reply lands in the topic of the message it answers.
      return mail.receive(chat, {
        content,
        sender,
        albumId,
        replyTo: replied
          ? {
              _: 'messageReplyToMessage',
              chat_id: chat.id,
              message_id: replied.id,
              checklist_task_id: 0,
              origin_send_date: 0,
            }
          : undefined,
        topic: topicId ? { _: 'messageTopicForum', forum_topic_id: topicId } : replied?.topic_id,
      });
    },
    edits(chatId, messageId, text) {
      const chat = chatOf(chatId);
      const message = messageOf(chat, messageId);
      requireOwn(message);
      mail.edit(chat, message, { _: 'messageText', text: plain(text) });
    },
    deletes(chatId, messageIds) {
      const chat = chatOf(chatId);
      // A separate pass before the deletion, so that a refusal at the last id leaves the earlier
      // messages in place.
      for (const id of messageIds) requireOwn(messageOf(chat, id));
      mail.delete(chat, messageIds);
    },
    reads(chatId) {
      const chat = chatOf(chatId);
      // The person reads what the account's user has sent, so the outbox marker moves, up to the
      // newest message; the user's own unread count isn't touched.
      chat.lastReadOutboxId = chat.history.lastId;
      account.emit({
        _: 'updateChatReadOutbox',
        chat_id: chat.id,
        last_read_outbox_message_id: chat.lastReadOutboxId,
      });
    },
    reacts(chatId, messageId, emoji) {
      const chat = chatOf(chatId);
      react(account, chat, messageOf(chat, messageId), { userId, type: { _: 'reactionTypeEmoji', emoji } });
    },
    typing(chatId) {
      const action: Td.ChatAction = { _: 'chatActionTyping' };
      account.emit({ _: 'updateChatAction', chat_id: chatOf(chatId).id, sender_id: sender, action });
    },
    pins(chatId, messageId) {
      const chat = chatOf(chatId);
      mail.pin(chat, messageOf(chat, messageId), true);
      mail.receive(chat, { content: { _: 'messagePinMessage', message_id: messageId }, sender });
    },
    joins(chatId) {
      // Opened directly, because `chatOf` would refuse somebody who isn't a member yet.
      const chat = account.chats.open(Number(chatId));
      if (!chat) throw invalid('Chat not found');
      membership.join(chat, userId);
    },
    leaves: (chatId) => membership.leave(chatOf(chatId), userId),
    adds(chatId, otherId) {
      const chat = chatOf(chatId);
      requireAdmin(chat);
      // The newcomer comes first and the person acting second; `expel` takes them in the same
      // order.
      membership.enter(chat, Number(otherId), userId);
    },
    removes(chatId, otherId) {
      const chat = chatOf(chatId);
      requireAdmin(chat);
      membership.expel(chat, Number(otherId), userId);
    },
    renames(chatId, title) {
      const chat = chatOf(chatId);
      requireAdmin(chat);
      account.rename(chat, title, userId);
    },
    deletesTopic(chatId, topicId) {
      const chat = chatOf(chatId);
      requireAdmin(chat);
      // The lookup throws for an unknown topic or a chat that isn't a forum, so `remove` gets an
      // existing one.
      account.topics.remove(chat, account.topics.get(chat, topicId));
    },
    upgrades(chatId) {
      const chat = chatOf(chatId);
      // Stricter than `requireAdmin`: administrators who didn't create the group are refused with
      // the same error.
      if (groupOf(chat).creatorId !== userId) throw invalid('CHAT_ADMIN_REQUIRED');
      return account.upgrade(chat).id;
    },
    approvesMembers(chatId) {
      const chat = chatOf(chatId);
      requireAdmin(chat);
      const group = groupOf(chat);
      // Set before `tellGroup`, so that the state it reports already includes the change.
      group.switches.join_by_request = true;
      account.tellGroup(group);
    },
    mutesAll(kind, seconds) {
      if (userId !== account.viewerId) throw invalid('Only the user can mute their own chats');
      account.changeScope(scopes[kind], { mute_for: seconds });
    },
    drafts(chatId, text) {
      if (userId !== account.viewerId) throw invalid('Only the user has drafts here');
      const input = { _: 'inputMessageText', text: plain(text), clear_draft: false } as const;
      const draft = { _: 'draftMessage', date: now(), input_message_text: input, effect_id: '0' } as const;
      // An empty text passes no draft at all, which clears the saved one.
      account.setDraft(chatOf(chatId), undefined, text ? draft : undefined);
    },
    comes: () => account.people.setStatus(userId, { _: 'userStatusOnline', expires: now() + ONLINE_PERIOD }),
    goes: () => account.people.setStatus(userId, { _: 'userStatusOffline', was_online: now() }),
  };
}
