/*
 * Keeps the chats of one account and derives for each what the rest of the account asks of it.
 * Chats are built once per id, at start for those in the lists and later on demand, and stay in
 * one map. A chat carries its own read state and list, while its history comes from a told past
 * and its larger record is made on first access. The cheap getters must agree with what that
 * record would say, because ordering and folder filters read them for chats whose record may not
 * have been made.
 */
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import type { Files } from './files';
import type { Group, Groups } from './groups';
import { History, MESSAGE_ID_STEP, noPast } from './history';
import { tellPast } from './past';
import type { People } from './people';
import { allPermissions, firstPermissions, hasRight, isInside } from './rights';
import type { Scope, Settings } from './settings';
import type { Stickers } from './stickers';
import { aspect, traitsOf } from './traits';

/** The stored fields of a chat, named as in Telegram's object; the others are computed on request. */
export type ChatRecord = Omit<
  Td.chat,
  | '_'
  | 'id'
  | 'type'
  | 'title'
  | 'last_message'
  | 'positions'
  | 'chat_lists'
  | 'unread_count'
  | 'last_read_inbox_message_id'
  | 'last_read_outbox_message_id'
>;

/** One chat of the account. */
export class Chat {
  /**
   * Null for a chat that was opened without being in a list; ChatLists then leaves it out of the
   * folders too, even if a folder includes its id.
   */
  list: 'main' | 'archive' | null = null;
  unreadCount = 0;
  lastReadInboxId: number;
  lastReadOutboxId: number;
  private made: ChatRecord | null = null;

  constructor(
    readonly id: number,
    /** Null for a private chat. */
    readonly group: Group | null,
    readonly history: History,
    private readonly makeRecord: (chat: Chat) => ChatRecord,
    readonly wasMuted: boolean,
    private readonly isKindMuted: (chat: Chat) => boolean,
  ) {
    // Both positions start at the newest message, as if everything were read. Chats.open then
    // moves the inbox position back by the unread messages; the outbox position stays.
    this.lastReadInboxId = history.lastId;
    this.lastReadOutboxId = history.lastId;
  }

  /**
   * Created on demand, which is too slow for thousands of chats: `isMuted`,
   * `isMarkedAsUnread` and `activityDate` don't need it.
   */
  get record(): ChatRecord {
    // The same object is returned from then on, so what is written into it lasts and shows in the
    // getters below.
    this.made ??= this.makeRecord(this);
    return this.made;
  }

  get draft(): Td.draftMessage | undefined {
    // Without a record there can be no draft, since a new record has none. Asking must not create
    // one.
    return this.made?.draft_message;
  }

  get isMuted(): boolean {
    const settings = this.made?.notification_settings;
    // Before the record exists, `wasMuted` decides; afterwards its settings do. Both give the same
    // answer at the moment of creation, because makeRecord turns `wasMuted` into settings of the
    // chat's own. A chat without such settings follows its kind, so it changes along with the
    // setting for that kind.
    const hasOwnSetting = settings ? !settings.use_default_mute_for : this.wasMuted;
    return hasOwnSetting ? (settings?.mute_for ?? FOREVER_SECONDS) > 0 : this.isKindMuted(this);
  }

  get isMarkedAsUnread(): boolean {
    return this.made?.is_marked_as_unread ?? false;
  }

  /** Determines the chat's position in its list: the date of its last message or of a later draft. */
  get activityDate(): number {
    // With a last message at 1000 and a draft at 1200 the chat ranks by 1200; a draft from 900
    // leaves it at 1000. ChatLists caches the order and must be told to forget it when either
    // changes.
    return Math.max(this.history.lastDate, this.made?.draft_message?.date ?? 0);
  }

  get type(): Td.ChatType {
    const { group } = this;
    if (!group) return { _: 'chatTypePrivate', user_id: this.id };
    if (group.kind === 'basicGroup') return { _: 'chatTypeBasicGroup', basic_group_id: group.id };
    return { _: 'chatTypeSupergroup', supergroup_id: group.id, is_channel: group.kind === 'channel' };
  }
}

/** The chats that the account has, opened ones and those in its lists. */
export class Chats {
  private readonly chats = new Map<number, Chat>();
  private readonly privateChatIds: Set<number>;
  private readonly mutedChatIds: Set<number>;

  constructor(
    private readonly groups: Groups,
    private readonly parts: {
      index: WorldIndex;
      people: People;
      files: Files;
      stickers: Stickers;
      settings: Settings;
    },
  ) {
    const { index, people } = parts;
    const { telegram, userId } = index.world;
    const isStoryteller = Number(userId) === people.viewerId;
    // The listed ids belong to one user of the world. For another viewer the sets are empty, and
    // only the chat with oneself and the joined groups remain.
    const told = (chatIds: string[]) => new Set(isStoryteller ? chatIds.map(Number) : []);
    const archived = told(telegram.archivedChatIds);
    this.privateChatIds = told(telegram.privateChatIds).add(people.viewerId);
    this.mutedChatIds = told(telegram.mutedChatIds);
    const place = (chat: Chat) => {
      chat.list = archived.has(chat.id) ? 'archive' : 'main';
    };
    // Opening reads the private and muted ids, so both sets must be filled before these loops.
    for (const id of this.privateChatIds) place(this.open(id)!);
    for (const group of groups.all()) if (isInside(group.status)) place(this.open(group.chatId)!);
  }

  all(): Iterable<Chat> {
    return this.chats.values();
  }

  find(id: number): Chat | undefined {
    return this.chats.get(id);
  }

