import type { Account, Listener } from './account';
import { type ListKey, listObject } from './account/chat-lists';
import type { Chat } from './account/chats';
import type { Subject } from './references';
import type { Td } from './td';

/** What the library's own database stores for the next client on the same folder. */
export interface DeviceMemory {
  /** True for a device that has been used for a long time, and knows every chat. */
  knowsEverything: boolean;
  chatIds: Set<number>;
  userIds: Set<number>;
  /** How many new messages the device had received when it was closed; null before its sign-in. */
  heardMessages: number | null;
}

/**
 * Tracks what one program has been told about the account. Telegram sends people and chats before any object
 * that refers to them, and the positions of chats only for the part of a list that the program has loaded.
 */
export class Briefing implements Listener {
  private readonly introduced: Record<Subject, Set<number>> = {
    user: new Set(),
    chat: new Set(),
    supergroup: new Set(),
    basicGroup: new Set(),
  };
  /** The lowest order that has been loaded from each list. */
  private readonly horizons = new Map<ListKey, bigint>();
  /** The positions that were sent last, by chat. */
  private readonly places = new Map<number, Map<ListKey, string>>();
  private readonly memberships = new Map<number, ListKey[]>();

  constructor(
    private readonly account: Account,
    private readonly memory: DeviceMemory,
    readonly tell: (update: Td.Update) => void,
  ) {}

  /** Sends a person, group or chat to the program, unless that has been done. */
  introduce(subject: Subject, id: number): void {
    const known = this.introduced[subject];
    if (known.has(id)) return;
    if (subject === 'chat') {
      const chat = this.account.chats.open(id);
      if (chat) this.introduceChat(chat);
      return;
    }
    const update = describe(this.account, subject, id);
    if (!update) return;
    known.add(id);
    if (subject === 'user') this.memory.userIds.add(id);
    this.tell(update);
  }

  /** Loads the list's next chats; returns how many there were. */
  load(key: ListKey, count: number): number {
    const { lists } = this.account;
    const chats = lists.of(key);
    const horizon = this.horizons.get(key);
    const begin = horizon === undefined ? 0 : lists.placeBelow(key, horizon);
    const page = chats.slice(begin, begin + count);
    const isEnd = begin + page.length >= chats.length;
    this.horizons.set(key, isEnd ? 1n : lists.orderOf(page.at(-1)!, key));
    for (const chat of page) this.introduce('chat', chat.id);
    for (const chat of page) this.tellPlaces(chat);
    return page.length;
  }

  tellPlaces(chat: Chat): void {
    if (this.isNew(chat)) return;
    const places = this.prepare(chat);
    const told = this.places.get(chat.id);
    for (const [key, position] of places) {
      if (told?.get(key) !== placeText(position)) this.tellPlace(chat, key, position);
    }
  }

  tellAllPlaces(): void {
    for (const id of this.introduced.chat) this.tellPlaces(this.account.chats.get(id));
  }

  tellLastMessage(chat: Chat): void {
    if (this.isNew(chat)) return;
    const positions = this.settle(chat);
    const last_message = this.account.outOfSight.has(chat.id) ? undefined : chat.history.last;
    this.tell({ _: 'updateChatLastMessage', chat_id: chat.id, last_message, positions });
  }

  tellDraft(chat: Chat): void {
    if (this.isNew(chat)) return;
    const { draft_message } = chat.record;
    this.tell({ _: 'updateChatDraftMessage', chat_id: chat.id, draft_message, positions: this.settle(chat) });
  }

  /** The chat as Telegram's object. */
  chatObject(chat: Chat): Td.chat {
    return {
      ...this.newChatObject(chat),
      last_message: chat.history.last,
      positions: [...this.placesOf(chat).values()],
      chat_lists: this.account.lists.listsOf(chat).map(listObject),
    };
  }

  /** The current state of everything introduced so far. */
  summary(): Td.Update[] {
    const updates: Td.Update[] = [];
    for (const subject of ['user', 'basicGroup', 'supergroup'] as const) {
      for (const id of this.introduced[subject]) updates.push(describe(this.account, subject, id)!);
    }
    for (const id of this.introduced.chat) {
      updates.push({ _: 'updateNewChat', chat: this.chatObject(this.account.chats.get(id)) });
    }
    return updates;
  }

