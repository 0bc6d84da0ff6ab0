import type { MembershipPair } from '../../shared/bulk-membership';
import { backoffMs, type Clock, delay, KeyedLanes, mapBounded } from '../../shared/concurrency';
import { floodWaitDelayMs } from '../../shared/telegram-failures';

const FIRST_BACKOFF_MS = 500;
const MAX_BACKOFF_MS = 8_000;

/** The pause between two changes, in milliseconds; each is chosen at random between the two. */
export interface PauseRange {
  minDelayMs: number;
  maxDelayMs: number;
}

export interface PacedOperations<Outcome> extends PauseRange {
  operations: readonly MembershipPair[];
  /** Operations under way at once; one that waits for its chat's previous one counts. */
  concurrency: number;
  /** Ends every pause with its reason. */
  signal: AbortSignal;
  execute: (operation: MembershipPair) => Promise<Outcome>;
  onSettled: (operation: MembershipPair, result: PromiseSettledResult<Outcome>) => void;
}

/**
 * Spaces the direct changes, such as the members of a new group. The stored jobs keep their own pace, in
 * `operations/jobs`. Every wait fails with the signal's reason when it is aborted.
 */
export class MembershipPacer {
  /** No change begins before this time; it only moves forward. */
  private rateLimitGate = 0;
  private nextSlot = 0;

  constructor(
    private readonly clock: Clock,
    private readonly random: () => number,
  ) {}

  /** Runs the operations in their order, those of one chat one after another. None of them ends the others by failing. */
  async runPacedOperations<Outcome>(paced: PacedOperations<Outcome>): Promise<void> {
    const chats = new KeyedLanes<number>();
    await mapBounded(paced.operations, paced.concurrency, async (operation) => {
      const outcome = chats.run(operation.chatId, async () => {
        await this.takeSlot(paced, paced.signal);
        return paced.execute(operation);
      });
      const [result] = await Promise.allSettled([outcome]);
      paced.onSettled(operation, result);
    });
  }

  /** Waits for the turn of one change. */
  async takeSlot({ minDelayMs, maxDelayMs }: PauseRange, signal: AbortSignal): Promise<void> {
    signal.throwIfAborted(); // an ended run must not hold back the next one
    do {
      const slot = Math.max(this.clock.now(), this.rateLimitGate, this.nextSlot);
      this.nextSlot = slot + minDelayMs + Math.floor(this.random() * (maxDelayMs - minDelayMs + 1));
      await this.waitUntil(slot, signal);
    } while (this.clock.now() < this.rateLimitGate); // it has moved meanwhile
  }

  /** Waits until the last pause that Telegram has asked for is over. */
  waitForGate(signal: AbortSignal): Promise<void> {
    return this.waitUntil(this.rateLimitGate, signal);
  }

  /** Holds back every change after a failure that may pass; `attempt` counts from 0. */
  holdBack(error: unknown, attempt: number): void {
    const delayMs = floodWaitDelayMs(error) ?? backoffMs(attempt + 1, FIRST_BACKOFF_MS, MAX_BACKOFF_MS);
    this.rateLimitGate = Math.max(this.rateLimitGate, this.clock.now() + delayMs);
  }

  private async waitUntil(time: number, signal: AbortSignal): Promise<void> {
    const waitMs = time - this.clock.now();
    if (waitMs > 0) await delay(this.clock, waitMs, signal);
    signal.throwIfAborted();
  }
}
