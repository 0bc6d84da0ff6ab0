import { type Clock, systemClock } from '../../src/shared/concurrency';
import type { TelegramObject, TelegramParameters } from '../../src/telegram/port';
import { createDistance } from '../distance';
import { RequestScript } from '../script';
import { createSignal } from '../signals';
import type { World } from '../world/types';
import { Account, type Cargo } from './account';
import type { DeviceMemory } from './briefing';
import type { Device } from './device';
import type { StoredSession } from './device-storage';
import { invalid, Refusal } from './refusal';
import { faultOf } from './request-shapes';
import type { Td } from './td';
import { WorldIndex } from './world-index';

/** One request as a test sees it. */
export type RecordedRequest = TelegramObject;

/** Passed to a scripted answer: the request, and a way to get Telegram's own answer. */
export interface ScriptedRequest {
  request: RecordedRequest;
  proceed(): Promise<TelegramObject>;
}

export type ScriptedAnswer = (request: ScriptedRequest) => TelegramObject | Promise<TelegramObject>;

export interface TelegramOptions {
  world: World;
  clock?: Clock;
  /**
   * Makes the first device start with the world's user signed in, as after a restart. Later devices, and the
   * first one after a log-out, start without a session.
   */
  signedIn?: boolean;
}

/**
 * The part of Telegram that all devices share: the accounts, their sessions, and the tests' scripted answers.
 */
export class Telegram {
  readonly index: WorldIndex;
  readonly clock: Clock;
  readonly devices = new Set<Device>();
  readonly script = new RequestScript<RecordedRequest, ScriptedAnswer>((request) => request._);
  readonly distance = createDistance();
  /** The errors in requests that the real library would have misread. */
  readonly shapeFaults: string[] = [];
  /** Fires whenever a device's authorization state changes. */
  readonly progress = createSignal();
  /** Called for every message that one of the accounts has sent. */
  readonly correspondents = new Set<(message: Td.message, from: Account) => void>();
  /** What is too new for an ownership transfer by the user, and until when, in milliseconds. */
  ownershipDelay: { tooNew: 'session' | 'password'; until: number } | null = null;
  trimsDrafts = false;
  private readonly accounts = new Map<number, Account>();
  private readonly memories = new Map<string, DeviceMemory>();
  private readonly sessions = new Map<string, { userId: number; hasEnded: boolean; session: Td.session }>();
  private expectsUser: boolean;
  private lastSession = 0;
  private lastMessageArrived = Promise.resolve();

  constructor({ world, clock = systemClock, signedIn = false }: TelegramOptions) {
    this.index = new WorldIndex(world);
    this.clock = clock;
    this.expectsUser = signedIn;
    const phone = { userId: Number(world.userId), hasEnded: false, session: phoneSession(clock) };
    this.sessions.set(phone.session.id, phone);
  }

  /** The account of the program's user. */
  get userAccount(): Account {
    return this.accountOf(Number(this.index.world.userId));
  }

  accountOf(userId: number): Account {
    const known = this.accounts.get(userId);
    if (known) return known;
    const account = new Account(this.index, userId, this.clock, (cargo) => this.travel(cargo));
    account.correspondents.add((message) => {
      for (const hear of [...this.correspondents]) hear(message, account);
    });
    this.accounts.set(userId, account);
    return account;
  }

  memoryOf(databaseDirectory: string): DeviceMemory {
    const memory = this.memories.get(databaseDirectory) ?? {
      knowsEverything: false,
      chatIds: new Set(),
      userIds: new Set(),
      heardMessages: null,
    };
    this.memories.set(databaseDirectory, memory);
    return memory;
  }

  passwordOf(userId: number): { text: string; hint: string } | null {
    return String(userId) === this.index.world.userId ? this.index.world.telegram.password : null;
  }

  /** The user who is already signed in on a device without a stored session; returned only once. */
  expectedUserId(): number | null {
    if (!this.expectsUser) return null;
    this.expectsUser = false;
    return Number(this.index.world.userId);
  }

  beginSession(userId: number, parameters: TelegramParameters): StoredSession {
    this.lastSession += 1;
    const session = { userId, sessionId: String(this.clock.now() * 1000 + this.lastSession) };
    this.resumeSession(session, parameters);
    return session;
  }

