import { Epoch, KeyedLanes } from '../../shared/concurrency';
import type { Loose, Td } from '../mirror';
import { accountChanged } from '../page-service';
import type { SendRequest } from '../requests';

/** Tells a chat's drafts apart by their age. */
export type DraftVersion = number;

/** Writes the saved drafts of chats, one after another in each chat. */
export class ChatDrafts {
  private readonly epoch = new Epoch();
  private lanes = new KeyedLanes<number>();
  /** How many drafts were saved in each chat. */
  private readonly versions = new Map<number, DraftVersion>();

  /** `send` sends a request in the account's name. */
  constructor(private readonly send: SendRequest) {}

  /** Saves the request's draft, as the page sends it, and returns Telegram's result. */
  save(params: Record<string, unknown>): Promise<unknown> {
    const chatId = Number(params.chat_id);
    const isEmpty = isEmptyDraft(params.draft_message);
    this.versions.set(chatId, this.versionOf(chatId) + 1); // at once: a send under way must not clear this draft
    const draft = isEmpty ? { ...params, draft_message: null } : params;
    return this.run(chatId, () => this.send('setChatDraftMessage' as string, draft));
  }

  versionOf(chatId: number): DraftVersion {
    return this.versions.get(chatId) ?? 0;
  }

  /** Clears the chat's draft, unless another one was saved since that version. */
  clear(chatId: number, version: DraftVersion): Promise<void> {
    return this.run(chatId, async () => {
      if (this.versionOf(chatId) !== version) return;
      await this.send('setChatDraftMessage', {
        chat_id: chatId,
        message_thread_id: 0,
        draft_message: null,
      });
    });
  }

  /** Makes waiting writes fail with ACCOUNT_CHANGED; later ones do not wait for them. */
  reset(): void {
    this.epoch.raise();
    this.lanes = new KeyedLanes();
    this.versions.clear();
  }

  private run<T>(chatId: number, write: () => Promise<T>): Promise<T> {
    const assertCurrent = this.epoch.guard(accountChanged);
    return this.lanes.run(chatId, () => {
      assertCurrent();
      return write();
    });
  }
}

/** Telegram would keep a draft without any text; null removes it. */
function isEmptyDraft(draft: unknown): boolean {
  const { reply_to, input_message_text: input } = (draft ?? {}) as Loose<Td.draftMessage>;
  return !reply_to && input?._ === 'inputMessageText' && input.text.text === '';
}
