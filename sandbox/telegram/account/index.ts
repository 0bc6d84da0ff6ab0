import type { Clock } from '../../../src/shared/concurrency';
import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import { ChatLists, type ListKey, listObject } from './chat-lists';
import { type Chat, Chats } from './chats';
import { Files } from './files';
import { basicGroupFullInfo, photoOf, supergroupFullInfo, userFullInfo } from './full-info';
import { type Group, Groups, groupUpdate } from './groups';
import { Mail } from './mail';
import { animationObject } from './media-objects';
import { groupOf, Membership } from './membership';
import { People } from './people';
import { Publicity } from './publicity';
import { isInside, left, member } from './rights';
import { type Scope, Settings } from './settings';
import { tellEventLog } from './showcase/event-log';
import { Stickers } from './stickers';
import { plain } from './text';
import { Topics } from './topics';

/** A device that is signed in to the account, as the account's state sees it. */
export interface Listener {
  tell(update: Td.Update): void;
  /** Sends the chat's current positions in the lists, as far as the device has loaded them. */
  tellPlaces(chat: Chat): void;
  /** The same for every chat that the device knows. */
  tellAllPlaces(): void;
  /** Sends the chat's last message together with its positions. */
  tellLastMessage(chat: Chat): void;
  /** The same for its draft. */
  tellDraft(chat: Chat): void;
}

export type Cargo = 'message' | 'file';

/** The age of the user's initial drafts, in seconds. */
const DRAFT_AGE = 40 * 60;

/** The data of one person's Telegram account. Handlers change it and then notify the devices. */
export class Account {
  readonly files: Files;
  readonly stickers: Stickers;
  readonly people: People;
  readonly groups: Groups;
  readonly chats: Chats;
  readonly lists: ChatLists;
  readonly settings = new Settings();
  /** The animations that the user likes to send. */
  readonly savedAnimations: Td.animation[];
  readonly publicity: Publicity;
  /** Chats that the user has opened from a search, the latest first. */
  recentlyFound: number[] = [];
  readonly mail = new Mail(this);
  readonly membership = new Membership(this);
  readonly topics = new Topics(this);
  /** The discussions of posts written since the start: `<channel>:<post>` to each one's first message. */
  readonly threads = new Map<string, number>();
  readonly listeners = new Set<Listener>();
  /** Called with every message of the user that was sent successfully. */
  readonly correspondents = new Set<(message: Td.message) => void>();
  private readonly counts = new Map<ListKey, string>();
  private isCounting = false;

  constructor(
    readonly index: WorldIndex,
    readonly viewerId: number,
    readonly clock: Clock,
    /** Resolves when a message or file has been transferred; rejects when the transfer fails. */
    readonly road: (cargo: Cargo) => Promise<void>,
  ) {
    this.files = new Files({ tell: (update) => this.emit(update), travel: () => this.road('file') });
    this.stickers = new Stickers(this.files);
    this.savedAnimations = [1, 2, 3].map((variant) => animationObject(this.files, variant));
    this.people = new People(index, viewerId, this.files, (update) => this.emit(update));
    this.groups = new Groups(index, viewerId);
    this.publicity = new Publicity(index, this.groups);
    this.chats = new Chats(this.groups, this);
    this.lists = new ChatLists(this.chats, this.people);
    if (Number(index.world.userId) === viewerId) this.tellStory();
  }

  /** Returns the current time in seconds. */
  readonly now = () => Math.floor(this.clock.now() / 1000);

  /**
   * Chats whose last message is unknown to the user's devices; they get no updates of new messages meanwhile.
   */
  readonly outOfSight = new Set<number>();

  emit(update: Td.Update): void {
    if (update._ === 'updateNewMessage' && this.outOfSight.has(update.message.chat_id)) return;
    for (const listener of [...this.listeners]) listener.tell(update);
  }

  sent(message: Td.message): void {
    for (const hear of [...this.correspondents]) hear(message);
  }

  /** Must be called after a chat may have moved in a list, or left or entered one. */
  chatMoved(chat: Chat): void {
    this.lists.forgetOrder();
    for (const listener of [...this.listeners]) listener.tellPlaces(chat);
    this.recount();
  }

  /** Must be called after a change that may have moved any chat. */
  allMoved(): void {
    this.lists.forgetOrder();
    for (const listener of [...this.listeners]) listener.tellAllPlaces();
    this.recount();
  }

  /** Marks the chat's messages read, up to the given one. */
  readChat(chat: Chat, messageId: number): void {
    if (chat.isMarkedAsUnread) {
      chat.record.is_marked_as_unread = false;
      this.emit({ _: 'updateChatIsMarkedAsUnread', chat_id: chat.id, is_marked_as_unread: false });
    }
    if (messageId > chat.lastReadInboxId) {
      chat.lastReadInboxId = messageId;
      chat.unreadCount = chat.history.incomingAfter(messageId);
      this.emit({
        _: 'updateChatReadInbox',
        chat_id: chat.id,
        last_read_inbox_message_id: messageId,
        unread_count: chat.unreadCount,
      });
    }
    this.chatMoved(chat); // folders may hold only unread chats
  }

