import { ClientListeners } from '../../src/telegram/client-listeners';
import {
  completeUpdate,
  type TelegramClient,
  type TelegramObject,
  type TelegramParameters,
} from '../../src/telegram/port';
import type { Account } from './account';
import type { Chat } from './account/chats';
import { Briefing, type DeviceMemory } from './briefing';
import { eraseSession, openSession, type StoredSession, writeSession } from './device-storage';
import { EventQueue } from './event-queue';
import { firstUpdates } from './first-updates';
import { asPassedOn } from './library';
import { OwnKnowledge } from './own-knowledge';
import { depart } from './references';
import { invalid, Refusal } from './refusal';
import { answerRequest } from './requests';
import { optionsOf } from './requests/options';
import type { Td } from './td';
import type { Telegram } from './telegram';

/** One program's client, from its creation until it is closed. */
export class Device implements TelegramClient {
  authorization: Td.AuthorizationState = { _: 'authorizationStateWaitTdlibParameters' };
  /** Chats that the program currently has open. */
  readonly openChats = new Set<number>();
  /** The messages of each chat that the library has read from its history. */
  readonly readMessages = new Map<number, Set<number>>();
  /** The chats and kinds of message that the library has had counted, and can count by itself since. */
  readonly countedMessages = new Set<string>();
  readonly options = new Map<string, Td.OptionValue>();
  private signedIn: { account: Account; briefing: Briefing } | null = null;
  private session: StoredSession | null = null;
  readonly memory: DeviceMemory;
  readonly ownKnowledge = new OwnKnowledge();
  private readonly events = new EventQueue();
  private readonly unanswered = new Set<(error: Error) => void>();
  private readonly listeners = new ClientListeners();
  private closed = false;
  /** The updates since the connection was lost; null while connected. */
  private missed: Td.Update[] | null = null;
  private readonly waitingForConnection: Array<() => void> = [];

  constructor(
    readonly telegram: Telegram,
    readonly parameters: TelegramParameters,
    readonly isProgram: boolean,
  ) {
    this.memory = telegram.memoryOf(parameters.databaseDirectory);
    this.later(() => this.start());
  }

  invoke(request: TelegramObject): Promise<TelegramObject> {
    if (this.closed) {
      return Promise.reject(new Error('A closed client cannot be reused, create a new client'));
    }
    const copy = structuredClone(request);
    return new Promise((resolve, reject) => {
      this.unanswered.add(reject);
      const settle = (finish: () => void) =>
        this.events.push(() => {
          if (this.unanswered.delete(reject)) finish();
        });
      this.later(async () => {
        try {
          const answer = this.prepare(
            await this.telegram.answer(copy, this, () => answerRequest(asPassedOn(copy), this)),
          );
          settle(() => resolve(answer as TelegramObject));
        } catch (error) {
          settle(() => reject(error as Error));
        }
      });
    });
  }

  onUpdate(listener: (update: TelegramObject) => void): () => void {
    return this.listeners.onUpdate(listener);
  }

  onError(listener: (error: unknown) => void): () => void {
    return this.listeners.onError(listener);
  }

  async close(): Promise<void> {
    if (this.closed) return;
    const ended = new Promise<void>((resolve) => this.onUpdate((update) => isEnd(update) && resolve()));
    // an answer that comes too late or not at all does not matter: the end does
    this.invoke({ _: 'close' }).catch(() => {});
    await ended;
  }

  isClosed(): boolean {
    return this.closed;
  }

  /** The account that the device is signed in to; throws when there is none. */
  get account(): Account {
    return this.requireSignIn().account;
  }

  get briefing(): Briefing {
    return this.requireSignIn().briefing;
  }

  /** Returns a chat that the library knows on this device; throws for any other. */
  chat(id: number | undefined): Chat {
    const chat = this.account.chats.get(id);
    if (!this.memory.knowsEverything && !this.memory.chatIds.has(chat.id)) throw invalid('Chat not found');
    return chat;
  }

  /** A person whom the library has sent to this device; being in one of the user's groups is not enough. */
  user(id: number | undefined): Td.user {
    const user = this.account.people.get(id ?? 0);
    const { knowsEverything, userIds } = this.memory;
    if (knowsEverything || userIds.has(user.id)) return user;
    throw invalid('User not found');
  }

  tell(update: Td.Update): void {
    if (this.missed) {
      this.missed.push(update);
      return;
    }
    const ready = completeUpdate(this.prepare(update) as unknown as TelegramObject);
    this.events.push(() => this.listeners.tell(ready));
  }

  /** Sends no updates until the returned function is called, which sends all missed ones at once. */
  loseConnection(): () => void {
    const tellState = (state: Td.ConnectionState) => this.tell({ _: 'updateConnectionState', state });
    tellState({ _: 'connectionStateConnecting' });
    this.missed ??= [];
    return () => {
      const missed = this.missed ?? [];
      this.missed = null;
      tellState({ _: 'connectionStateUpdating' });
      for (const update of missed) this.tell(update);
      tellState({ _: 'connectionStateReady' });
      for (const proceed of this.waitingForConnection.splice(0)) proceed();
    };
  }

  /** Resolves as soon as there is a connection, for a request that the library can't answer by itself. */
  async connected(): Promise<void> {
    if (this.missed) await new Promise<void>((resolve) => this.waitingForConnection.push(resolve));
  }

  tellOption(name: string, value: Td.OptionValue): void {
    this.options.set(name, value);
    this.tell({ _: 'updateOption', name, value });
  }

  setAuthorization(state: Td.AuthorizationState): void {
    this.authorization = state;
    this.tell({ _: 'updateAuthorizationState', authorization_state: state });
    this.telegram.progress.tell();
  }

