import { type Clock, systemClock } from '../../src/shared/concurrency';
import type { TelegramObject, TelegramParameters } from '../../src/telegram/port';
import { RequestScript } from '../script';
import { createSignal } from '../signals';
import type { World } from '../world/types';
import { Account, type Cargo } from './account';
import type { Device, DeviceMemory } from './device';
import type { StoredSession } from './device-storage';
import { firstUpdates } from './first-updates';
import { Refusal } from './refusal';
import type { Td } from './td';
import { WorldIndex } from './world-index';

/** One request as a test sees it. */
export type RecordedRequest = TelegramObject;

/** What a scripted answer gets: the request, and the way to Telegram's own answer. */
export interface ScriptedRequest {
  request: RecordedRequest;
  proceed(): Promise<TelegramObject>;
}

export type ScriptedAnswer = (request: ScriptedRequest) => TelegramObject | Promise<TelegramObject>;

export interface TelegramOptions {
  world: World;
  clock?: Clock;
  /**
   * Lets the first device find the world's user signed in, as after a restart. Later devices, and that one after a
   * log-out, begin without a session.
   */
  signedIn?: boolean;
}

/** Telegram as all devices share it: the accounts, their sessions, and what tests have asked of the answers. */
export class Telegram {
  readonly index: WorldIndex;
  readonly clock: Clock;
  readonly devices = new Set<Device>();
  readonly script = new RequestScript<RecordedRequest, ScriptedAnswer>((request) => request._);
  /** Told whenever a device comes into another state of its authorization. */
  readonly progress = createSignal();
  private readonly accounts = new Map<number, Account>();
  private readonly memories = new Map<string, DeviceMemory>();
  private readonly endedSessions = new Set<string>();
  private expectsUser: boolean;
  private lastSession = 0;

  constructor({ world, clock = systemClock, signedIn = false }: TelegramOptions) {
    this.index = new WorldIndex(world);
    this.clock = clock;
    this.expectsUser = signedIn;
  }

  /** The account of the person who sits at the program. */
  get userAccount(): Account {
    return this.accountOf(Number(this.index.world.userId));
  }

  accountOf(userId: number): Account {
    let account = this.accounts.get(userId);
    if (!account) {
      account = new Account(this.index, userId, this.clock, (cargo) => this.travel(cargo));
      this.accounts.set(userId, account);
    }
    return account;
  }

  memoryOf(databaseDirectory: string): DeviceMemory {
    const memory = this.memories.get(databaseDirectory) ?? { knowsEverything: false, chatIds: new Set() };
    this.memories.set(databaseDirectory, memory);
    return memory;
  }

  passwordOf(userId: number): { text: string; hint: string } | null {
    return String(userId) === this.index.world.userId ? this.index.world.telegram.password : null;
  }

  /** Who is signed in already on a device that comes without a session; asked once. */
  expectedUserId(): number | null {
    if (!this.expectsUser) return null;
    this.expectsUser = false;
    return Number(this.index.world.userId);
  }

  beginSession(userId: number, _parameters: TelegramParameters): StoredSession {
    this.lastSession += 1;
    return { userId, sessionId: String(this.clock.now() * 1000 + this.lastSession) };
  }

  endSession({ sessionId }: StoredSession): void {
    this.endedSessions.add(sessionId);
  }

  hasEnded({ sessionId }: StoredSession): boolean {
    return this.endedSessions.has(sessionId);
  }

  firstUpdates(account: Account): Td.Update[] {
    return firstUpdates(account);
  }

  /** Lets a message or a file pass, unless a test holds or loses it. */
  async travel(cargo: Cargo): Promise<void> {
    await new Promise((resolve) => setImmediate(resolve));
    await this.script.released(cargo);
    await this.script.take(cargo)?.({ request: { _: cargo }, proceed: async () => ({ _: 'ok' }) });
  }

  /** Lets a test's script answer the request, or Telegram itself. */
  async answer(request: TelegramObject, _device: Device, work: () => unknown): Promise<unknown> {
    this.script.record(request);
    await this.script.released(request._);
    const scripted = this.script.take(request._);
    if (!scripted) return work();
    const answer = await scripted({ request, proceed: async () => (await work()) as TelegramObject });
    if (answer._ === 'error') throw new Refusal(Number(answer.code), String(answer.message));
    return answer;
  }
}
