import { SerialLane } from '../../../shared/concurrency';
import { registerReset } from '../../foundation/stores';

export interface CreatedChat {
  chatId: number;
}

export interface CreationSteps {
  create(): Promise<CreatedChat>;
  /** Finds a chat that a failed `create` has made all the same; without this, `create` itself goes on with it. */
  findCreated?(name: string, sinceMs: number): Promise<number | null>;
}

const begun = new Map<string, ChatCreation>();
registerReset('account', () => begun.clear());

/** Starts creating a chat, or continues an unfinished one of the same name and destination. */
export function beginChatCreation(destination: string, name: string): ChatCreation {
  const key = JSON.stringify([destination, name]);
  const creation = begun.get(key) ?? new ChatCreation(name, () => begun.delete(key));
  begun.set(key, creation);
  return creation;
}

/** The creation of one chat over any number of attempts, which all return the same chat. */
export class ChatCreation {
  private readonly attempts = new SerialLane();
  private firstAskedAtMs?: number;
  private created?: CreatedChat;

  constructor(
    readonly name: string,
    private readonly onCreated: () => void,
  ) {}

  attempt(steps: CreationSteps): Promise<CreatedChat> {
    return this.attempts.run(async () => {
      this.created ??= await this.createOnce(steps);
      this.onCreated();
      return this.created;
    });
  }

  private async createOnce({ create, findCreated }: CreationSteps): Promise<CreatedChat> {
    const sinceMs = this.firstAskedAtMs;
    this.firstAskedAtMs ??= Date.now();
    const chatId = sinceMs === undefined ? null : await findCreated?.(this.name, sinceMs);
    return chatId ? { chatId } : create();
  }
}
