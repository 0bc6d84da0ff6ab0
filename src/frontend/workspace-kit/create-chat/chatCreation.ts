import { SerialLane } from '../../../shared/concurrency';
import { chatProjectionClient } from '../../foundation/clients';
import { rendererLog } from '../../foundation/observability';
import { registerReset } from '../../foundation/stores';

export interface CreatedChat {
  chatId?: number | null;
}

export interface CreationSteps {
  create(): Promise<CreatedChat>;
  /** Finds a chat that a failed `create` has made all the same; without this, `create` itself goes on with it. */
  findCreated?(name: string, sinceMs: number): Promise<number | null>;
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
  private readonly added = new Set<number>();

  constructor(
    readonly name: string,
    private readonly onCreated: () => void,
  ) {}

  /** Returns false when the chat was created but some members could not be added. */
  attempt(steps: CreationSteps, userIds: readonly number[]): Promise<boolean> {
    return this.attempts.run(async () => {
      this.created ??= await this.createOnce(steps);
      this.onCreated();
      return this.addMembers(this.created, userIds);
    });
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

  private async createOnce({ create, findCreated }: CreationSteps): Promise<CreatedChat> {
    const sinceMs = this.firstAskedAtMs;
    this.firstAskedAtMs ??= Date.now();
    const chatId = sinceMs === undefined ? null : await findCreated?.(this.name, sinceMs);
    return chatId ? { chatId } : create();
  }
}
