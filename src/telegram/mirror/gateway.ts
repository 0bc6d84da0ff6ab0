import { type Db, transaction } from '../../services/sqlite';
import { hasCode } from '../../shared/coded-error';
import { type Clock, systemClock } from '../../shared/concurrency';
import { logFailure } from '../../shared/log-record';
import type { TdChangeBus } from './change-bus';
import { createChatPositionsRepository, type HydrationGenerationOf } from './chat-positions-repository';
import { createChatsRepository } from './chats-repository';
import { orderUpdatesForFlush } from './flush-order';
import { createFoldersRepository } from './folders-repository';
import { detectForumTopicActivity, type ForumTopicActivity } from './forum-topic-activity';
import { createForumTopicsRepository } from './forum-topics-repository';
import {
  createBasicGroupFullInfoRepository,
  createBasicGroupsRepository,
  createSupergroupFullInfoRepository,
  createSupergroupsRepository,
  createUnreadCountsRepository,
} from './group-repositories';
import { type ProjectionContext, type ProjectionRepositories, projectTdlibUpdate } from './projector';
import { idText, type Loose, type Td, typeName } from './td';
import { createTdUsersRepository } from './users-repository';

/** Updates that are kept at most while they cannot be applied; beyond them the oldest is lost. */
const BUFFER_LIMIT = 5_000;

/** From the first waiting update to the flush, in milliseconds; later updates do not move it. */
const FLUSH_DELAY_MS = 100;

/** Updates of one piece: more at a stretch would block the program. */
const UPDATES_PER_PIECE = 250;

export interface FlushResult {
  ok: boolean;
  /** Updates taken from the buffer, or given; 0 when nothing was applied. */
  flushed: number;
  /** Updates have been lost since the gateway began: the mirror may lack some until its next binding. */
  overflowed: boolean;
}

export interface PieceResult extends FlushResult {
  /** More waits, to be applied after the event loop has had its turn. */
  more: boolean;
}

/** Carries Telegram's updates into the mirror, many in one transaction. */
export interface ProjectionGateway {
  ingest(update: unknown): void;
  /** Applies everything that waits; refuses while paused. */
  flushNow(): FlushResult;
  /** Applies the oldest of what waits; refuses while paused. */
  flushPiece(): PieceResult;
  /** Applies the given updates beside the buffer; only while paused. */
  projectUpdatesWhilePaused(updates: readonly unknown[]): FlushResult;
  /** Applies everything that waits and holds back what comes from now on. */
  pauseAndFlush(): FlushResult;
  resumeAndFlush(): FlushResult;
  hasOverflowed(): boolean;
  /** Applies what waits, and stops listening to updates. */
  stop(): void;
}

export interface ProjectionGatewayOptions {
  /** Its updates are ingested until `stop`. */
  client: { onUpdate(listener: (update: unknown) => void): () => void };
  db: Db;
  changeBus?: TdChangeBus;
  /** Called for activity in a forum topic, before the update is applied. */
  onForumTopicActivity?: (activity: ForumTopicActivity) => void;
  hydrationGenerationForList?: HydrationGenerationOf;
  /** False once another binding has taken over: updates are dropped from then on. */
  isCurrent?: () => boolean;
  /** Begins every transaction and may refuse it by throwing. */
  assertCurrent?: () => void;
  /** Called after every committed batch. */
  onFlushComplete?: () => void;
  /** Updates were lost before the gateway began. */
  initialOverflowed?: boolean;
  clock?: Clock;
}

const tracing = process.env.TDLIB_PROJECTION_DEBUG === '1';

export function createProjectionGateway(options: ProjectionGatewayOptions): ProjectionGateway {
  return new Gateway(options);
}

