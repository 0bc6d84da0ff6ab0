import type { Clock } from './clock';

/** Fails with the error when the promise has not settled after `ms` milliseconds; the work itself goes on. */
export async function failAfter<T>(
  clock: Clock,
  ms: number,
  promise: Promise<T>,
  makeError: () => Error,
): Promise<T> {
  let cancel = () => {};
  const expiry = new Promise<never>((_, reject) => {
    cancel = clock.after(ms, () => reject(makeError()));
  });
  try {
    return await Promise.race([promise, expiry]);
  } finally {
    cancel();
  }
}

/** Fails with the signal's reason as soon as it is aborted; the work itself goes on. */
export async function failWhenAborted<T>(signal: AbortSignal, promise: Promise<T>): Promise<T> {
  let stopListening = () => {};
  const aborted = new Promise<never>((_, reject) => {
    const fail = () => reject(signal.reason);
    if (signal.aborted) fail();
    signal.addEventListener('abort', fail);
    stopListening = () => signal.removeEventListener('abort', fail);
  });
  try {
    return await Promise.race([promise, aborted]);
  } finally {
    stopListening();
  }
}
