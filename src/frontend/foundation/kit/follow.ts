import { errorName } from '../../../shared/error-text';
import { rendererLog } from '../observability/log';
import { guardSession } from '../stores';

/** How a subscription, or the user's own change, reaches the followed value. */
export interface FollowHandle<Value> {
  /** Reads again; resolves once a read that began after the call has ended. Never fails. */
  refresh(): Promise<void>;
  /** Sets the whole new value; a read in flight is dropped. */
  push(value: Value): void;
  /** Changes a part of the value. A read in flight may predate the change, so it is repeated. */
  patch(change: (held: Value) => Value): void;
}

export interface FollowSource<Value> {
  /** Starts listening, before the first read so that none is missed; returns the unsubscribe function. */
  subscribe?(handle: FollowHandle<Value>): () => void;
  read(): Promise<Value>;
  /** Orders values that carry a revision. Without it, a pushed value wins over a read that was in flight. */
  isNewer?(next: Value, held: Value): boolean;
}

export interface Follower extends Pick<FollowHandle<unknown>, 'refresh'> {
  /** Unsubscribes; nothing is delivered afterwards. */
  dispose(): void;
}

function logFailure(error: unknown): void {
  rendererLog.warn('A followed value could not be read', { errorName: errorName(error) });
}

/**
 * Passes the current value to `onValue`. Reads never overlap; a burst of changes causes one more. What was read
 * before a sign-out or another reset of the page is dropped and read again.
 */
export function follow<Value>(
  source: FollowSource<Value>,
  onValue: (value: Value) => void,
  onError: (error: unknown) => void = logFailure,
): Follower & FollowHandle<Value> {
  let held: { value: Value } | undefined;
  let reading: Promise<void> | undefined;
  let readAgain = false;
  let overtaken = false;
  let disposed = false;

  function accept(value: Value): void {
    if (disposed || (held && source.isNewer?.(value, held.value) === false)) return;
    held = { value };
    onValue(value);
  }

  async function readOnce(): Promise<void> {
    const inSession = guardSession();
    overtaken = false;
    try {
      const value = await source.read();
      if (inSession() && (source.isNewer || !overtaken)) accept(value);
    } catch (error) {
      if (inSession() && !overtaken && !disposed) onError(error);
    }
    if (!inSession()) readAgain = true;
  }

  async function readUntilCurrent(): Promise<void> {
    do {
      readAgain = false;
      await readOnce();
    } while (readAgain && !disposed);
    reading = undefined;
  }

  function refresh(): Promise<void> {
    if (disposed) return Promise.resolve();
    readAgain = true;
    reading ??= readUntilCurrent();
    return reading;
  }

  const handle: FollowHandle<Value> = {
    refresh,
    push(value) {
      overtaken = true;
      accept(value);
    },
    patch(change) {
      if (reading) readAgain = true;
      if (!held) return;
      overtaken = true;
      accept(change(held.value));
    },
  };
  const unsubscribe = source.subscribe?.(handle);
  void refresh();

  return {
    ...handle,
    dispose() {
      if (disposed) return;
      disposed = true;
      unsubscribe?.();
    },
  };
}
