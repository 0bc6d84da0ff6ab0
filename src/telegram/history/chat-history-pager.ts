import type { AccountStoreGuard } from '../../core/account';
import type { ChannelRegistry } from '../../core/ipc';
import { Epoch } from '../../shared/concurrency';
import type {
  ChatHistoryPage,
  ChatHistoryProgress,
  ChatHistoryRequest,
  MigratedHistory,
} from '../../shared/telegram-conversations';
import type { Td } from '../mirror';
import { accountChanged, PageService, requestsOfAccount } from '../page-service';
import type { SendRequest } from '../requests';
import { pageSize } from './page-size';

export interface ChatHistoryPagerOptions {
  send: SendRequest;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  /** Lets the page load the files that a Telegram object names. */
  allowEmbeddedLocalFiles: (value: unknown) => void;
  /** Fails for a chat that cannot be read. */
  resolveChat: (chatId: number) => Promise<unknown>;
  /** Where the history of an upgraded supergroup continues; null for any other chat. */
  migrated: (chatId: number) => Promise<MigratedHistory | null>;
}

type OnProgress = (page: ChatHistoryProgress) => void;

/** Reads the history of chats page by page, across the border to the basic group that a supergroup once was. */
export class ChatHistoryPager extends PageService {
  private readonly epoch = new Epoch();
  private readonly send: SendRequest;

  constructor(private readonly options: ChatHistoryPagerOptions) {
    super();
    this.send = requestsOfAccount(options.send, options.account, options.allowEmbeddedLocalFiles);
  }

  reset(): void {
    this.epoch.raise();
  }

  protected handleChannels(registry: ChannelRegistry) {
    return [
      registry.registerIpcHandler('entity:historyPage', ({ sender }, request) => {
        const { progressId } = request;
        if (typeof progressId !== 'string') return this.page(request);
        return this.page(request, (page) => {
          if (!sender.isDestroyed()) sender.send('entity:historyProgress', { progressId, page });
        });
      }),
    ];
  }

  /**
   * Reads on until the page is full or the history ends: Telegram often returns fewer messages than it was
   * asked for.
   */
  async page(request: ChatHistoryRequest, onProgress?: OnProgress): Promise<ChatHistoryPage> {
    const assertCurrent = this.epoch.guard(accountChanged);
    const { chatId, messageThreadId } = request;
    const fromMessageId = request.fromMessageId ?? 0;
    const limit = pageSize(request.limit);
    const sourceChatId = request.sourceChatId ?? chatId;
    const page: ChatHistoryPage = {
      messages: [],
      cursor: fromMessageId,
      migratedFromChatId: sourceChatId === chatId ? null : sourceChatId,
      fetchingFromMigrated: sourceChatId !== chatId,
      identityReady: true,
    };
    const report = (stage?: ChatHistoryProgress['stage']) =>
      onProgress?.({ ...page, messages: [...page.messages], ...(stage && { stage }) });
    let readChatId = fromMessageId === 0 ? chatId : sourceChatId;

    while (page.messages.length < limit) {
      report('history');
      const batch = await this.readBatch(readChatId, messageThreadId, page.cursor, limit);
      assertCurrent();
      if (batch.length === 0) {
        if (readChatId !== chatId || messageThreadId) break;
        const origin = await this.findOrigin(chatId, page, report);
        assertCurrent();
        if (!origin) break;
        readChatId = origin.migratedFromChatId;
        page.migratedFromChatId = readChatId;
        page.fetchingFromMigrated = true;
        page.cursor = origin.upgradedFromMaxMessageId;
        continue;
      }
      const added = withoutKnown(batch, page.messages).slice(0, limit - page.messages.length);
      const last = added.at(-1);
      if (!last) break;
      page.messages.push(...added);
      page.cursor = last.id;
      if (page.messages.length < limit) report();
    }
    return page;
  }

  private async readBatch(
    chat_id: number,
    forum_topic_id: number | null | undefined,
    from_message_id: number,
    limit: number,
  ): Promise<Array<Td.message | null>> {
    const place = { chat_id, from_message_id, offset: 0, limit };
    const { messages } = forum_topic_id
      ? await this.send('getForumTopicHistory', { ...place, forum_topic_id })
      : await this.send('getChatHistory', { ...place, only_local: false });
    return messages ?? [];
  }

  /** A failed look-up ends the history here, and the page says that this end is not certain. */
  private async findOrigin(
    chatId: number,
    page: ChatHistoryPage,
    report: (stage: ChatHistoryProgress['stage']) => void,
  ): Promise<MigratedHistory | null> {
    const { resolveChat, migrated } = this.options;
    report('migration-chat');
    const chat = await resolveChat(chatId).catch(() => null);
    page.identityReady = Boolean(chat);
    report('migration-lookup');
    if (!chat) return null;
    return migrated(chatId).catch(() => {
      page.identityReady = false;
      return null;
    });
  }
}

function withoutKnown(batch: ReadonlyArray<Td.message | null>, known: readonly Td.message[]): Td.message[] {
  const keyOf = (message: Td.message) => `${message.chat_id}:${message.id}`;
  const knownKeys = new Set(known.map(keyOf));
  return batch.filter((message) => message !== null && !knownKeys.has(keyOf(message))) as Td.message[];
}
