import { setImmediate } from 'node:timers';
import type { TelegramClient, TelegramObject, TelegramParameters } from '../../src/telegram/port';
import type { Account, Listener } from './account';
import { type ListKey, listObject } from './account/chat-lists';
import type { Chat } from './account/chats';
import { eraseSession, openSession, type StoredSession, writeSession } from './device-storage';
import { depart, type Subject } from './references';
import { invalid, Refusal } from './refusal';
import { answerRequest } from './requests';
import { optionsOf } from './requests/options';
import type { Td } from './td';
import type { Telegram } from './telegram';

/** Events delivered before the program's other work gets its turn. */
const eventBatch = 32;

/** What the library's own database remembers for the next client on the same folder. */
export interface DeviceMemory {
  /** True for a device that has been in use for long: it has seen every chat. */
  knowsEverything: boolean;
  chatIds: Set<number>;
  userIds: Set<number>;
}

/** One program's client: its connection to Telegram, from its parameters to its end. */
export class Device implements TelegramClient, Listener {
  authorization: Td.AuthorizationState = { _: 'authorizationStateWaitTdlibParameters' };
  /** Chats that the program shows now. */
  readonly openChats = new Set<number>();
  readonly options = new Map<string, Td.OptionValue>();
  private signedIn: Account | null = null;
  private session: StoredSession | null = null;
  private readonly memory: DeviceMemory;
  private readonly introduced: Record<Subject, Set<number>> = {
    user: new Set(),
    chat: new Set(),
    supergroup: new Set(),
    basicGroup: new Set(),
  };
  /** The lowest order that has been loaded of each list; what lies below is not shown yet. */
  private readonly horizons = new Map<ListKey, bigint>();
  /** The places that the program has been told, by chat. */
  private readonly places = new Map<number, Map<ListKey, string>>();
  /** The lists that the program has been told the chat to be in. */
  private readonly memberships = new Map<number, ListKey[]>();
  private readonly events: (() => void)[] = [];
  private readonly unanswered = new Set<(error: Error) => void>();
  private readonly updateListeners = new Set<(update: TelegramObject) => void>();
  private readonly errorListeners = new Set<(error: unknown) => void>();
  private closed = false;

  constructor(
    readonly telegram: Telegram,
    readonly parameters: TelegramParameters,
  ) {
    this.memory = telegram.memoryOf(parameters.databaseDirectory);
    this.later(() => this.start());
  }

  // --- the program's side

  invoke(request: TelegramObject): Promise<TelegramObject> {
    if (this.closed)
      return Promise.reject(new Error('A closed client cannot be reused, create a new client'));
    const copy = structuredClone(request);
    return new Promise((resolve, reject) => {
      this.unanswered.add(reject);
      const settle = (finish: () => void) => {
        if (!this.unanswered.has(reject)) return;
        this.push(() => {
          if (this.unanswered.delete(reject)) finish();
        });
      };
      this.later(async () => {
        try {
          const answer = await this.telegram.answer(copy, this, () => answerRequest(copy, this));
          const ready = depart(answer, (subject, id) => this.introduce(subject, id));
          settle(() => resolve(ready as TelegramObject));
        } catch (error) {
          settle(() => reject(error as Error));
        }
      });
    });
  }

  onUpdate(listener: (update: TelegramObject) => void): () => void {
    this.updateListeners.add(listener);
    return () => this.updateListeners.delete(listener);
  }

  onError(listener: (error: unknown) => void): () => void {
    this.errorListeners.add(listener);
    return () => this.errorListeners.delete(listener);
  }

  async close(): Promise<void> {
    if (this.closed) return;
    const ended = new Promise<void>((resolve) => this.onUpdate((update) => isClosing(update) && resolve()));
    // an answer that comes too late or not at all does not matter: the end does
    this.invoke({ _: 'close' }).catch(() => {});
    await ended;
  }

  isClosed(): boolean {
    return this.closed;
  }

  // --- Telegram's side