  /** Must be called after a change of the group itself. */
  tellGroup(group: Group): void {
    this.emit(groupUpdate(group));
  }

  /** Changes the notification settings for all chats of a kind without settings of their own. */
  changeScope(scope: Scope, change: Partial<Td.scopeNotificationSettings>): void {
    const notification_settings = { ...this.settings.notifications.get(scope)!, ...change };
    this.settings.notifications.set(scope, notification_settings);
    this.emit({ _: 'updateScopeNotificationSettings', scope: { _: scope }, notification_settings });
    this.allMoved(); // folders may exclude muted chats
  }

  /** Must be called after a change of the group's full information. */
  tellGroupInfo(group: Group): void {
    this.emit(
      group.kind === 'basicGroup'
        ? {
            _: 'updateBasicGroupFullInfo',
            basic_group_id: group.id,
            basic_group_full_info: basicGroupFullInfo(this, group),
          }
        : {
            _: 'updateSupergroupFullInfo',
            supergroup_id: group.id,
            supergroup_full_info: supergroupFullInfo(this, group),
          },
    );
  }

  /** Adds the viewer's action to a group's event log; a private chat has none. */
  log(group: Group | null, action: Td.ChatEventAction): void {
    group?.log(this.viewerId, this.now(), action);
  }

  /** The title of a private chat is the user's own name for the person. */
  titleOf({ id, group }: Chat): string {
    if (group) return group.title;
    const { first_name, last_name } = this.people.get(id);
    return `${first_name} ${last_name}`.trim();
  }

  /** The groups that the viewer shares with somebody. */
  groupsInCommon(userId: number): Group[] {
    return [...this.groups.all()].filter(
      (group) => group.kind !== 'channel' && isInside(group.status) && isInside(group.statusOf(userId)),
    );
  }

  /** Changes a group's title on behalf of a person, with a service message. */
  rename(chat: Chat, title: string, userId: number): void {
    const group = groupOf(chat);
    if (group.title === title) return;
    group.log(userId, this.now(), { _: 'chatEventTitleChanged', old_title: group.title, new_title: title });
    group.title = title;
    this.emit({ _: 'updateChatTitle', chat_id: chat.id, title });
    const sender: Td.MessageSender = { _: 'messageSenderUser', user_id: userId };
    this.mail.receive(chat, { content: { _: 'messageChatChangeTitle', title }, sender });
  }

  /** Creates a new group, owned by the viewer by default. */
  found(kind: Group['kind'], title: string, memberIds: number[], creatorId = this.viewerId): Chat {
    const group = this.groups.found({ kind, title, creatorId, memberIds, nowMs: this.clock.now() });
    const chat = this.chats.open(group.chatId)!;
    chat.list = 'main';
    return chat;
  }

  /** Turns a basic group into a supergroup with the same people; the messages stay in the old chat. */
  upgrade(chat: Chat): Chat {
    const before = chat.group!;
    const memberIds = before.membersInside().map(([id]) => id);
    const after = this.found('supergroup', before.title, memberIds, before.creatorId);
    const group = after.group!;
    for (const id of memberIds) group.members.set(id, { ...before.members.get(id)! });
    group.description = before.description;
    group.upgradedFromId = before.id;
    after.record.photo = chat.record.photo;
    after.record.permissions = chat.record.permissions;
    const sender: Td.MessageSender = { _: 'messageSenderUser', user_id: before.creatorId };
    this.mail.receive(chat, { content: { _: 'messageChatUpgradeTo', supergroup_id: group.id }, sender });
    before.upgradedToId = group.id;
    this.mail.receive(after, {
      content: { _: 'messageChatUpgradeFrom', title: before.title, basic_group_id: before.id },
      sender,
    });
    this.tellGroup(before);
    chat.list = null;
    this.chatMoved(chat);
    return after;
  }

  /** The chat of the supergroup to which a basic group was upgraded. */
  upgradedChat(group: Group): Chat {
    return this.chats.open(this.groups.supergroup(group.upgradedToId).chatId)!;
  }

  /** The photo of a chat or person in all its sizes. */
  fullPhoto(chatId: number): Td.chatPhoto | undefined {
    return photoOf(this, chatId);
  }

  /** Must be called after a change of a person's full information. */
  tellFullInfo(user_id: number): void {
    this.emit({ _: 'updateUserFullInfo', user_id, user_full_info: userFullInfo(this, user_id) });
  }

