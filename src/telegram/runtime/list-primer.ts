import type { TaskDrainController } from '../../core/account';
import { clamp } from '../../shared/clamp';
import {
  backoffMs,
  type Clock,
  delay,
  failAfter,
  failWhenAborted,
  SerialLane,
  systemClock,
} from '../../shared/concurrency';
import { logFailure } from '../../shared/log-record';
import { isRecord } from '../../shared/records';
import type { ChatListKey } from '../../shared/telegram-records';
import {
  chatListKeyOf,
  chatListObject,
  type FlushResult,
  type PieceResult,
  type Td,
  typeName,
} from '../mirror';
import type { TelegramClient } from '../port';
import { requestsTo } from '../requests';

const CHATS_PER_BATCH = 200;
const MAX_BATCH_SIZE = 500;
/** Leaves Telegram time to send a batch's chats after its answer, in milliseconds. */
const SETTLING_MS = 10;
/** Between two batches of a list, and between two looks at what holds them back. */
const WORKER_PAUSE_MS = 25;
const FIRST_BACKOFF_MS = 500;
const FIRST_RECONCILIATION_RETRY_MS = 1_000;
const MAX_BACKOFF_MS = 30_000;
const SNAPSHOT_TIMEOUT_MS = 15_000;
/** As many chats as Telegram can be asked for. */
const WHOLE_LIST = 2 ** 31 - 1;

/**
 * Makes the stored list equal to the complete snapshot of it, while the projection is paused; returns whether
 * that succeeded.
 */
export type SnapshotReconciler = (
  chatList: Td.ChatList$Input,
  hydrationGeneration: string,
  snapshotChatIds: string[],
  batchCount: number,
) => Promise<boolean>;

/** What the primer needs of the projection that it fills. */
export interface PrimerCallbacks {
  /** Stores the oldest of what waits. */
  flushProjection(): PieceResult;
  /** Leaves the projection paused until it is resumed. */
  pauseAndFlushProjection(): FlushResult;
  resumeAndFlushProjection(): FlushResult;
  /** False once the projection was replaced, or has lost updates. */
  canReconcile(): boolean;
  reconcileSnapshot: SnapshotReconciler;
}

/** How far one chat list has been loaded. */
export interface ChatListState {
  reachedEnd: boolean;
  /** The stored list has been made equal to Telegram's. */
  reconciled: boolean;
  /** Batches asked for so far. */
  batchCount: number;
  batchTask: Promise<BatchResult> | null;
  workerTask: Promise<void> | null;
  /** Failures in a row. */
  retryCount: number;
  /** Stored with the list's positions: tells those of this load from older ones. */
  hydrationGeneration: string;
  /** Cancels the pending attempt to reconcile. */
  reconciliationRetry: (() => void) | null;
}

export interface BatchResult {
  ok: boolean;
  reachedEnd: boolean;
}

/** The loading of one list through one client. */
interface ListLoad {
  key: ChatListKey;
  state: ChatListState;
  client: TelegramClient;
  /** Aborted with the generation: nothing more of this load counts. */
  signal: AbortSignal;
}

/**
 * Loads every chat list of the account to its end, in the background and in batches, and then reconciles the stored
 * list with Telegram's. Work of an older generation gives up at its next step.
 */
export class TdListPrimer {
  private client: TelegramClient | null = null;
  private callbacks: Partial<PrimerCallbacks> = {};
  private authorized = false;
  private generation = 0;
  private generationEnd = new AbortController();
  private hydrationSequence = 0;
  private foregroundTasks = 0;
  private readonly listStates = new Map<ChatListKey, ChatListState>();
  /** Reconciliations run one after another, because each pauses the one gateway. */
  private readonly reconciliations = new SerialLane();
  /** Batches whose chats may still be coming in. */
  private readonly incomingBatches = new Set<Promise<unknown>>();
  /** Resolves when the projection is no longer paused for a snapshot. */
  private snapshotEnd: Promise<void> | null = null;