  /** The account that the device is signed in to; refuses without one. */
  get account(): Account {
    if (!this.signedIn) {
      if (this.authorization._ === 'authorizationStateWaitTdlibParameters') {
        throw invalid('Initialization parameters are needed: call setTdlibParameters first');
      }
      throw new Refusal(401, 'Unauthorized');
    }
    return this.signedIn;
  }

  /** A chat that the library knows on this device. */
  chat(id: number | undefined): Chat {
    const chat = this.account.chats.get(id);
    if (!this.memory.knowsEverything && !this.memory.chatIds.has(chat.id)) throw invalid('Chat not found');
    return chat;
  }

  /** A person whom the library knows on this device: somebody seen before, or in one of the user's groups. */
  user(id: number | undefined): Td.user {
    const { people, groups } = this.account;
    const user = people.get(id ?? 0);
    const { knowsEverything, userIds } = this.memory;
    if (knowsEverything || userIds.has(user.id) || groups.hasMet(user.id)) return user;
    throw invalid('User not found');
  }

  tell(update: Td.Update): void {
    const ready = depart(update, (subject, id) => this.introduce(subject, id));
    this.push(() => {
      for (const listener of [...this.updateListeners]) {
        try {
          listener(ready as unknown as TelegramObject);
        } catch (error) {
          this.report(error); // the listeners after it must not miss the update
        }
      }
    });
  }

  tellPlaces(chat: Chat): void {
    if (!this.introduced.chat.has(chat.id)) {
      this.introduce('chat', chat.id);
      return;
    }
    this.tellMemberships(chat);
    const told = this.places.get(chat.id) ?? new Map<ListKey, string>();
    const now = this.placesOf(chat);
    for (const [key, position] of now) {
      if (told.get(key) !== placeText(position)) this.tellPlace(chat, key, position);
    }
    for (const key of told.keys()) {
      if (!now.has(key)) this.tellPlace(chat, key, noPlace(key));
    }
  }

  tellAllPlaces(): void {
    for (const id of this.introduced.chat) this.tellPlaces(this.account.chats.get(id));
  }

  tellLastMessage(chat: Chat): void {
    this.tellWithPlaces(chat, (positions) => ({
      _: 'updateChatLastMessage',
      chat_id: chat.id,
      last_message: chat.history.last,
      positions,
    }));
  }

  tellDraft(chat: Chat): void {
    this.tellWithPlaces(chat, (positions) => ({
      _: 'updateChatDraftMessage',
      chat_id: chat.id,
      draft_message: chat.record.draft_message,
      positions,
    }));
  }

  private tellWithPlaces(chat: Chat, compose: (positions: Td.chatPosition[]) => Td.Update): void {
    if (!this.introduced.chat.has(chat.id)) {
      this.introduce('chat', chat.id);
      return;
    }
    this.tellMemberships(chat);
    const places = this.placesOf(chat);
    const told = this.places.get(chat.id);
    for (const key of told?.keys() ?? []) {
      if (!places.has(key)) this.tellPlace(chat, key, noPlace(key));
    }
    this.remember(chat, places);
    this.tell(compose([...places.values()]));
  }

  /** Shows the list's next chats; answers how many there were. */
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

  /** The chat as Telegram's object. */
  chatObject(chat: Chat): Td.chat {
    const { lists } = this.account;
    return {
      ...this.newChatObject(chat),
      last_message: chat.history.last,
      positions: [...this.placesOf(chat).values()],
      chat_lists: lists.listsOf(chat).map(listObject),
    };
  }

  // --- sign-in and the end

  setAuthorization(state: Td.AuthorizationState): void {
    this.authorization = state;
    this.tell({ _: 'updateAuthorizationState', authorization_state: state });
    this.telegram.progress.tell();
  }