  /** The updates that describe everything that the program currently knows. */
  currentState(): Td.Update[] {
    const updates: Td.Update[] = [
      ...[...this.options].map(([name, value]) => ({ _: 'updateOption' as const, name, value })),
      { _: 'updateAuthorizationState', authorization_state: this.authorization },
    ];
    if (!this.signedIn) return updates;
    const { account, briefing } = this.signedIn;
    return [...updates, ...briefing.summary(), ...firstUpdates(account)];
  }

  /** Resolves when the program has received everything sent so far. */
  delivered(): Promise<void> {
    return new Promise((resolve) => this.events.push(resolve));
  }

  get sessionId(): string {
    return this.session?.sessionId ?? '0';
  }

  isSignedInTo(account: Account): boolean {
    return this.signedIn?.account === account;
  }

  /** Signs the device in to the person's account, for this client and the next ones on its folder. */
  signIn(userId: number): void {
    this.session = this.telegram.beginSession(userId, this.parameters);
    writeSession(this.parameters.databaseDirectory, this.parameters.databaseEncryptionKey, this.session);
    this.enter(this.session);
  }

  /** Ends the client; with `forget` the device's session and data go too. */
  end({ forget }: { forget: boolean }): void {
    if (this.closed || endings.has(this.authorization._)) return;
    this.setAuthorization({ _: forget ? 'authorizationStateLoggingOut' : 'authorizationStateClosing' });
    this.fallSilent();
    if (forget) this.forget();
    this.later(() => {
      this.events.push(() => this.drop());
      this.setAuthorization({ _: 'authorizationStateClosed' });
    });
  }

  /** Called when the program was killed or has closed its client. */
  drop(): void {
    this.closed = true;
    this.fallSilent();
    this.telegram.devices.delete(this);
    for (const reject of this.unanswered) reject(new Refusal(500, 'Request aborted'));
    this.unanswered.clear();
  }

  private start(): void {
    for (const [name, value] of Object.entries(optionsOf.library)) this.tellOption(name, value);
    this.setAuthorization(this.authorization);
    try {
      this.session = this.findSession();
    } catch (error) {
      this.events.push(() => this.listeners.report(error));
      return;
    }
    const options = optionsOf.start(this.telegram.clock);
    for (const [name, value] of Object.entries(options)) this.tellOption(name, value);
    if (this.session) this.enter(this.session);
    else this.setAuthorization({ _: 'authorizationStateWaitPhoneNumber' });
  }

  /** The session in the device's folder, or the one that it should have according to the world. */
  private findSession(): StoredSession | null {
    const { databaseDirectory, databaseEncryptionKey } = this.parameters;
    let session = openSession(databaseDirectory, databaseEncryptionKey);
    if (!session || !this.telegram.index.people.has(session.userId)) {
      const userId = this.telegram.expectedUserId();
      if (userId === null) return null;
      session = this.telegram.beginSession(userId, this.parameters);
      writeSession(databaseDirectory, databaseEncryptionKey, session);
    }
    // a device that was signed in before this world began has seen everything
    if (this.memory.chatIds.size === 0) this.memory.knowsEverything = true;
    return session;
  }

  private enter(session: StoredSession): void {
    const account = this.telegram.accountOf(session.userId);
    if (!this.telegram.hasOtherDevice(this, account)) account.files.renumber();
    const briefing = new Briefing(account, this.memory, (update) => this.tell(update));
    this.signedIn = { account, briefing };
    this.telegram.resumeSession(session, this.parameters);
    account.listeners.add(briefing);
    for (const [name, value] of Object.entries(optionsOf.account(account))) this.tellOption(name, value);
    this.setAuthorization({ _: 'authorizationStateReady' });
    briefing.introduce('user', account.viewerId);
    const { received } = account.mail;
    const missed = received.slice(this.memory.heardMessages ?? received.length);
    for (const update of firstUpdates(account, missed)) this.tell(update);
    if (this.telegram.hasEnded(session)) this.end({ forget: true });
  }

  private forget(): void {
    if (this.session) this.telegram.endSession(this.session);
    eraseSession(this.parameters.databaseDirectory);
    this.signedIn?.account.files.forgetDownloads();
    this.memory.chatIds.clear();
    this.memory.userIds.clear();
    this.memory.knowsEverything = false;
    this.memory.heardMessages = null;
  }

  private fallSilent(): void {
    if (!this.signedIn) return;
    const { account, briefing } = this.signedIn;
    if (account.listeners.delete(briefing)) this.memory.heardMessages = account.mail.received.length;
  }

  private requireSignIn(): { account: Account; briefing: Briefing } {
    if (this.signedIn) return this.signedIn;
    if (this.authorization._ === 'authorizationStateWaitTdlibParameters') {
      throw invalid('Initialization parameters are needed: call setTdlibParameters first');
    }
    throw new Refusal(401, 'Unauthorized');
  }

  /** The object for the program, after everything that it refers to has been introduced. */
  private prepare<Value>(object: Value): Value {
    return depart(object, (subject, id) => this.signedIn?.briefing.introduce(subject, id));
  }

  private later(work: () => void): void {
    setImmediate(() => {
      if (!this.closed) work();
    });
  }
}

const endings = new Set<Td.AuthorizationState['_']>([
  'authorizationStateClosing',
  'authorizationStateLoggingOut',
  'authorizationStateClosed',
]);

const isEnd = (update: TelegramObject) =>
  (update.authorization_state as TelegramObject | undefined)?._ === 'authorizationStateClosed';