  constructor(
    private readonly taskDrain: Pick<TaskDrainController, 'track'>,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Binds the primer to a client and its projection, or to none; it rests until it is authorized. */
  setClient(client: TelegramClient | null, callbacks: Partial<PrimerCallbacks> = {}): void {
    this.endGeneration();
    this.client = client;
    this.callbacks = callbacks;
    this.authorized = false;
    this.snapshotEnd = null; // the new projection is not paused
  }

  /** Names the present load of a list; null without a client. */
  getHydrationGeneration(chatList: unknown): string | null {
    const key = chatListKeyOf(chatList);
    return key && this.client ? this.stateFor(key).hydrationGeneration : null;
  }

  /** Starts or ends the loading of the lists. */
  setAuthorized(authorized: boolean): void {
    if (authorized === this.authorized) return;
    this.authorized = authorized;
    if (!authorized) {
      this.endGeneration();
      return;
    }
    this.stateFor('main');
    this.stateFor('archive');
    for (const key of this.listStates.keys()) void this.startBackgroundWorker(key);
  }

  clearListStates(): void {
    for (const state of this.listStates.values()) state.reconciliationRetry?.();
    this.listStates.clear();
  }

  stateFor(key: ChatListKey): ChatListState {
    let state = this.listStates.get(key);
    if (!state) {
      this.hydrationSequence += 1;
      state = {
        reachedEnd: false,
        reconciled: false,
        batchCount: 0,
        batchTask: null,
        workerTask: null,
        retryCount: 0,
        hydrationGeneration: `${this.generation}:${this.hydrationSequence}:${key}`,
        reconciliationRetry: null,
      };
      this.listStates.set(key, state);
    }
    return state;
  }

  /** Whether Telegram has sent the list to its end. */
  isLoaded(key: ChatListKey): boolean {
    return this.listStates.get(key)?.reachedEnd ?? false;
  }

  isReconciled(key: ChatListKey): boolean {
    return this.listStates.get(key)?.reconciled ?? false;
  }

  /** Makes sure that the list is being loaded, now or as soon as the primer is authorized. */
  prepareList(key: ChatListKey): void {
    this.stateFor(key);
    if (this.authorized) void this.startBackgroundWorker(key);
  }

  /** The same for the list of every folder; those of other folders are forgotten, for Telegram no longer has them. */
  prepareFolders(folderIds: readonly number[]): void {
    const keys = new Set(folderIds.map((folderId): ChatListKey => `folder:${folderId}`));
    for (const [key, state] of this.listStates) {
      if (!key.startsWith('folder:') || keys.has(key)) continue;
      state.reconciliationRetry?.();
      this.listStates.delete(key);
    }
    for (const key of keys) this.prepareList(key);
  }

  /** Loads the list's next chats; a caller joins the batch that is under way. */
  async loadOneBatch(key: ChatListKey, limit = CHATS_PER_BATCH): Promise<BatchResult> {
    const state = this.stateFor(key);
    const { client } = this;
    if (!client || !this.authorized) return { ok: false, reachedEnd: false };
    if (state.reachedEnd) return { ok: true, reachedEnd: true };
    if (!state.batchTask) {
      const size = clamp(limit || CHATS_PER_BATCH, 1, MAX_BATCH_SIZE);
      const load = { key, state, client, signal: this.generationEnd.signal };
      const batch = this.runBatch(load, size).finally(() => {
        state.batchTask = null;
      });
      state.batchTask = this.taskDrain.track(batch);
    }
    return state.batchTask;
  }

  private async runBatch(load: ListLoad, limit: number): Promise<BatchResult> {
    const { key, state, signal } = load;
    state.batchCount += 1;
    const incoming = this.receiveChats(load, limit);
    this.incomingBatches.add(incoming);
    try {
      const { ok } = await incoming;
      if (ok) state.retryCount = 0;
      return { ok, reachedEnd: false };
    } catch (error) {
      if (signal.aborted) return { ok: false, reachedEnd: false };
      if (!isEndOfChatList(error)) {
        state.retryCount += 1;
        console.warn(`[td:catalog] loadChats failed list=${key}`, error);
        logFailure('telegram.catalog.load_failed', error);
        return { ok: false, reachedEnd: false };
      }
    } finally {
      this.incomingBatches.delete(incoming);
    }
    state.reachedEnd = true;
    state.retryCount = 0;
    await this.reconcile(load);
    console.info(`[td:catalog] hydration complete list=${key}`);
    return { ok: true, reachedEnd: true };
  }

  /** Asks for chats, which come as updates, and has them stored. Fails when Telegram refuses or the generation ends. */
  private async receiveChats(
    { key, client, signal }: ListLoad,
    limit: number,
  ): Promise<Pick<FlushResult, 'ok'>> {
    // Offline, Telegram responds late or never: a sign-out must not wait for it.
    await failWhenAborted(signal, requestsTo(client)('loadChats', { chat_list: chatListObject(key), limit }));
    await delay(this.clock, SETTLING_MS, signal);
    signal.throwIfAborted();
    const { callbacks } = this;
    let flushed = callbacks.flushProjection?.();
    while (flushed?.more) {
      await delay(this.clock, 0); // lets the program handle other events in between
      flushed = callbacks.flushProjection?.();
    }
    return flushed ?? { ok: true };
  }

  /** Reconciles the completed list, now or as soon as that succeeds. */
  private async reconcile(load: ListLoad): Promise<void> {
    load.state.reconciled = await this.enqueueReconciliation(load);
    if (!load.state.reconciled) this.scheduleReconciliationRetry(load);
  }

  private async reconcileCompletedList(load: ListLoad): Promise<boolean> {
    const { key, signal } = load;
    // Kept for the whole attempt: the projection that was paused is the one to be resumed.
    const { callbacks } = this;
    if (!callbacks.pauseAndFlushProjection) {
      callbacks.flushProjection?.();
      return false;
    }
    const endSnapshot = this.beginSnapshot();
    try {
      await this.waitForIncomingBatches(signal);
      if (signal.aborted) return false;
      const paused = callbacks.pauseAndFlushProjection();
      try {
        return paused.ok && !paused.overflowed && (await this.reconcileWhilePaused(load, callbacks));
      } catch (error) {
        if (!signal.aborted) console.warn(`[td:catalog] authoritative snapshot skipped list=${key}`, error);
        return false;
      } finally {
        const resumed = callbacks.resumeAndFlushProjection?.();
        if (resumed?.ok === false && !signal.aborted) {
          console.warn(`[td:catalog] post-snapshot projection flush failed list=${key}`);
        }
      }
    } finally {
      endSnapshot();
    }
  }

  private async reconcileWhilePaused(
    { key, state, client, signal }: ListLoad,
    { canReconcile, reconcileSnapshot }: Partial<PrimerCallbacks>,
  ): Promise<boolean> {
    const mayReconcile = () => !signal.aborted && (canReconcile?.() ?? true);
    if (!mayReconcile()) return false;
    const chatList = chatListObject(key);
    const request = requestsTo(client)('getChats', { chat_list: chatList, limit: WHOLE_LIST });
    const snapshot = await failAfter(
      this.clock,
      SNAPSHOT_TIMEOUT_MS,
      failWhenAborted(signal, request),
      () => new Error('getChats snapshot timed out'),
    );
    if (!mayReconcile()) return false;
    const chatIds = readChatIds(snapshot);
    if (!chatIds) return false;
    const reconciled = await reconcileSnapshot?.(
      chatList,
      state.hydrationGeneration,
      chatIds,
      state.batchCount,
    );
    if (!reconciled) return false;
    console.info(`[td:catalog] authoritative reconciliation complete list=${key} count=${chatIds.length}`);
    return true;
  }

  private async enqueueReconciliation(load: ListLoad): Promise<boolean> {
    const { key, signal } = load;
    try {
      return await this.reconciliations.run(() => !signal.aborted && this.reconcileCompletedList(load));
    } catch (error) {
      console.warn(`[td:catalog] serialized reconciliation failed list=${key}`, error);
      logFailure('telegram.catalog.reconciliation_failed', error);
      return false;
    }
  }

  private scheduleReconciliationRetry(load: ListLoad): void {
    const { key, state, signal } = load;
    if (state.reconciliationRetry || signal.aborted) return;
    if (this.listStates.get(key) !== state) return; // its folder is gone
    state.retryCount += 1;
    const delayMs = backoffMs(state.retryCount, FIRST_RECONCILIATION_RETRY_MS, MAX_BACKOFF_MS);
    state.reconciliationRetry = this.clock.after(delayMs, async () => {
      state.reconciliationRetry = null;
      if (!signal.aborted && !state.reconciled) await this.reconcile(load);
    });
  }

  /** Loads the list to its end; a caller joins the worker that is under way. */
  startBackgroundWorker(key: ChatListKey): Promise<void> {
    const state = this.stateFor(key);
    state.workerTask ??= this.work(key, state).finally(() => {
      state.workerTask = null;
    });
    return state.workerTask;
  }

  private async work(key: ChatListKey, state: ChatListState): Promise<void> {
    const { signal } = this.generationEnd;
    const isWanted = () => !signal.aborted && this.listStates.get(key) === state;
    await Promise.resolve(); // something that a user waits for may begin in the same turn
    while (isWanted() && this.authorized && this.client && !state.reachedEnd) {
      if (this.foregroundTasks > 0 || this.snapshotEnd) {
        await delay(this.clock, WORKER_PAUSE_MS, signal);
        continue;
      }
      const { ok } = await this.loadOneBatch(key);
      if (!isWanted() || state.reachedEnd) return;
      const pauseMs = ok ? WORKER_PAUSE_MS : backoffMs(state.retryCount, FIRST_BACKOFF_MS, MAX_BACKOFF_MS);
      await delay(this.clock, pauseMs, signal);
    }
  }

  /** Runs what a user waits for; no further batch is asked for meanwhile. */
  async runForegroundTask<T>(task: () => Promise<T>): Promise<T> {
    const { signal } = this.generationEnd;
    this.foregroundTasks += 1;
    try {
      return await task();
    } finally {
      if (!signal.aborted) this.foregroundTasks -= 1;
    }
  }

  /**
   * Resolves when the projection takes updates again. Callers that add many updates of their own wait for
   * this before each: what comes during a snapshot is only kept up to a limit, and a loss would end
   * reconciliation for the session.
   */
  async whenProjecting(): Promise<void> {
    while (this.snapshotEnd) await this.snapshotEnd;
  }

  private endGeneration(): void {
    this.generation += 1;
    this.generationEnd.abort(new Error('The chat lists are no longer loaded'));
    this.generationEnd = new AbortController();
    this.foregroundTasks = 0;
    this.clearListStates();
  }

  /** Holds back the batches of all lists until the returned function is called. */
  private beginSnapshot(): () => void {
    let resolve = () => {};
    const end = new Promise<void>((resolveEnd) => {
      resolve = resolveEnd;
    });
    this.snapshotEnd = end;
    return () => {
      if (this.snapshotEnd === end) this.snapshotEnd = null;
      resolve();
    };
  }

  /** Gives up on a batch that hangs: the chats of one fit into the paused projection's buffer. */
  private async waitForIncomingBatches(signal: AbortSignal): Promise<void> {
    if (this.incomingBatches.size === 0) return;
    const settled = failWhenAborted(signal, Promise.allSettled(this.incomingBatches));
    const expired = () => new Error('loadChats still runs');
    await failAfter(this.clock, SNAPSHOT_TIMEOUT_MS, settled, expired).catch(() => {});
  }
}

/** The ids of a complete snapshot; null for a response that is no snapshot or names a chat twice. */
function readChatIds(snapshot: unknown): string[] | null {
  if (!isRecord(snapshot) || typeName(snapshot) !== 'chats') return null;
  const ids = snapshot.chat_ids ?? snapshot.chatIds;
  if (!Array.isArray(ids)) return null;
  const chatIds = ids.map(String);
  return new Set(chatIds).size === chatIds.length ? chatIds : null;
}

/** Telegram's way to say that the whole list has been loaded. */
function isEndOfChatList(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return code === 404 || (typeof message === 'string' && /not found/i.test(message));
}
