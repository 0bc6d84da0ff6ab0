import { logEvent } from '../../shared/log-record';
import type { TelegramObject } from '../port';

/** Updates kept at most; beyond them the oldest is lost. */
const MAX_UPDATES = 5_000;

/** Keeps the updates that come before a gateway can take them. */
export class EarlyUpdates {
  private updates: TelegramObject[] = [];
  private lost = false;

  push(update: TelegramObject): void {
    if (this.updates.length >= MAX_UPDATES) {
      this.updates.shift();
      if (!this.lost) logEvent('warn', 'tdlib.projection.buffer_overflow', { limit: MAX_UPDATES });
      this.lost = true;
    }
    this.updates.push(update);
  }

  /** Updates have been lost since a gateway last took them. */
  get overflowed(): boolean {
    return this.lost;
  }

  /** Hands the updates over, oldest first. */
  take(): TelegramObject[] {
    const taken = this.updates;
    this.updates = [];
    this.lost = false;
    return taken;
  }

  clear(): void {
    this.updates = [];
    this.lost = false;
  }
}
