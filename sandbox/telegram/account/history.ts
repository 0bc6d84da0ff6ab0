import type { Td } from '../td';

/** Accepted messages have ids that are multiples of this; those being sent have ids in between. */
export const MESSAGE_ID_STEP = 2 ** 20;

/** The messages from before the start of the sandbox; each is generated when it is first read. */
export interface Past {
  /** The messages are numbered from 1 to this. */
  count: number;
  /** How many of the last messages are unread; none of them is the viewer's own. */
  unreadCount: number;
  dateOf(number: number): number;
  message(number: number): Td.message;
}

export const noPast: Past = {
  count: 0,
  unreadCount: 0,
  dateOf: () => 0,
  message() {
    throw new Error('Nothing was written before');
  },
};

/** The messages of one chat; those that were never read cost nothing. */
export class History {
  private readonly messages = new Map<number, Td.message>();
  /** In ascending order; null while there are only generated messages. */
  private order: number[] | null = null;
  private lastNumber: number;
  private pendingCount = 0;
  /** The messages that were edited since the start of the sandbox. */
  readonly editedIds = new Set<number>();

  constructor(private readonly past: Past) {
    this.lastNumber = past.count;
  }

  get size(): number {
    return this.order?.length ?? this.past.count;
  }

  /** In ascending order. */
  get ids(): readonly number[] {
    this.order ??= Array.from({ length: this.past.count }, (_, place) => (place + 1) * MESSAGE_ID_STEP);
    return this.order;
  }

  /** 0 for an empty chat. */
  get lastId(): number {
    return this.order ? (this.order.at(-1) ?? 0) : this.past.count * MESSAGE_ID_STEP;
  }

  get lastDate(): number {
    const id = this.lastId;
    return id === 0 ? 0 : this.dateOf(id);
  }

  /** Doesn't generate the message if it has not been read yet. */
  dateOf(id: number): number {
    return this.messages.get(id)?.date ?? this.past.dateOf(id / MESSAGE_ID_STEP);
  }

  /** The messages that were written or edited since the start of the sandbox. */
  get written(): Td.message[] {
    const first = (this.past.count + 1) * MESSAGE_ID_STEP;
    if (!this.order && this.editedIds.size === 0) return [];
    return this.ids
      .filter((id) => id >= first || id % MESSAGE_ID_STEP > 0 || this.editedIds.has(id))
      .map((id) => this.get(id)!);
  }

  get last(): Td.message | undefined {
    return this.get(this.lastId);
  }

  get(id: number): Td.message | undefined {
    const made = this.messages.get(id);
    if (made) return made;
    const number = id / MESSAGE_ID_STEP;
    if (!Number.isInteger(number) || number < 1 || number > this.past.count) return undefined;
    if (this.order && !this.order.includes(id)) return undefined;
    const message = this.past.message(number);
    this.messages.set(id, message);
    return message;
  }

  /** How many of the messages after that one other people wrote. */
  incomingAfter(id: number): number {
    let count = 0;
    for (let place = this.ids.length - 1; place >= 0 && this.ids[place]! > id; place -= 1) {
      if (!this.get(this.ids[place]!)?.is_outgoing) count += 1;
    }
    return count;
  }

  /** The number of the next message that Telegram accepts; its id is `messageIdStep` times that. */
  get nextNumber(): number {
    return this.lastNumber + 1;
  }

  /** The id for the next message that Telegram accepts. */
  nextId(): number {
    this.lastNumber += 1;
    return this.lastNumber * MESSAGE_ID_STEP;
  }

  /** An id for a message that is being sent: higher than all accepted ones. */
  temporaryId(): number {
    this.pendingCount += 1;
    return this.lastNumber * MESSAGE_ID_STEP + (this.pendingCount % 100_000) * 8 + 1;
  }

  add(message: Td.message): void {
    const ids = this.ids as number[];
    const place = firstFrom(ids, message.id);
    ids.splice(place, 0, message.id);
    this.messages.set(message.id, message);
  }

  /** Returns those that existed. */
  remove(messageIds: readonly number[]): number[] {
    const wanted = new Set(messageIds);
    const removed = this.ids.filter((id) => wanted.has(id));
    if (removed.length === 0) return [];
    this.order = this.ids.filter((id) => !wanted.has(id));
    for (const id of removed) this.messages.delete(id);
    return removed;
  }

  /**
   * A page as Telegram returns it, newest first: the messages older than `fromId` (0 for all), preceded by
   * `-offset` others, which are that message itself and the next newer ones; at most `limit` in total.
   */
  page(
    { fromId, offset, limit }: { fromId: number; offset: number; limit: number },
    keep: (message: Td.message) => boolean = () => true,
  ): Td.message[] {
    const { ids } = this;
    const start = fromId === 0 ? ids.length : firstFrom(ids, fromId);
    const collect = (places: { from: number; step: 1 | -1 }, count: number) => {
      const found: Td.message[] = [];
      for (let place = places.from; found.length < count; place += places.step) {
        const id = ids[place];
        if (id === undefined) break;
        const message = this.get(id);
        if (message && keep(message)) found.push(message);
      }
      return found;
    };
    const newer = collect({ from: start, step: 1 }, Math.min(-offset, limit)).reverse();
    return [...newer, ...collect({ from: start - 1, step: -1 }, limit - newer.length)];
  }
}

/** The index of the first id that is not less than the given one, in an ascending list. */
function firstFrom(ids: readonly number[], id: number): number {
  let low = 0;
  let high = ids.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (ids[middle]! < id) low = middle + 1;
    else high = middle;
  }
  return low;
}
