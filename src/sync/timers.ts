import type { Clock } from '../shared/concurrency';

/** Aborts work that has taken longer than it may. */
export class DeadlineError extends Error {
  constructor(ms: number) {
    super(`timeout after ${ms} ms`);
    this.name = 'DeadlineError';
  }
}

/**
 * Runs the work with a signal that is aborted after `ms` milliseconds, or as soon as the outer signal is. The work
 * must end when its signal is aborted, as `fetch` does.
 */
export async function withDeadline<T>(
  clock: Clock,
  ms: number,
  work: (signal: AbortSignal) => Promise<T>,
  outer?: AbortSignal | null,
): Promise<T> {
  const controller = new AbortController();
  const follow = () => controller.abort(outer?.reason);
  if (outer?.aborted) follow();
  outer?.addEventListener('abort', follow);
  const cancel = clock.after(ms, () => controller.abort(new DeadlineError(ms)));
  try {
    return await work(controller.signal);
  } finally {
    cancel();
    outer?.removeEventListener('abort', follow);
  }
}

/** Calls back every `ms` milliseconds until the returned function is called. */
export function every(clock: Clock, ms: number, callback: () => void): () => void {
  let cancel = () => {};
  const next = () => {
    cancel = clock.after(ms, () => {
      next();
      callback();
    });
  };
  next();
  return () => cancel();
}
