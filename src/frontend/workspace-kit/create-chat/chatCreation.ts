import { SerialLane } from '../../../shared/concurrency';
import { chatProjectionClient } from '../../foundation/clients';
import { rendererLog } from '../../foundation/observability';
import { registerReset } from '../../foundation/stores';
import { UnfinishedChatError } from '../client';
import { isGone } from '../picking';
import { findCreatedChat } from './findCreatedChat';

export interface CreatedChat {
  chatId?: number | null;
}

export interface CreationSteps {
  create(): Promise<CreatedChat>;
  /** Does the remaining steps of `create` for a chat that Telegram created although the request failed. */
  adopt(chatId: number): Promise<CreatedChat>;
}

const PACING = { batchSize: 30, delayMs: 300, retryLimit: 2, forwardLimit: 100 };

const begun = new Map<string, ChatCreation>();
registerReset('account', () => begun.clear());

/** Starts creating a chat, or continues an unfinished one of the same name and destination. */
export function beginChatCreation(destination: string, name: string): ChatCreation {
  const key = JSON.stringify([destination, name]);
  const creation = begun.get(key) ?? new ChatCreation(name, () => begun.delete(key));
  begun.set(key, creation);
  return creation;
}

/** The creation of one chat over any number of attempts, each of which does only the missing steps. */
export class ChatCreation {
  private readonly attempts = new SerialLane();
  private firstAskedAtMs?: number;
  private created?: CreatedChat;
  private unfinished?: UnfinishedChatError;
  private readonly added = new Set<number>();

  constructor(
    readonly name: string,
    private readonly onCreated: () => void,
  ) {}

  /** Returns false when the chat was created but some members could not be added. */
  attempt(steps: CreationSteps, userIds: readonly number[]): Promise<boolean> {
    return this.attempts.run(async () => {
      this.created ??= await this.finishOrCreate(steps);
      this.onCreated();
      return this.addMembers(this.created, userIds);
    });
  }

  private async finishOrCreate(steps: CreationSteps): Promise<CreatedChat> {
    // If the unfinished chat has been deleted, a new one is created.
    if (this.unfinished && (await isDeleted(this.unfinished.chatId))) {
      this.unfinished = undefined;
      this.firstAskedAtMs = undefined;
    }
    try {
      return await (this.unfinished?.finish() ?? this.createOnce(steps));
    } catch (error) {
      if (error instanceof UnfinishedChatError) this.unfinished = error;
      throw error;
    }
  }

  private async addMembers({ chatId }: CreatedChat, userIds: readonly number[]): Promise<boolean> {
    const missing = userIds.filter((id) => !this.added.has(id));
    if (missing.length === 0) return true;
    if (typeof chatId !== 'number') return false;

    const result = await chatProjectionClient.bulkAddUsersToChats({
      userIds: missing,
      chatIds: [chatId],
      ...PACING,
    });
    for (const { userId, status } of result.outcomes) if (status !== 'failed') this.added.add(userId);
    if (result.failed > 0) {
      rendererLog.error('Bulk add members to newly created chat had failures:', { failed: result.failed });
    }
    return result.failed === 0;
  }

  /** A failed request may still have created the chat, so the chat is looked for before a retry. */
  private async createOnce({ create, adopt }: CreationSteps): Promise<CreatedChat> {
    const chatId =
      this.firstAskedAtMs === undefined ? null : await findCreatedChat(this.name, this.firstAskedAtMs);
    this.firstAskedAtMs ??= Date.now();
    return chatId === null ? create() : adopt(chatId);
  }
}

async function isDeleted(chatId: number): Promise<boolean> {
  const { items } = await chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] });
  return items.some(isGone);
}
