import { chatProjectionClient } from '../../foundation/clients';
import { UnfinishedChatError } from '../client';
import { findCreatedChat } from './findCreatedChat';

export interface CreatedChat {
  chatId?: number | null;
}

export interface CreationSteps {
  name: string;
  create(): Promise<CreatedChat>;
  /** Does the rest of `create` for a chat that Telegram made although the request failed. */
  adopt(chatId: number): Promise<CreatedChat>;
}

const PACING = { batchSize: 30, delayMs: 300, retryLimit: 2, forwardLimit: 100 };

/** The creation of one chat over any number of attempts, each of which does only what is still missing. */
export class ChatCreation {
  private firstAskedAtMs?: number;
  private created?: CreatedChat;
  private unfinished?: UnfinishedChatError;
  private readonly added = new Set<number>();

  /** Returns false when the chat stands but some members are not in it. */
  async attempt(steps: CreationSteps, userIds: readonly number[]): Promise<boolean> {
    try {
      this.created ??= await (this.unfinished?.finish() ?? this.createOnce(steps));
    } catch (error) {
      if (error instanceof UnfinishedChatError) this.unfinished = error;
      throw error;
    }
    const { chatId } = this.created;
    const missing = userIds.filter((id) => !this.added.has(id));
    if (missing.length === 0) return true;
    if (typeof chatId !== 'number') return false;

    const result = await chatProjectionClient.bulkAddUsersToChats({
      userIds: missing,
      chatIds: [chatId],
      ...PACING,
    });
    for (const { userId, status } of result.outcomes) if (status !== 'failed') this.added.add(userId);
    if (result.failed > 0) console.error('Bulk add members to newly created chat had failures:', result);
    return result.failed === 0;
  }

  /** A request that failed may only have lost its answer, so its chat is looked for before it is repeated. */
  private async createOnce({ name, create, adopt }: CreationSteps): Promise<CreatedChat> {
    const chatId =
      this.firstAskedAtMs === undefined ? null : await findCreatedChat(name, this.firstAskedAtMs);
    this.firstAskedAtMs ??= Date.now();
    return chatId === null ? create() : adopt(chatId);
  }
}