  get(id: number | undefined): Chat {
    // Unlike `open`, this never creates a chat. A missing id is looked up as 0 and refused like an
    // unknown one.
    const chat = this.chats.get(id ?? 0);
    if (!chat) throw invalid('Chat not found');
    return chat;
  }

  /** The chat with a person or of a group, created if necessary; undefined when neither exists. */
  open(id: number): Chat | undefined {
    const existing = this.chats.get(id);
    if (existing) return existing;
    const group = this.groups.ofChat(id) ?? null;
    if (!group && !this.parts.people.has(id)) return undefined;
    const hasPast = group ? group.hasPast : this.privateChatIds.has(id);
    // The channel is passed as a function, so that telling a group's past opens the linked channel
    // only when it is asked for.
    const past = hasPast
      ? tellPast({ ...this.parts, group, chatId: id, channel: () => this.channelOf(group) })
      : noPast;
    const chat = new Chat(
      id,
      group,
      new History(past),
      (it) => this.makeRecord(it),
      this.mutedChatIds.has(id),
      (it) => this.parts.settings.notifications.get(scopeOf(it))!.mute_for > 0,
    );
    chat.unreadCount = past.unreadCount;
    // Ids in the past are counted in steps: with 50 messages and 3 unread, the last one read is
    // number 47, at 47 steps.
    chat.lastReadInboxId = (past.count - past.unreadCount) * MESSAGE_ID_STEP;
    this.chats.set(id, chat);
    return chat;
  }

  /** The channel whose posts a group discusses. */
  private channelOf(group: Group | null): History | undefined {
    // Only a supergroup leads on to another chat, so a channel that is linked back to its group
    // cannot start an endless round of opening.
    if (group?.kind !== 'supergroup' || !group.linkedChatId) return undefined;
    return this.open(group.linkedChatId)?.history;
  }

  /**
   * Some ids are negative, and the remainder would be too: -10 gives colour 3 only because of
   * `Math.abs`. Chats that were not muted share one `defaultNotifications` object, so new settings
   * must replace it in the record and not be written into it.
   */
  private makeRecord({ id, group, history, wasMuted }: Chat): ChatRecord {
    const user = group ? undefined : this.parts.people.get(id);
    const isOwn = id === this.parts.people.viewerId;
    return {
      photo: group ? this.makeGroupPhoto(group) : user?.profile_photo && photoInfo(user.profile_photo),
      accent_color_id: Math.abs(id) % 7,
      background_custom_emoji_id: '0',
      profile_accent_color_id: -1,
      profile_background_custom_emoji_id: '0',
      block_list: this.parts.people.blocked.has(id) ? { _: 'blockListMain' } : undefined,
      permissions: group ? firstPermissions(group.kind) : allPermissions,
      has_protected_content: false,
      is_translatable: false,
      is_marked_as_unread: false,
      view_as_topics: group?.switches.is_forum ?? false,
      has_scheduled_messages: false,
      can_be_deleted_only_for_self: !group || group.kind === 'basicGroup',
      can_be_deleted_for_all_users: group ? group.status._ === 'chatMemberStatusCreator' : !isOwn,
      can_be_reported: group ? !hasRight(group.status, 'can_delete_messages') : this.parts.people.isBot(id),
      default_disable_notification: false,
      unread_mention_count: 0,
      unread_reaction_count: 0,
      notification_settings: wasMuted ? { ...defaultNotifications, ...muted } : defaultNotifications,
      available_reactions: { _: 'chatAvailableReactionsAll', max_reaction_count: 11 },
      message_auto_delete_time: 0,
      video_chat: { _: 'videoChat', group_call_id: 0, has_participants: false },
      reply_markup_message_id: this.parts.index.bots.get(id)?.hasKeyboards ? history.lastId : 0,
      client_data: '',
    };
  }

  private makeGroupPhoto({ chatId, hasPast }: Group): Td.chatPhotoInfo | undefined {
    const { files, index } = this.parts;
    // A group without a past gets no photo, and no chance is drawn for it.
    if (!hasPast || !traitsOf(index.world.seed, chatId, aspect.photo).chance(0.8)) return undefined;
    return photoInfo({ small: files.add('portrait', chatId), big: files.add('largePortrait', chatId) });
  }
}

/**
 * Basic groups and supergroups share a scope; only channels have their own.
 */
function scopeOf({ group }: Chat): Scope {
  if (!group) return 'notificationSettingsScopePrivateChats';
  return group.kind === 'channel'
    ? 'notificationSettingsScopeChannelChats'
    : 'notificationSettingsScopeGroupChats';
}

export function photoInfo({ small, big }: { small: Td.file; big: Td.file }): Td.chatPhotoInfo {
  return { _: 'chatPhotoInfo', small, big, has_animation: false, is_personal: false };
}

const FOREVER_SECONDS = 366 * 24 * 3600;
const muted = { use_default_mute_for: false, mute_for: FOREVER_SECONDS };

export const defaultNotifications: Td.chatNotificationSettings = {
  _: 'chatNotificationSettings',
  use_default_mute_for: true,
  mute_for: 0,
  use_default_sound: true,
  sound_id: '-1',
  use_default_show_preview: true,
  show_preview: true,
  use_default_mute_stories: true,
  mute_stories: false,
  use_default_story_sound: true,
  story_sound_id: '-1',
  use_default_show_story_poster: true,
  show_story_poster: true,
  use_default_disable_pinned_message_notifications: true,
  disable_pinned_message_notifications: false,
  use_default_disable_mention_notifications: true,
  disable_mention_notifications: false,
};
