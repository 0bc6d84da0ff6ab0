import type { AccountContext } from '../../core/account';
import { type Db, prepared } from '../../services/sqlite';
import { type Clock, delay } from '../../shared/concurrency';
import { errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import {
  createForumTopicRefresher,
  createForumTopicsRepository,
  createProjectionGateway,
  type FlushResult,
  type ForumTopicActivity,
  type ForumTopicRefresher,
  type ProjectionGateway,
  type TdChangeBus,
} from '../mirror';
import type { TelegramClient, TelegramObject } from '../port';
import { requestsTo } from '../requests';
import type { TelegramConnection } from './connection';
import { EarlyUpdates } from './early-updates';
import type { TdListPrimer } from './list-primer';
import { createSnapshotReconciler } from './snapshot-reconciliation';

const FIRST_FLUSH_RETRY_MS = 250;
const BINDING_RETRY_MS = 5_000;
/** Updates of Telegram's whole state that are applied at a stretch. */
const UPDATES_PER_TURN = 250;

export interface MirrorBindingOptions {
  connection: TelegramConnection;
  account: AccountContext;
  getDb: () => Db;
  changeBus: TdChangeBus;
  primer: TdListPrimer;
  clock: Clock;
}

/** Writes the account's Telegram updates into the mirror, for as long as the account's session lasts. */
export class MirrorBinding {
  /** While false, updates are neither kept nor projected. */
  private enabled = true;
  /** The gateway has applied everything that was there when it was bound. */
  private ready = false;
  /** The mirror has missed updates; Telegram does not repeat them by itself. */
  private hasMissedUpdates = false;
  private readonly earlyUpdates = new EarlyUpdates();
  private gateway: ProjectionGateway | null = null;
  private topicRefresher: ForumTopicRefresher | null = null;
  /** Tells whether a window shows the topics of the chat: only those are fetched again after any activity. */
  isForumShown: (chatId: string) => boolean = () => false;
  /** Ends the pending attempt to bind, or to apply what was there before the binding. */
  private cancelRetry = () => {};

  constructor(private readonly options: MirrorBindingOptions) {}

  /** True while what is ingested reaches the mirror, and the mirror has caught up. */
  get isReady(): boolean {
    return this.ready && this.gateway !== null;
  }

  get forumTopicRefresher(): ForumTopicRefresher | null {
    return this.topicRefresher;
  }

  /** Keeps an update while no gateway is bound. */
  keepEarlyUpdate(update: TelegramObject): void {
    if (this.enabled && !this.gateway) this.earlyUpdates.push(update);
  }

  /** Projects an update that the program has made itself; nothing without a gateway. */
  ingest(update: TelegramObject): void {
    this.gateway?.ingest(update);
  }

  flush(): boolean {
    return this.gateway?.flushNow().ok ?? false;
  }

  start(): void {
    if (this.options.connection.isShuttingDown || (this.enabled && this.gateway)) return;
    this.enabled = true;
    this.bindIfReady();
  }

  /** Binds a new gateway to the client while the account is active. */
  bindIfReady(): void {
    const { account, connection } = this.options;
    const { client } = connection;
    if (!client || connection.isShuttingDown || !this.enabled) return;
    if (!account.accountLifecycle.isAccountActive()) return;
    try {
      this.bind(client);
    } catch (error) {
      // Without a gateway the updates are still kept.
      logEvent('warn', 'tdlib.gateway.binding_failed', { errorName: errorName(error) });
      this.cancelRetry();
      this.cancelRetry = this.options.clock.after(BINDING_RETRY_MS, () => this.bindIfReady());
    }
  }

  /** Ends the binding; updates that have not been applied are dropped. */
  stop(): void {
    this.enabled = false;
    this.ready = false;
    this.hasMissedUpdates = true;
    this.cancelRetry();
    this.earlyUpdates.clear();
    this.options.connection.raiseGeneration();
    this.options.primer.setAuthorized(false);
    this.options.primer.setClient(null);
    this.giveUpBinding();
  }

  /** Ends the loading of chats. The gateway stays: what Telegram sends while it closes still counts. */
  beginShutdown(): void {
    this.ready = false;
    this.cancelRetry();
    this.topicRefresher?.stop();
    this.topicRefresher = null;
    this.options.primer.setAuthorized(false);
    this.options.primer.setClient(null);
  }

  /** The last flush, also of a gateway that was paused for a snapshot. */
  finalFlush(): boolean {
    return this.gateway?.resumeAndFlush().ok ?? true;
  }

  /** Gives up the binding after the last flush. */
  finish(): void {
    this.giveUpBinding();
    this.options.connection.raiseGeneration();
  }

  /** The primer loads chats only while they reach the mirror of an active account. */
  updatePrimerAuthorization(): void {
    const { account, connection, primer } = this.options;
    primer.setAuthorized(
      connection.isAuthorized() &&
        this.isReady &&
        account.accountLifecycle.isAccountActive() &&
        !connection.isShuttingDown,
    );
  }

  private giveUpBinding(): void {
    this.gateway?.stop();
    this.gateway = null;
    this.topicRefresher?.stop();
    this.topicRefresher = null;
  }

  private bind(client: TelegramClient): void {
    const { account, changeBus, clock, connection, primer } = this.options;
    const { accountLifecycle, accountStore } = account;
    const db = this.options.getDb();
    this.giveUpBinding();
    const generation = connection.raiseGeneration();
    this.ready = false;
    this.cancelRetry();

    const isBound = () => connection.generation === generation;
    /** The condition for sending requests; updates that Telegram sends by itself only need the binding. */
    const isUsable = () => isBound() && !connection.isShuttingDown && accountLifecycle.isAccountActive();

    const refresher = createForumTopicRefresher({
      invoke: (request) => client.invoke({ ...request }),
      upsertForumTopic: (chatId, topic, now) =>
        accountStore.commit(db, () =>
          createForumTopicsRepository(db).upsertFromForumTopic(chatId, topic, now),
        ),
      deleteForumTopic: (chatId, topicId) =>
        accountStore.commit(db, () => createForumTopicsRepository(db).deleteByKey(chatId, topicId)),
      markForumTopicsChanged: changeBus.markForumTopicsChanged,
      clock,
    });
    this.topicRefresher = refresher;

    // The callbacks reach the gateway of this binding alone, as long as it is bound.
    const boundGateway = () => (isBound() ? this.gateway : null);
    const flushBy =
      <Result extends FlushResult>(flush: (gateway: ProjectionGateway) => Result) =>
      () => {
        const gateway = boundGateway();
        return gateway ? flush(gateway) : { ok: false, flushed: 0, overflowed: true, more: false };
      };
    primer.setClient(client, {
      flushProjection: flushBy((gateway) => gateway.flushPiece()),
      pauseAndFlushProjection: flushBy((gateway) => gateway.pauseAndFlush()),
      resumeAndFlushProjection: flushBy((gateway) => {
        const result = gateway.resumeAndFlush();
        this.replaceIfOverflowed(gateway); // more may have come during the snapshot than the gateway keeps
        return result;
      }),
      canReconcile: () => isUsable() && boundGateway()?.hasOverflowed() === false,
      reconcileSnapshot: createSnapshotReconciler({
        db,
        accountStore,
        send: requestsTo(client),
        changeBus,
        gateway: boundGateway,
        isCurrent: isUsable,
      }),
    });
    const prepareFolders = () => primer.prepareFolders(readFolderIds(db));
    prepareFolders();

    const gateway = createProjectionGateway({
      client,
      db,
      changeBus,
      onForumTopicActivity: (activity) => {
        // New messages are counted here; what a deletion or further reading leaves unread, only Telegram knows.
        const leavesFewerUnread = activity.source === 'updateDeleteMessages' || isReadFurther(db, activity);
        if (leavesFewerUnread || this.isForumShown(activity.chatId)) refresher.schedule(activity);
      },
      hydrationGenerationForList: (list) => primer.getHydrationGeneration(list),
      // Shutting down, the account is no longer active, and what Telegram still sends is written all the same.
      isCurrent: () => isBound() && (connection.isShuttingDown || accountLifecycle.isAccountActive()),
      assertCurrent: () => {
        if (!connection.isShuttingDown) accountLifecycle.assertActive();
      },
      onFlushComplete: prepareFolders,
      initialOverflowed: this.earlyUpdates.overflowed,
      clock,
    });
    this.gateway = gateway;
    for (const update of this.earlyUpdates.take()) gateway.ingest(update);
    const flushFirst = () => this.flushFirst(gateway, isUsable);
    if (this.hasMissedUpdates) void this.catchUp(client, gateway, isUsable).then(flushFirst);
    else flushFirst();
    void this.readAuthorization(client, isUsable);
    logEvent('info', 'tdlib.gateway.started');
  }

  /** Applies Telegram's whole state, piece by piece. What comes meanwhile is newer, and is applied after it. */
  private async catchUp(
    client: TelegramClient,
    gateway: ProjectionGateway,
    isUsable: () => boolean,
  ): Promise<void> {
    while (gateway.flushPiece().more) await delay(this.options.clock, 0);
    if (!isUsable()) return;
    gateway.pauseAndFlush();
    try {
      const { updates } = await requestsTo(client)('getCurrentState');
      let isWhole = true;
      for (let begin = 0; begin < updates.length && isUsable(); begin += UPDATES_PER_TURN) {
        const { ok } = gateway.projectUpdatesWhilePaused(updates.slice(begin, begin + UPDATES_PER_TURN));
        isWhole &&= ok;
        await delay(this.options.clock, 0);
      }
      if (isUsable()) this.hasMissedUpdates = !isWhole || gateway.hasOverflowed();
    } catch (error) {
      logEvent('warn', 'tdlib.projection.catch_up_failed', { errorName: errorName(error) });
    }
    gateway.resumeAndFlush();
  }

  /** Applies what was there before the binding; until that has succeeded no chats are loaded. */
  private flushFirst(gateway: ProjectionGateway, isUsable: () => boolean): void {
    if (!isUsable()) return;
    const { ok, more } = gateway.flushPiece();
    if (ok && !more) {
      if (this.replaceIfOverflowed(gateway)) return;
      this.ready = true;
      this.updatePrimerAuthorization();
      return;
    }
    this.cancelRetry = this.options.clock.after(more ? 0 : FIRST_FLUSH_RETRY_MS, () =>
      this.flushFirst(gateway, isUsable),
    );
  }

  /**
   * A gateway that has lost updates never reconciles a list again. The next one begins with Telegram's whole state; one
   * that has lost updates even then stays.
   */
  private replaceIfOverflowed(gateway: ProjectionGateway): boolean {
    if (!gateway.hasOverflowed() || this.hasMissedUpdates) return false;
    this.hasMissedUpdates = true;
    this.bindIfReady();
    return true;
  }

  /** Telegram announces its authorization only when it changes. */
  private async readAuthorization(client: TelegramClient, isUsable: () => boolean): Promise<void> {
    try {
      const state = await requestsTo(client)('getAuthorizationState');
      if (!isUsable() || state._ !== 'authorizationStateReady') return;
      this.options.connection.setAuthorized(true);
      this.updatePrimerAuthorization();
    } catch (error) {
      logEvent('warn', 'td.catalog.authorization_read_failed', { errorName: errorName(error) });
    }
  }
}

/** Whether the account has read on in the topic, on any device: the update does not say how much is left. */
function isReadFurther(db: Db, { chatId, topicId, lastReadInboxMessageId }: ForumTopicActivity): boolean {
  if (!lastReadInboxMessageId) return false;
  const stored = createForumTopicsRepository(db).lastReadMessageId(chatId, topicId);
  return stored !== null && stored !== lastReadInboxMessageId;
}

function readFolderIds(db: Db): number[] {
  return prepared<{ folder_id: number }>(db, 'SELECT folder_id FROM td_folders')
    .all()
    .map(({ folder_id }) => folder_id);
}