  /** What somebody must hear to know as much as the program does. */
  currentState(): Td.Update[] {
    const updates: Td.Update[] = [
      ...[...this.options].map(([name, value]) => ({ _: 'updateOption' as const, name, value })),
      { _: 'updateAuthorizationState', authorization_state: this.authorization },
    ];
    const account = this.signedIn;
    if (!account) return updates;
    for (const subject of ['user', 'basicGroup', 'supergroup'] as const) {
      for (const id of this.introduced[subject]) updates.push(describe(account, subject, id)!);
    }
    for (const id of this.introduced.chat) {
      updates.push({ _: 'updateNewChat', chat: this.chatObject(account.chats.get(id)) });
    }
    return updates.concat(this.telegram.firstUpdates(account));
  }

  /** Settles when the program has heard everything told so far. */
  delivered(): Promise<void> {
    return new Promise((resolve) => this.push(resolve));
  }

  /** Makes the device one of the person's, for this client and the next ones on its folder. */
  signIn(userId: number): void {
    this.session = this.telegram.beginSession(userId, this.parameters);
    writeSession(this.parameters.databaseDirectory, this.parameters.databaseEncryptionKey, this.session);
    this.enter(this.session);
  }

  get sessionId(): string {
    return this.session?.sessionId ?? '0';
  }

  /** Ends the client; with `forget` the device's session and data go too. */
  end({ forget }: { forget: boolean }): void {
    if (this.closed || isEnding(this.authorization)) return;
    this.setAuthorization({ _: forget ? 'authorizationStateLoggingOut' : 'authorizationStateClosing' });
    this.signedIn?.devices.delete(this);
    if (forget) {
      if (this.session) this.telegram.endSession(this.session);
      eraseSession(this.parameters.databaseDirectory);
      this.signedIn?.files.forgetDownloads();
      this.memory.chatIds.clear();
      this.memory.userIds.clear();
      this.memory.knowsEverything = false;
    }
    this.later(() => {
      this.push(() => this.drop());
      this.setAuthorization({ _: 'authorizationStateClosed' });
    });
  }

  /** The program is gone without a word, or has closed its client. */
  drop(): void {
    this.closed = true;
    this.signedIn?.devices.delete(this);
    this.telegram.devices.delete(this);
    for (const reject of this.unanswered) reject(new Refusal(500, 'Request aborted'));
    this.unanswered.clear();
  }

  private start(): void {
    for (const [name, value] of Object.entries(optionsOf.library)) this.tellOption(name, value);
    this.setAuthorization(this.authorization);
    const { databaseDirectory, databaseEncryptionKey } = this.parameters;
    try {
      this.session = openSession(databaseDirectory, databaseEncryptionKey);
    } catch (error) {
      this.push(() => this.report(error));
      return;
    }
    for (const [name, value] of Object.entries(optionsOf.start(this.telegram.clock)))
      this.tellOption(name, value);
    const expected = this.session ? null : this.telegram.expectedUserId();
    if (expected !== null) {
      // the device has been in use before this world began
      this.session = this.telegram.beginSession(expected, this.parameters);
      writeSession(databaseDirectory, databaseEncryptionKey, this.session);
      this.memory.knowsEverything = true;
    }
    if (this.session) this.enter(this.session);
    else this.setAuthorization({ _: 'authorizationStateWaitPhoneNumber' });
  }

  private enter(session: StoredSession): void {
    const account = this.telegram.accountOf(session.userId);
    this.signedIn = account;
    this.telegram.resumeSession(session, this.parameters);
    account.devices.add(this);
    for (const [name, value] of Object.entries(optionsOf.account(account))) this.tellOption(name, value);
    this.setAuthorization({ _: 'authorizationStateReady' });
    this.introduce('user', account.viewerId);
    for (const update of this.telegram.firstUpdates(account)) this.tell(update);
    if (this.telegram.hasEnded(session)) this.end({ forget: true });
  }

  tellOption(name: string, value: Td.OptionValue): void {
    this.options.set(name, value);
    this.tell({ _: 'updateOption', name, value });
  }

  // --- what the program must know first