  /** Registers a session that a device has stored, which may be older than this world. */
  resumeSession({ userId, sessionId }: StoredSession, parameters: TelegramParameters): void {
    if (this.sessions.has(sessionId)) return;
    const now = Math.floor(this.clock.now() / 1000);
    const { apiId, applicationVersion, deviceModel, systemVersion } = parameters;
    this.sessions.set(sessionId, {
      userId,
      hasEnded: false,
      session: {
        ...sandboxSession,
        id: sessionId,
        api_id: apiId,
        application_name: 'Zulvo',
        application_version: applicationVersion,
        device_model: deviceModel,
        system_version: systemVersion,
        log_in_date: now,
        last_active_date: now,
      },
    });
  }

  endSession({ sessionId }: StoredSession): void {
    const entry = this.sessions.get(sessionId);
    if (entry) entry.hasEnded = true;
  }

  hasEnded({ sessionId }: StoredSession): boolean {
    return this.sessions.get(sessionId)?.hasEnded ?? false;
  }

  /** The sessions of the device's user, the device's own first. */
  sessionsOf(device: Device): Td.session[] {
    const { viewerId } = device.account;
    const own = [...this.sessions.values()].filter(
      ({ userId, hasEnded }) => userId === viewerId && !hasEnded,
    );
    return own
      .map(({ session }) => ({ ...session, is_current: session.id === device.sessionId }))
      .sort((one, other) => Number(other.is_current) - Number(one.is_current));
  }

  hasOtherDevice(device: Device, account: Account): boolean {
    return [...this.devices].some((other) => other !== device && other.isSignedInTo(account));
  }

  /** Ends sessions of the device's user; their devices are signed out at once. */
  terminate(device: Device, sessionIds: string[]): void {
    const open = new Set(this.sessionsOf(device).map(({ id }) => id));
    for (const id of sessionIds) {
      if (!open.has(id)) throw invalid('HASH_INVALID');
      this.sessions.get(id)!.hasEnded = true;
      for (const other of [...this.devices]) if (other.sessionId === id) other.end({ forget: true });
    }
  }

  /** Transfers a message or a file, unless a test delays or fails it. */
  async travel(cargo: Cargo): Promise<void> {
    await new Promise((resolve) => setImmediate(resolve));
    const crossed = this.distance.cross();
    if (cargo === 'message') {
      // messages never overtake each other
      this.lastMessageArrived = this.lastMessageArrived.then(() => crossed);
      await this.lastMessageArrived;
    } else await crossed;
    await this.script.released(cargo);
    const answer = await this.script.take(cargo)?.({
      request: { _: cargo },
      proceed: async () => ({ _: 'ok' }),
    });
    if (answer) unlessRefused(answer);
  }

  /** Answers the request with a test's script, if there is one, or else with `work`. */
  async answer(request: TelegramObject, device: Device, work: () => unknown): Promise<unknown> {
    if (device.isProgram) this.script.record(request);
    const fault = faultOf(request);
    if (fault) {
      this.shapeFaults.push(fault);
      throw invalid(fault);
    }
    if (!device.ownKnowledge.covers(request)) await this.distance.cross();
    await this.script.released(request._);
    if (device.isClosed()) throw new Refusal(500, 'Request aborted'); // it never got here
    const scripted = this.script.take(request._);
    if (!scripted) return work();
    return unlessRefused(await scripted({ request, proceed: async () => (await work()) as TelegramObject }));
  }
}

function unlessRefused(answer: TelegramObject): TelegramObject {
  if (answer._ === 'error') throw new Refusal(Number(answer.code), String(answer.message));
  return answer;
}

const sandboxSession = {
  _: 'session',
  is_current: false,
  is_password_pending: false,
  is_unconfirmed: false,
  can_accept_secret_chats: false,
  can_accept_calls: false,
  type: { _: 'sessionTypeLinux' },
  is_official_application: false,
  platform: 'Linux',
  ip_address: '127.0.0.1',
  location: 'Sandbox',
} as const;

/** The session of the phone on which the user signed up, which always exists. */
function phoneSession(clock: Clock): Td.session {
  const now = Math.floor(clock.now() / 1000);
  return {
    ...sandboxSession,
    id: '1',
    type: { _: 'sessionTypeAndroid' },
    can_accept_secret_chats: true,
    can_accept_calls: true,
    is_official_application: true,
    api_id: 6,
    application_name: 'Telegram Android',
    application_version: '12.1',
    device_model: 'Fairphone 5',
    platform: 'Android',
    system_version: '15',
    log_in_date: now - 200 * 86_400,
    last_active_date: now - 600,
  };
}
