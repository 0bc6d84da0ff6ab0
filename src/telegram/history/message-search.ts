import type { AccountStoreGuard } from '../../core/account';
import type { ChannelRegistry } from '../../core/ipc';
import { Epoch } from '../../shared/concurrency';
import { accountChanged, PageService, requestsOfAccount } from '../page-service';
import { checked, type SendRequest } from '../requests';
import { createMessageSearchPager, type MessageSearchPager } from './message-search-pager';

export interface MessageSearchOptions {
  send: SendRequest;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  /** Lets the page load the files that a Telegram object names. */
  allowEmbeddedLocalFiles: (value: unknown) => void;
}

/** Serves the page's searches in the messages of one chat. */
export class MessageSearch extends PageService {
  private readonly epoch = new Epoch();
  private readonly send: SendRequest;

  constructor(options: MessageSearchOptions) {
    super();
    this.send = requestsOfAccount(options.send, options.account, options.allowEmbeddedLocalFiles);
  }

  reset(): void {
    this.epoch.raise();
  }

  protected handleChannels(registry: ChannelRegistry) {
    return [
      registry.registerIpcHandler('entity:searchPage', (_event, request) =>
        this.begin().page(request.chatId, request.filter, request.fromMessageId, request.limit),
      ),
      registry.registerIpcHandler('entity:searchAll', (_event, { chatId, filter, options }) =>
        this.begin().all(chatId, filter, options ?? {}),
      ),
    ];
  }

  /** A pager for one search, which ends with the session in which it began. */
  private begin(): MessageSearchPager {
    const assertCurrent = this.epoch.guard(accountChanged);
    return createMessageSearchPager(
      checked(async (method, fields) => {
        assertCurrent();
        const answer: unknown = await this.send(method, fields);
        assertCurrent();
        return answer;
      }),
    );
  }
}
