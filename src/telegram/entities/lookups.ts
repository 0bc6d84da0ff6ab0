import { type Clock, Epoch, failAfter, Slots } from '../../shared/concurrency';
import { LruMap } from '../../shared/lru-map';
import { accountChanged } from '../page-service';

const LOOKUPS_AT_ONCE = 12;
const KEPT_ANSWERS = 512;
/** How long a look-up counts as running, in milliseconds; one without an answer must not hold up the others. */
const COUNTED_MS = 2_000;

interface KeptAnswer {
  answer: unknown;
  /** Milliseconds since the epoch. */
  expires: number;
}

/**
 * Runs a bounded number of look-ups at a time, joins those that ask for the same, and keeps some results for
 * a while.
 */
export class Lookups {
  private readonly epoch = new Epoch();
  private readonly slots = new Slots(LOOKUPS_AT_ONCE);
  private readonly pending = new Map<string, Promise<unknown>>();
  private readonly kept = new LruMap<string, KeptAnswer>(KEPT_ANSWERS);

  constructor(private readonly clock: Clock) {}

  /**
   * Returns what is kept or under way for the key, or starts the look-up. A loader must not wait for another
   * look-up: both would need a place among the running ones.
   */
  query<Answer>(key: string, load: () => Promise<Answer>, keepMs = 0): Promise<Answer> {
    return this.join(key, (lookup) => this.runInPlace(lookup), load, keepMs);
  }

  /** The same for a loader that shares its request with others; none of them may delay the others. */
  queryTogether<Answer>(key: string, load: () => Promise<Answer>, keepMs: number): Promise<Answer> {
    return this.join(key, (lookup) => lookup(), load, keepMs);
  }

  private async runInPlace<Answer>(lookup: () => Promise<Answer>): Promise<Answer> {
    const { answer } = await this.slots.run(async () => {
      const answer = lookup();
      await failAfter(this.clock, COUNTED_MS, answer, () => new Error('Unanswered')).catch(() => {});
      return { answer };
    });
    return answer;
  }

  private join<Answer>(
    key: string,
    run: (lookup: () => Promise<Answer>) => Promise<Answer>,
    load: () => Promise<Answer>,
    keepMs: number,
  ): Promise<Answer> {
    const kept = this.kept.get(key);
    if (kept && kept.expires > this.clock.now()) return Promise.resolve(kept.answer as Answer);
    const known = this.pending.get(key);
    if (known) return known as Promise<Answer>;

    const assertCurrent = this.epoch.guard(accountChanged);
    const lookup = run(async () => {
      assertCurrent();
      const answer = await load();
      assertCurrent();
      return answer;
    });
    this.pending.set(key, lookup);
    const settle = () => {
      const isForgotten = this.pending.get(key) !== lookup;
      if (!isForgotten) this.pending.delete(key);
      return !isForgotten;
    };
    lookup.then(
      (answer) => {
        if (settle() && keepMs > 0) this.kept.set(key, { answer, expires: this.clock.now() + keepMs });
      },
      settle, // the caller handles the failure
    );
    return lookup;
  }

  /** Makes the next look-up of the key ask again, whatever is kept or under way. */
  forget(key: string): void {
    this.pending.delete(key);
    this.kept.delete(key);
  }

  /** A test that fails with ACCOUNT_CHANGED once a reset has happened. */
  guard(): () => void {
    return this.epoch.guard(accountChanged);
  }

  /** Forgets everything; look-ups under way end with ACCOUNT_CHANGED. */
  reset(): void {
    this.epoch.raise();
    this.pending.clear();
    this.kept.clear();
  }
}
