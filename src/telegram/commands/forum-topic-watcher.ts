import type { AccountStoreGuard } from '../../core/account';
import { type Broadcasts, type ChannelRegistry, WatchRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import { codedError } from '../../shared/coded-error';
import { type Clock, Epoch, SingleFlight, systemClock } from '../../shared/concurrency';
import type { TdChangeSet } from '../../shared/events';
import { chatListKeyOf, createForumTopicsRepository, idText, parseChatListKey } from '../mirror';
import { PageService } from '../page-service';
import type { PrimeForumTopicsResult, TelegramRuntime } from '../runtime';
import { showsChange } from './topic-changes';

/**
 * How long a change of a topic may take to show in the mirror before the topics are fetched again, in
 * milliseconds.
 */
const SHOW_TIMEOUT_MS = 2_000;

/** A caller that waits for a change to show in the mirror. */
interface Wait {
  test(): void;
  cancel(): void;
}

export interface ForumTopicWatcherOptions {
  runtime: Pick<TelegramRuntime, 'entities' | 'setForumsShown'>;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  broadcasts: Pick<Broadcasts, 'onTdChanged'>;
  getDb: () => Db;
  clock?: Clock;
}

/** Keeps the topics of the forums that windows show in the mirror, and lets changes of topics wait until they show. */
export class ForumTopicWatcher extends PageService {
  private readonly clock: Clock;
  private readonly epoch = new Epoch();
  /** Chat ids, as text. */
  private readonly interests = new WatchRegistry<string>();
  private readonly loads = new SingleFlight<string, PrimeForumTopicsResult>();
  private readonly waits = new Set<Wait>();

  constructor(private readonly options: ForumTopicWatcherOptions) {
    super();
    this.clock = options.clock ?? systemClock;
    options.runtime.setForumsShown((chatId) =>
      [...this.interests.entries()].some(([, interest]) => interest === chatId),
    );
  }

  reset(): void {
    this.epoch.raise();
    for (const wait of [...this.waits]) wait.cancel();
    this.interests.clear();
    this.loads.forget();
  }

  protected handleChannels(registry: ChannelRegistry) {
    return [
      this.options.broadcasts.onTdChanged((changes) => this.changed(changes)),
      registry.registerIpcHandler('topics:watch', ({ sender }, request) => {
        this.options.account.assertActive();
        const { subscriptionId, chatId } = request ?? {};
        if (typeof subscriptionId !== 'string' || !Number.isSafeInteger(chatId)) {
          throw codedError('INVALID_TOPIC_INTEREST');
        }
        this.interests.watch(sender, subscriptionId, String(chatId));
        return this.refresh(String(chatId));
      }),
      registry.registerIpcHandler('topics:unwatch', ({ sender }, subscriptionId) =>
        this.interests.unwatch(sender, subscriptionId),
      ),
    ];
  }

  /** Fetches all topics of the chat into the mirror, once for all callers that ask meanwhile. */
  refresh(chatId: string): Promise<PrimeForumTopicsResult> {
    return this.loads.run(chatId, () => this.options.runtime.entities.primeForumTopics({ chatId }));
  }

  /** After a chat list was marked as read: Telegram sends updates of its forums, not of their topics. */
  async refreshUnread(chatList: unknown): Promise<void> {
    const list = parseChatListKey(chatListKeyOf(chatList));
    const forums = createForumTopicsRepository(this.options.getDb()).unreadForumsOf(list);
    for (const chatId of forums) await this.refresh(chatId);
  }

  /**
   * Checks the waiting callers' conditions again, and fetches the topics of watched chats that have lost
   * theirs.
   */
  changed({ chatsChanged }: TdChangeSet): void {
    for (const wait of [...this.waits]) wait.test();
    if (this.interests.size === 0) return;
    const changedChats = new Set(chatsChanged);
    for (const chatId of new Set([...this.interests.entries()].map(([, interest]) => interest))) {
      if (!changedChats.has(chatId) || this.topicsOf(chatId).length > 0) continue;
      void this.refresh(chatId).catch(() => {}); // the next change of the chat tries again
    }
  }

  /** After a request has changed a topic: resolves when the mirror shows it, fetching the topics where it does not. */
  async reconcile(
    method: string,
    fields: Record<string, unknown>,
    answer: Record<string, unknown>,
  ): Promise<void> {
    const isCurrent = this.epoch.begin();
    const chatId = String(fields.chat_id);
    if (method !== 'deleteForumTopic') {
      const topicId = idText(fields.forum_topic_id ?? answer.forum_topic_id ?? answer.message_thread_id);
      const isShown = await this.waitUntil(() =>
        this.topicsOf(chatId).some(
          (topic) => topic.messageThreadId === topicId && showsChange(topic, method, fields),
        ),
      );
      if (isShown || !isCurrent()) return;
    }
    await this.refresh(chatId);
  }

  /** False when it did not come true in time. */
  private waitUntil(isTrue: () => boolean): Promise<boolean> {
    if (isTrue()) return Promise.resolve(true);
    return new Promise((resolve) => {
      const end = (outcome: boolean) => {
        cancelTimer();
        this.waits.delete(wait);
        resolve(outcome);
      };
      const wait: Wait = {
        test() {
          if (isTrue()) end(true);
        },
        cancel: () => end(false),
      };
      const cancelTimer = this.clock.after(SHOW_TIMEOUT_MS, wait.cancel);
      this.waits.add(wait);
    });
  }

  private topicsOf(chatId: string) {
    return createForumTopicsRepository(this.options.getDb()).listByChatId(chatId);
  }
}