/** The repositories of all tables that updates write, their statements prepared once. */
export function createProjectionRepositories(
  db: Db,
  told: Pick<ProjectionRepositories, 'hydrationGenerationForList' | 'changeBus'> = {},
): ProjectionRepositories {
  return {
    chatsRepo: createChatsRepository(db),
    positionsRepo: createChatPositionsRepository(db),
    foldersRepo: createFoldersRepository(db),
    forumTopicsRepo: createForumTopicsRepository(db),
    usersRepo: createTdUsersRepository(db),
    basicGroupsRepo: createBasicGroupsRepository(db),
    basicGroupFullInfoRepo: createBasicGroupFullInfoRepository(db),
    supergroupsRepo: createSupergroupsRepository(db),
    supergroupFullInfoRepo: createSupergroupFullInfoRepository(db),
    unreadCountsRepo: createUnreadCountsRepository(db),
    ...told,
  };
}

class Gateway implements ProjectionGateway {
  private buffer: unknown[] = [];
  private paused = false;
  private overflowed: boolean;
  /** Why the updates at the head of the buffer could not be applied: an outer cause, or one of them. */
  private headFailure: 'transient' | 'own' | null = null;
  private cancelTimer: (() => void) | null = null;
  private readonly clock: Clock;
  private readonly repositories: ProjectionRepositories;
  private readonly unsubscribe: () => void;
  private readonly tracedKinds = new Set(tracing ? ['updateNewChat', 'updateChatFolders'] : []);

  constructor(private readonly options: ProjectionGatewayOptions) {
    this.clock = options.clock ?? systemClock;
    this.overflowed = options.initialOverflowed ?? false;
    this.repositories = createProjectionRepositories(options.db, {
      hydrationGenerationForList: options.hydrationGenerationForList,
      changeBus: options.changeBus,
    });
    this.unsubscribe = options.client.onUpdate((update) => this.ingest(update));
    if (tracing) console.log('[tdlib-projection] gateway started');
  }

  ingest(update: unknown): void {
    try {
      if (!this.isCurrent()) return;
      const kind = typeName(update);
      if (kind && this.tracedKinds.delete(kind)) console.log(`[tdlib-projection] startup seen ${kind}`);
      if (this.buffer.length >= BUFFER_LIMIT && (this.paused || this.headFailure)) {
        this.overflowed = true;
        this.buffer.shift();
      }
      this.buffer.push(update);
      if (!this.paused) this.schedule(FLUSH_DELAY_MS);
      for (const activity of this.forumTopicActivities(update)) this.options.onForumTopicActivity?.(activity);
    } catch (error) {
      // The client's other listeners must get the update all the same.
      console.error('[tdlib-projection] update callback error', error);
      logFailure('telegram.projection.callback_failed', error);
    }
  }

  private forumTopicActivities(update: unknown): ForumTopicActivity[] {
    if (!this.options.onForumTopicActivity) return [];
    if (typeName(update) !== 'updateDeleteMessages') return [detectForumTopicActivity(update) ?? []].flat();
    const { chat_id, message_ids = [], is_permanent } = update as Loose<Td.updateDeleteMessages>;
    const chatId = idText(chat_id);
    if (!chatId || !is_permanent) return [];
    // A topic that has lost its last message shows the one before.
    return this.repositories.forumTopicsRepo
      .idsEndingWith(chatId, message_ids)
      .map((topicId) => ({ chatId, topicId, source: 'updateDeleteMessages' }));
  }

  flushNow(): FlushResult {
    return this.paused ? this.result(false) : this.flush();
  }

  flushPiece(): PieceResult {
    this.cancelPending(); // the timer's piece could follow without a turn in between
    const result = this.paused ? this.result(false) : this.flush(UPDATES_PER_PIECE);
    return { ...result, more: result.ok && this.buffer.length > 0 };
  }

  projectUpdatesWhilePaused(updates: readonly unknown[]): FlushResult {
    if (!this.paused) return this.result(false);
    if (updates.length === 0) return this.result(true);
    if (!this.isCurrent()) return this.result(false);
    try {
      this.apply(updates);
      this.options.onFlushComplete?.();
      return this.result(true, updates.length);
    } catch (error) {
      console.error('[tdlib-projection] snapshot repair projection failed', error);
      logFailure('telegram.projection.repair_failed', error);
      return this.result(false);
    }
  }