  /** Describes somebody or something before its id reaches the program. */
  private introduce(subject: Subject, id: number): void {
    const known = this.introduced[subject];
    const account = this.signedIn;
    if (known.has(id) || !account) return;
    if (subject === 'chat') {
      const chat = account.chats.open(id);
      if (chat) this.introduceChat(chat, known);
      return;
    }
    const update = describe(account, subject, id);
    if (!update) return;
    known.add(id);
    if (subject === 'user') this.memory.userIds.add(id);
    this.tell(update);
  }

  private introduceChat(chat: Chat, known: Set<number>): void {
    known.add(chat.id);
    this.memory.chatIds.add(chat.id);
    this.tell({ _: 'updateNewChat', chat: this.newChatObject(chat) });
    if (chat.history.size > 0) this.tellLastMessage(chat);
    else this.tellPlaces(chat);
  }

  /** A new chat's last message and places follow in updates of their own. */
  private newChatObject(chat: Chat): Td.chat {
    const { people } = this.account;
    const user = chat.group ? null : people.get(chat.id);
    return {
      _: 'chat',
      id: chat.id,
      type: chat.type,
      title: chat.group?.title ?? `${user!.first_name} ${user!.last_name}`.trim(),
      ...chat.record,
      positions: [],
      chat_lists: [],
      unread_count: chat.unreadCount,
      last_read_inbox_message_id: chat.lastReadInboxId,
      last_read_outbox_message_id: chat.lastReadOutboxId,
    };
  }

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

  private tellMemberships(chat: Chat): void {
    const told = this.memberships.get(chat.id) ?? [];
    const now = this.account.lists.listsOf(chat);
    this.memberships.set(chat.id, now);
    const lists = (keys: ListKey[], others: ListKey[]) =>
      keys.filter((key) => !others.includes(key)).map(listObject);
    for (const chat_list of lists(now, told))
      this.tell({ _: 'updateChatAddedToList', chat_id: chat.id, chat_list });
    for (const chat_list of lists(told, now))
      this.tell({ _: 'updateChatRemovedFromList', chat_id: chat.id, chat_list });
  }

  private tellPlace(chat: Chat, key: ListKey, position: Td.chatPosition): void {
    const told = this.places.get(chat.id) ?? new Map<ListKey, string>();
    this.places.set(chat.id, told);
    if (position.order === '0') told.delete(key);
    else told.set(key, placeText(position));
    this.tell({ _: 'updateChatPosition', chat_id: chat.id, position });
  }

  private remember(chat: Chat, places: Map<ListKey, Td.chatPosition>): void {
    this.places.set(chat.id, new Map([...places].map(([key, position]) => [key, placeText(position)])));
  }

  // --- one event after another, each in a turn of its own, as the library delivers them

  private push(event: () => void): void {
    this.events.push(event);
    if (this.events.length === 1) this.deliver();
  }

  /** Every event gets a callback of its own, so that promises settle between two; other work comes after each batch. */
  private deliver(): void {
    const batch = this.events.slice(0, eventBatch);
    const last = batch.pop();
    for (const event of batch) setImmediate(event);
    setImmediate(() => {
      last?.();
      this.events.splice(0, batch.length + 1);
      if (this.events.length > 0) this.deliver();
    });
  }

  private later(work: () => void): void {
    setImmediate(() => {
      if (!this.closed) work();
    });
  }

  private report(error: unknown): void {
    for (const listener of [...this.errorListeners]) listener(error);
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

const noPlace = (key: ListKey): Td.chatPosition => ({
  _: 'chatPosition',
  list: listObject(key),
  order: '0',
  is_pinned: false,
});

const placeText = ({ order, is_pinned }: Td.chatPosition) => `${order}${is_pinned ? '!' : ''}`;

const isEnding = ({ _ }: Td.AuthorizationState) =>
  _ === 'authorizationStateClosing' ||
  _ === 'authorizationStateLoggingOut' ||
  _ === 'authorizationStateClosed';

const isClosing = (update: TelegramObject) =>
  (update.authorization_state as TelegramObject | undefined)?._ === 'authorizationStateClosed';