  /** Stores or clears the draft of a chat or topic. */
  setDraft(chat: Chat, topic: Td.MessageTopic | undefined, draft: Td.draftMessage | undefined): void {
    if (topic?._ === 'messageTopicForum') {
      const forumTopic = this.topics.get(chat, topic.forum_topic_id);
      if (!draft && !forumTopic.draft) return;
      forumTopic.draft = draft;
      this.topics.tell(chat, forumTopic);
      return;
    }
    if (topic || (!draft && !chat.record.draft_message)) return; // drafts in threads are stored only on their device
    chat.record.draft_message = draft;
    this.lists.forgetOrder();
    for (const listener of [...this.listeners]) listener.tellDraft(chat);
  }

  /** Makes the user a member of a group and adds its chat to the main list. */
  enter(chat: Chat): void {
    chat.group?.setStatus(this.viewerId, member, this.now());
    chat.list = 'main';
    this.chatMoved(chat);
  }

  /** Removes the user from a group, or a private chat from the lists. */
  leave(chat: Chat): void {
    chat.list = null;
    const { group } = chat;
    if (group && group.upgradedToId === 0) {
      group.setStatus(this.viewerId, left, this.now());
      this.emit(groupUpdate(group));
    }
    this.chatMoved(chat);
  }

  /** Must be called when another message has become the last one. */
  lastMessageChanged(chat: Chat): void {
    this.lists.forgetOrder();
    for (const listener of [...this.listeners]) listener.tellLastMessage(chat);
    this.recount();
  }

  /** Sends the changed unread counts, once for all changes in the same turn of the event loop. */
  recount(): void {
    if (this.isCounting) return;
    this.isCounting = true;
    setImmediate(() => {
      this.isCounting = false;
      const keys = this.lists.keys();
      for (const key of this.counts.keys()) if (!keys.includes(key)) this.counts.delete(key); // a deleted folder
      for (const key of keys) {
        const updates = this.unreadCounts(key);
        const text = JSON.stringify(updates);
        if (this.counts.get(key) === text) continue;
        this.counts.set(key, text);
        for (const update of updates) this.emit(update);
      }
    });
  }

  unreadCounts(key: ListKey): Td.Update[] {
    const chat_list = listObject(key);
    const chats = { total: 0, unread: 0, unmuted: 0, marked: 0, markedUnmuted: 0 };
    const messages = { unread: 0, unmuted: 0 };
    for (const chat of this.lists.of(key)) {
      chats.total += 1;
      const isMarked = chat.isMarkedAsUnread;
      if (chat.unreadCount === 0 && !isMarked) continue;
      const unmuted = chat.isMuted ? 0 : 1;
      chats.unread += 1;
      chats.unmuted += unmuted;
      if (isMarked && chat.unreadCount === 0) {
        chats.marked += 1;
        chats.markedUnmuted += unmuted;
      }
      messages.unread += chat.unreadCount;
      messages.unmuted += chat.unreadCount * unmuted;
    }
    return [
      {
        _: 'updateUnreadMessageCount',
        chat_list,
        unread_count: messages.unread,
        unread_unmuted_count: messages.unmuted,
      },
      {
        _: 'updateUnreadChatCount',
        chat_list,
        total_count: chats.total,
        unread_count: chats.unread,
        unread_unmuted_count: chats.unmuted,
        marked_as_unread_count: chats.marked,
        marked_as_unread_unmuted_count: chats.markedUnmuted,
      },
    ];
  }

  /** Sets up the chat lists of the program's user as described by the world. */
  private tellStory(): void {
    const { telegram, landmarks, nowMs } = this.index.world;
    const { folders, pinnedChatIds, drafts } = telegram;
    for (const { chatId, text } of drafts) {
      this.chats.get(Number(chatId)).record.draft_message = {
        _: 'draftMessage',
        date: Math.floor(nowMs / 1000) - DRAFT_AGE,
        input_message_text: { _: 'inputMessageText', text: plain(text), clear_draft: false },
        effect_id: '0',
      };
    }
    tellEventLog(this, this.chats.get(Number(landmarks.showcase)));
    for (const { id, name, icon, chatIds, kinds } of folders) {
      this.lists.folders.set(id, {
        _: 'chatFolder',
        name: {
          _: 'chatFolderName',
          text: { _: 'formattedText', text: name, entities: [] },
          animate_custom_emoji: true,
        },
        icon: { _: 'chatFolderIcon', name: icon },
        color_id: -1,
        is_shareable: false,
        pinned_chat_ids: [],
        included_chat_ids: chatIds.map(Number),
        excluded_chat_ids: [],
        exclude_muted: false,
        exclude_read: false,
        exclude_archived: false,
        include_contacts: kinds.includes('contacts'),
        include_non_contacts: kinds.includes('nonContacts'),
        include_bots: kinds.includes('bots'),
        include_groups: kinds.includes('groups'),
        include_channels: kinds.includes('channels'),
      });
    }
    this.lists.setPinned('main', pinnedChatIds.map(Number));
  }
}