  pauseAndFlush(): FlushResult {
    this.paused = true;
    this.cancelPending();
    return this.flush();
  }

  resumeAndFlush(): FlushResult {
    this.paused = false;
    const result = this.flush();
    if (this.buffer.length > 0) this.schedule(FLUSH_DELAY_MS);
    return result;
  }

  hasOverflowed(): boolean {
    return this.overflowed;
  }

  stop(): void {
    this.paused = false;
    this.flush();
    this.cancelPending();
    this.unsubscribe();
  }

  private schedule(delayMs: number): void {
    this.cancelTimer ??= this.clock.after(delayMs, () => {
      this.cancelTimer = null;
      if (this.flushPiece().more) this.schedule(0);
    });
  }

  private cancelPending(): void {
    this.cancelTimer?.();
    this.cancelTimer = null;
  }

  private flush(limit = this.buffer.length): FlushResult {
    if (this.buffer.length === 0) return this.result(true);
    if (!this.isCurrent()) {
      this.buffer = [];
      return this.result(false);
    }
    const taken = this.buffer.splice(0, limit);
    let committed = false;
    try {
      this.applyOrSalvage(taken);
      committed = true;
      this.options.onFlushComplete?.();
      this.headFailure = null;
      return this.result(true, taken.length);
    } catch (error) {
      console.error('[tdlib-projection] flush failed', error);
      logFailure('telegram.projection.flush_failed', error);
      // Written updates whose follow-up keeps failing are not written a third time.
      const isSettled = committed && this.headFailure === 'own';
      if (!isSettled) this.buffer = taken.concat(this.buffer);
      this.headFailure = isSettled ? null : isTransientFailure(error) ? 'transient' : 'own';
      return this.result(false);
    }
  }

  /** Applies all or nothing; updates that have failed before are then applied one by one, without those at fault. */
  private applyOrSalvage(updates: readonly unknown[]): void {
    try {
      this.apply(updates);
    } catch (error) {
      if (this.headFailure !== 'own' || isTransientFailure(error)) throw error;
      this.applyOneByOne(updates);
    }
  }

  private apply(updates: readonly unknown[]): void {
    const ordered = orderUpdatesForFlush(updates);
    this.inTransaction((context) => {
      for (const update of ordered) projectTdlibUpdate(update, context);
    });
  }

  private applyOneByOne(updates: readonly unknown[]): void {
    this.inTransaction((context) => {
      for (const update of updates) {
        try {
          transaction(this.options.db, () => projectTdlibUpdate(update, context));
        } catch (error) {
          if (isTransientFailure(error)) throw error;
          console.error(`[tdlib-projection] update dropped kind=${typeName(update)}`, error);
          logFailure('telegram.projection.update_dropped', error, { kind: typeName(update) });
        }
      }
    });
  }

  private inTransaction(write: (context: ProjectionContext) => void): void {
    transaction(this.options.db, () => {
      this.options.assertCurrent?.();
      write({ ...this.repositories, now: this.clock.now() });
    });
  }

  private isCurrent(): boolean {
    return this.options.isCurrent?.() ?? true;
  }

  private result(ok: boolean, flushed = 0): FlushResult {
    return { ok, flushed, overflowed: this.overflowed };
  }
}

/** The account's refusals, and the errors of a disk that is full, busy or out of order: a later try may succeed. */
function isTransientFailure(error: unknown): boolean {
  const code = String((error as { code?: unknown } | null)?.code ?? '');
  return (
    /^SQLITE_(IOERR|FULL|BUSY|LOCKED|READONLY|CANTOPEN|NOMEM|CORRUPT|NOTADB)/.test(code) ||
    hasCode(error, 'ACCOUNT_IDENTITY_PENDING') ||
    hasCode(error, 'ACCOUNT_SWITCH_REQUIRES_LOGOUT')
  );
}
