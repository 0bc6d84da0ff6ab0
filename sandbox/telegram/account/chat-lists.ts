import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Chat, Chats } from './chats';
import type { People } from './people';

export type ListKey = 'main' | 'archive' | `folder:${number}`;

/** Pinned chats are sorted above every date, in the order of their pins. */
const pinnedDate = 2_147_000_000n;

/** The order and the pins of the main list, the archive and the folders. */
export class ChatLists {
  readonly folders = new Map<number, Td.chatFolder>();
  /** From the top downwards. */
  private readonly pins = new Map<ListKey, number[]>();
  private readonly ranked = new Map<ListKey, { chats: Chat[]; orders: bigint[] }>();

  constructor(
    private readonly chats: Chats,
    private readonly people: People,
  ) {}

  keys(): ListKey[] {
    return ['main', 'archive', ...[...this.folders.keys()].map((id): ListKey => `folder:${id}`)];
  }

  /** The list that a request means; the main one without any. */
  keyOf(list: Td.ChatList$Input | null | undefined): ListKey {
    if (!list || list._ === 'chatListMain') return 'main';
    if (list._ === 'chatListArchive') return 'archive';
    const id = list.chat_folder_id ?? 0;
    if (!this.folders.has(id)) throw invalid('Chat folder not found');
    return `folder:${id}`;
  }

  /** The chats of a list from the top downwards. */
  of(key: ListKey): readonly Chat[] {
    return this.rank(key).chats;
  }

  /** How many chats of the list have that order or a higher one. */
  placeBelow(key: ListKey, order: bigint): number {
    const { orders } = this.rank(key);
    let low = 0;
    let high = orders.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (orders[middle]! >= order) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  private rank(key: ListKey): { chats: Chat[]; orders: bigint[] } {
    let ranked = this.ranked.get(key);
    if (!ranked) {
      const entries: [Chat, bigint][] = [];
      for (const chat of this.chats.all()) {
        const order = this.orderOf(chat, key);
        if (order > 0n) entries.push([chat, order]);
      }
      entries.sort(([one, first], [other, second]) =>
        first === second ? other.id - one.id : first < second ? 1 : -1,
      );
      ranked = { chats: entries.map(([chat]) => chat), orders: entries.map(([, order]) => order) };
      this.ranked.set(key, ranked);
    }
    return ranked;
  }

  /** Must be called after every change that may move a chat. */
  forgetOrder(): void {
    this.ranked.clear();
  }

  /** 0 for a chat that is not in the list. */
  orderOf(chat: Chat, key: ListKey): bigint {
    if (!this.belongs(chat, key)) return 0n;
    const pins = this.pinned(key);
    const pin = pins.indexOf(chat.id);
    if (pin >= 0) return (pinnedDate << 32n) + BigInt(pins.length - pin);
    const number = Math.floor(chat.history.lastId / 2 ** 20);
    return (BigInt(chat.activityDate) << 32n) + BigInt(number);
  }

  pinned(key: ListKey): readonly number[] {
    if (key.startsWith('folder:')) return this.folders.get(folderIdOf(key))?.pinned_chat_ids ?? [];
    return this.pins.get(key) ?? [];
  }

  setPinned(key: ListKey, chatIds: readonly number[]): void {
    if (key.startsWith('folder:')) this.folders.get(folderIdOf(key))!.pinned_chat_ids = [...chatIds];
    else this.pins.set(key, [...chatIds]);
    this.forgetOrder();
  }

  /** The lists that currently contain the chat. */
  listsOf(chat: Chat): ListKey[] {
    return this.keys().filter((key) => this.belongs(chat, key));
  }

  /** How many chats the folder holds, or would hold. */
  countOf(folder: Td.chatFolder): number {
    return [...this.chats.all()].filter((chat) => this.isInFolder(chat, folder)).length;
  }

  private belongs(chat: Chat, key: ListKey): boolean {
    if (key === 'main' || key === 'archive') return chat.list === key;
    const folder = this.folders.get(folderIdOf(key));
    return folder !== undefined && this.isInFolder(chat, folder);
  }

  private isInFolder(chat: Chat, folder: Td.chatFolder): boolean {
    if (chat.list === null) return false;
    const { id } = chat;
    if (folder.pinned_chat_ids.includes(id) || folder.included_chat_ids.includes(id)) return true;
    if (folder.excluded_chat_ids.includes(id) || !this.isOfKind(chat, folder)) return false;
    if (folder.exclude_archived && chat.list === 'archive') return false;
    if (folder.exclude_read && chat.unreadCount === 0 && !chat.isMarkedAsUnread) return false;
    return !(folder.exclude_muted && chat.isMuted);
  }

  private isOfKind({ id, group }: Chat, folder: Td.chatFolder): boolean {
    if (group) return group.kind === 'channel' ? folder.include_channels : folder.include_groups;
    if (this.people.isBot(id)) return folder.include_bots;
    return this.people.contactIds.has(id) ? folder.include_contacts : folder.include_non_contacts;
  }
}

export const folderIdOf = (key: ListKey) => Number(key.slice('folder:'.length));

export function listObject(key: ListKey): Td.ChatList {
  if (key === 'main') return { _: 'chatListMain' };
  if (key === 'archive') return { _: 'chatListArchive' };
  return { _: 'chatListFolder', chat_folder_id: folderIdOf(key) };
}
