import type { TelegramClient, TelegramObject } from './port';

/** The listeners of a client, called in the order in which they subscribed. */
export class ClientListeners implements Pick<TelegramClient, 'onUpdate' | 'onError'> {
  private readonly updateListeners = new Set<(update: TelegramObject) => void>();
  private readonly errorListeners = new Set<(error: unknown) => void>();

  onUpdate(listener: (update: TelegramObject) => void): () => void {
    this.updateListeners.add(listener);
    return () => this.updateListeners.delete(listener);
  }

  onError(listener: (error: unknown) => void): () => void {
    this.errorListeners.add(listener);
    return () => this.errorListeners.delete(listener);
  }

  tell(update: TelegramObject): void {
    for (const listener of [...this.updateListeners]) {
      try {
        listener(update);
      } catch (error) {
        this.report(error); // the listeners after it must not miss the update
      }
    }
  }

  report(error: unknown): void {
    for (const listener of [...this.errorListeners]) listener(error);
  }
}
