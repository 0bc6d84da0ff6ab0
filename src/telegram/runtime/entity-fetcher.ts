/*
 * Asks Telegram for single chats, groups and forum topics and writes the answers into the mirror.
 * Chats and groups are written as the updates that would have brought them, while forum topics
 * replace the stored set directly. Each fetch takes a hold on the connection before it asks and
 * checks it again after the wait, so an answer to a hold that has lapsed is dropped. The batch
 * method reads what the mirror has, fetches the gaps through the single-chat method and reads the
 * mirror again for its result. Refused requests come back as values, but the batch method throws
 * when its account is no longer current.
 */
import { type AccountStoreGuard, identityPendingError } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { clamp } from '../../shared/clamp';
import { type Clock, mapBounded, SingleFlight } from '../../shared/concurrency';
import { errorMessage, errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import type { ChatAccessState, ChatSummary } from '../../shared/telegram-records';
import {
  createChatsRepository,
  createForumTopicsRepository,
  createProjectionRepositories,
  type ForumTopic,
  type ForumTopicRefresher,
  idText,
  loadAllForumTopics,
  projectTdlibUpdate,
  type Td,
  type TdChangeBus,
} from '../mirror';
import { loadChatSummariesByIds } from '../reads';
import type { SendRequest } from '../requests';
import type { TelegramConnection } from './connection';
import type { TdListPrimer } from './list-primer';

const DEFAULT_CONCURRENCY = 8;
const MAX_CONCURRENCY = 16;

const tracing = process.env.TDLIB_ACCESS_DEBUG === '1';

type Id = string | number;

/**
 * Success with a null chat means that Telegram answered with nothing, in which case nothing is
 * projected either. On failure, access_state tells whether asking again makes sense: 'unavailable'
 * is final for this method, 'unknown' is not.
 */
export type PrimeChatResult =
  | { ok: true; access_state: 'available'; chat: Td.chat | null }
  | {
      ok: false;
      access_state: Exclude<ChatAccessState, 'available'>;
      error?: 'tdlib_error' | 'stale_client' | 'chat_not_found';
      /** Telegram was not asked, because the chat is known to be unavailable. */
      skipped?: true;
    };

export interface PrimeForumTopicsResult {
  ok: boolean;
  /** Topics stored. */
  count: number;
  /** Whether these are all topics of the chat. */
  fullyLoaded: boolean;
}

/**
 * Also the answer when no request was made, because there was no hold or the id was empty. Callers
 * cannot tell that from a refusal.
 */
const unanswered: PrimeChatResult = { ok: false, access_state: 'unknown', error: 'tdlib_error' };
const stale: PrimeChatResult = { ok: false, access_state: 'unknown', error: 'stale_client' };
const noTopics: PrimeForumTopicsResult = { ok: false, count: 0, fullyLoaded: false };

export interface EntityFetcherOptions {
  connection: TelegramConnection;
  accountStore: AccountStoreGuard;
  getDb: () => Db;
  changeBus: TdChangeBus;
  primer: Pick<TdListPrimer, 'runForegroundTask'>;
  /**
   * A function, because the refresher may not exist; without one, topics are fetched and stored
   * with no snapshot around them.
   */
  forumTopicRefresher: () => ForumTopicRefresher | null;
  clock: Clock;
}

/** Fetches single entities that the mirror lacks, or that somebody wants afresh, into the mirror. */
export class EntityFetcher {
  /**
   * Lets overlapping batches share one request for a chat. Direct calls of primeChat do not pass
   * through it and send their own.
   */
  private readonly runningChats = new SingleFlight<string, PrimeChatResult>();

  constructor(private readonly options: EntityFetcherOptions) {}

  /**
   * Fetches one chat, unless Telegram has said that it does not exist. Telegram's refusals are returned, not
   * thrown.
   */
  async primeChat({ chatId }: { chatId: Id }): Promise<PrimeChatResult> {
    const id = idText(chatId);
    const hold = this.options.connection.hold();
    if (!hold || !id) return unanswered;
    const { accountStore, changeBus, clock, getDb } = this.options;
    const db = getDb();
    const now = clock.now();
    const chats = createChatsRepository(db);
    // The row is made before Telegram is asked, so even a fetch that fails or goes stale leaves a
    // row whose access state can be read and marked.
    const { accessState } = accountStore.commit(db, () => {
      chats.ensureChatRow(id, now);
      return chats.getAccessState(id);
    });
    if (accessState === 'unavailable') {
      if (tracing) logEvent('debug', 'td.getChat.unavailable');
      return { ok: false, access_state: 'unavailable', skipped: true };
    }
    try {
      const chat = await hold.send('getChat', { chat_id: Number(id) });
      if (!hold.isCurrent()) return stale;
      if (chat) this.project({ _: 'updateNewChat', chat });
      return { ok: true, access_state: 'available', chat: chat ?? null };
    } catch (error) {
      // A refusal that arrives after the hold has lapsed must not mark the chat, since the mirror
      // may by now serve another session.
      if (!hold.isCurrent()) return stale;
      if (errorMessage(error).includes('Chat not found')) {
        accountStore.commit(db, () => chats.markAccessUnavailable(id, now));
        changeBus.markChatChanged(id); // the lists no longer hold it
        if (tracing) logEvent('debug', 'td.chat_not_found');
        return { ok: false, access_state: 'unavailable', error: 'chat_not_found' };
      }
      // Any other error says nothing about whether the chat exists. The state must not stay
      // 'unavailable', or the check above would skip the chat in later calls.
      accountStore.commit(db, () => chats.clearAccessUnavailable(id, now));
      logEvent('error', 'td.primeChat.failed', { errorName: errorName(error) });
      return unanswered;
    }
  }

  /** Returns the chats' summaries, after fetching the chats that have none to show. */
  async ensureChatSummaries({
    chatIds,
    concurrency = DEFAULT_CONCURRENCY,
  }: {
    chatIds: readonly Id[];
    concurrency?: number;
  }): Promise<{ items: ChatSummary[] }> {
    // Ids are compared as text, so 5 and '5' become one entry, and ids without a text form drop
    // out. The Set keeps the order of first appearance, which is the order in which the summaries
    // are requested.
    const ids = [...new Set(chatIds.flatMap((chatId) => idText(chatId) ?? []))];
    if (ids.length === 0) return { items: [] };
    const { changeBus, connection, getDb, primer } = this.options;
    const { generation } = connection;
    const isCurrent = connection.begin();

    const known = new Map(loadChatSummariesByIds(getDb(), ids).map((summary) => [summary.chatId, summary]));
    // A chat counts as known when it has both a type and a title. One marked unavailable counts as
    // known without them, because asking would only be skipped.
    const incomplete = ids.filter((id) => {
      const summary = known.get(id);
      return !summary || (summary.accessState !== 'unavailable' && !(summary.chatType && summary.title));
    });
    // Brings the wish of the caller into 1 to 16 workers: 100 becomes 16, 0.5 is floored to 0 and
    // raised to 1, and NaN or Infinity falls back to 8.
    const workerCount = Number.isFinite(concurrency)
      ? clamp(Math.floor(concurrency), 1, MAX_CONCURRENCY)
      : DEFAULT_CONCURRENCY;
    await primer.runForegroundTask(() =>
      mapBounded(incomplete, workerCount, async (chatId) => {
        // Once the account has changed, the remaining chats are passed over without a request, so
        // the batch ends quickly and the check after it throws.
        if (!isCurrent()) return;
        // A later generation must not join the requests of an earlier one, whose results are dropped.
        await this.runningChats.run(`${generation}:${chatId}`, () => this.primeChat({ chatId }));
      }),
    );
    // Must come before the last read: the database may now belong to another account, and its
    // summaries must not be given out as the answer to this call.
    if (!isCurrent()) throw identityPendingError();
    changeBus.flushNow(); // the page is told of the chats before it gets the result
    return { items: loadChatSummariesByIds(getDb(), ids) };
  }

  primeSupergroup({ supergroupId }: { supergroupId: Id }): Promise<Td.supergroup | null> {
    return this.primeGroup(
      'td.primeSupergroup.failed',
      supergroupId,
      (send, supergroup_id) => send('getSupergroup', { supergroup_id }),
      (supergroup) => ({ _: 'updateSupergroup', supergroup }),
    );
  }

  primeBasicGroup({ basicGroupId }: { basicGroupId: Id }): Promise<Td.basicGroup | null> {
    return this.primeGroup(
      'td.primeBasicGroup.failed',
      basicGroupId,
      (send, basic_group_id) => send('getBasicGroup', { basic_group_id }),
      (basic_group) => ({ _: 'updateBasicGroup', basic_group }),
    );
  }

  primeSupergroupFullInfo({ supergroupId }: { supergroupId: Id }): Promise<Td.supergroupFullInfo | null> {
    // The full info carries no group id of its own, so the id that was asked for is put into the
    // update; without it the record could not be stored under its group.
    return this.primeGroup(
      'td.primeSupergroupFullInfo.failed',
      supergroupId,
      (send, supergroup_id) => send('getSupergroupFullInfo', { supergroup_id }),
      (supergroup_full_info, supergroup_id) => ({
        _: 'updateSupergroupFullInfo',
        supergroup_id,
        supergroup_full_info,
      }),
    );
  }

  primeBasicGroupFullInfo({ basicGroupId }: { basicGroupId: Id }): Promise<Td.basicGroupFullInfo | null> {
    return this.primeGroup(
      'td.primeBasicGroupFullInfo.failed',
      basicGroupId,
      (send, basic_group_id) => send('getBasicGroupFullInfo', { basic_group_id }),
      (basic_group_full_info, basic_group_id) => ({
        _: 'updateBasicGroupFullInfo',
        basic_group_id,
        basic_group_full_info,
      }),
    );
  }

  /** Fetches one group record and stores it as the update that would have brought it. */
  private async primeGroup<Group>(
    failureEvent: string,
    groupId: Id,
    fetch: (send: SendRequest, groupId: number) => Promise<Group>,
    updateOf: (group: Group, groupId: number) => Td.Update,
  ): Promise<Group | null> {
    // Null stands alike for no hold, an empty id, an empty answer, a lapsed hold and a refusal.
    // Only the refusal is logged, under the event name that the caller gave.
    const id = idText(groupId);
    const hold = this.options.connection.hold();
    if (!hold || !id) return null;
    try {
      const group = await fetch(hold.send, Number(id));
      if (!group || !hold.isCurrent()) return null;
      this.project(updateOf(group, Number(id)));
      return group;
    } catch (error) {
      logEvent('error', failureEvent, { errorName: errorName(error) });
      return null;
    }
  }

  /** Writes an update, and marks what it touched, while the account is active. */
  private project(update: Td.Update): void {
    // Nothing is awaited between here and the commit, so the caller's check of its hold still
    // applies to the database that is fetched here.
    const { accountStore, changeBus, clock, getDb } = this.options;
    const db = getDb();
    const context = { ...createProjectionRepositories(db, { changeBus }), now: clock.now() };
    accountStore.commit(db, () => projectTdlibUpdate(update, context));
  }

  /** Replaces the stored topics of a forum with all that Telegram has. */
  async primeForumTopics({ chatId }: { chatId: Id }): Promise<PrimeForumTopicsResult> {
    const id = idText(chatId);
    const { accountStore, changeBus, clock, connection, forumTopicRefresher, getDb } = this.options;
    // Taken once, before the wait, so that all pages of topics come from the same client. The hold
    // decides afterwards whether they may be stored.
    const { client } = connection;
    const hold = connection.hold();
    if (!client || !hold || !id) return noTopics;
    // Opened before the first request, so that the refresher knows of the load for its whole
    // length. From here on each path must reach the finally block.
    const endSnapshot = forumTopicRefresher()?.beginChatSnapshot(id);
    let stored: ForumTopic[] = [];
    try {
      const { topics, fullyLoaded } = await loadAllForumTopics(
        (request) => client.invoke({ ...request }),
        Number(id),
      );
      if (!hold.isCurrent()) return noTopics;
      const db = getDb();
      accountStore.commit(db, () =>
        createForumTopicsRepository(db).replaceAllForChat(id, topics, clock.now()),
      );
      // Set after the commit, so the refresher is handed topics only if they have really been
      // written.
      stored = topics;
      changeBus.markForumTopicsChanged(id);
      return { ok: true, count: topics.length, fullyLoaded };
    } catch (error) {
      logEvent('error', 'td.primeForumTopics.failed', { errorName: errorName(error) });
      return noTopics;
    } finally {
      // Runs after success, failure and a lapsed hold alike. In the last two cases the list is
      // still empty, which closes the snapshot without claiming any stored topic.
      endSnapshot?.(stored);
    }
  }
}