  /** Introduces a chat that the program doesn't know yet, with its complete state. */
  private isNew(chat: Chat): boolean {
    if (this.introduced.chat.has(chat.id)) return false;
    this.introduceChat(chat);
    return true;
  }

  private introduceChat(chat: Chat): void {
    this.introduced.chat.add(chat.id);
    this.memory.chatIds.add(chat.id);
    this.tell({ _: 'updateNewChat', chat: this.newChatObject(chat) });
    if (chat.history.size > 0) this.tellLastMessage(chat);
    else this.tellPlaces(chat);
  }

  /** A new chat's last message and positions follow in separate updates. */
  private newChatObject(chat: Chat): Td.chat {
    return {
      _: 'chat',
      id: chat.id,
      type: chat.type,
      title: this.account.titleOf(chat),
      ...chat.record,
      positions: [],
      chat_lists: [],
      unread_count: chat.unreadCount,
      last_read_inbox_message_id: chat.lastReadInboxId,
      last_read_outbox_message_id: chat.lastReadOutboxId,
    };
  }

  /** The positions that the program may know now. */
  private placesOf(chat: Chat): Map<ListKey, Td.chatPosition> {
    const { lists } = this.account;
    const places = new Map<ListKey, Td.chatPosition>();
    for (const [key, horizon] of this.horizons) {
      const order = lists.orderOf(chat, key);
      if (order === 0n || order < horizon) continue;
      const is_pinned = lists.pinned(key).includes(chat.id);
      places.set(key, { _: 'chatPosition', list: listObject(key), order: String(order), is_pinned });
    }
    return places;
  }

  /** Sends which lists the chat has entered and left; returns its positions in the others. */
  private prepare(chat: Chat): Map<ListKey, Td.chatPosition> {
    const before = this.memberships.get(chat.id) ?? [];
    const now = this.account.lists.listsOf(chat);
    this.memberships.set(chat.id, now);
    for (const key of now) {
      if (before.includes(key)) continue;
      this.tell({ _: 'updateChatAddedToList', chat_id: chat.id, chat_list: listObject(key) });
    }
    for (const key of before) {
      if (now.includes(key)) continue;
      this.tell({ _: 'updateChatRemovedFromList', chat_id: chat.id, chat_list: listObject(key) });
    }
    const places = this.placesOf(chat);
    for (const key of this.places.get(chat.id)?.keys() ?? []) {
      if (places.has(key)) continue;
      this.tellPlace(chat, key, { _: 'chatPosition', list: listObject(key), order: '0', is_pinned: false });
    }
    return places;
  }

  /** The chat's positions for an update that contains all of them. */
  private settle(chat: Chat): Td.chatPosition[] {
    const places = this.prepare(chat);
    this.places.set(chat.id, new Map([...places].map(([key, position]) => [key, placeText(position)])));
    return [...places.values()];
  }

  private tellPlace(chat: Chat, key: ListKey, position: Td.chatPosition): void {
    const told = this.places.get(chat.id) ?? new Map<ListKey, string>();
    this.places.set(chat.id, told);
    if (position.order === '0') told.delete(key);
    else told.set(key, placeText(position));
    this.tell({ _: 'updateChatPosition', chat_id: chat.id, position });
  }
}

function describe(account: Account, subject: Exclude<Subject, 'chat'>, id: number): Td.Update | null {
  if (subject === 'user') {
    const user = account.people.find(id);
    return user ? { _: 'updateUser', user } : null;
  }
  if (subject === 'supergroup') {
    const group = account.groups.findSupergroup(id);
    return group ? { _: 'updateSupergroup', supergroup: group.supergroup() } : null;
  }
  const group = account.groups.findBasicGroup(id);
  return group ? { _: 'updateBasicGroup', basic_group: group.basicGroup() } : null;
}

const placeText = ({ order, is_pinned }: Td.chatPosition) => `${order}${is_pinned ? '!' : ''}`;
