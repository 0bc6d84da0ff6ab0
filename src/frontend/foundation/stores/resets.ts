import { Epoch } from '../../../shared/concurrency';
import { logFailure } from '../observability/log';

/**
 * When state is reset.
 * - `account`: state of the Zulvo account and its workspaces; reset at every sign-out.
 * - `telegram`: state of the Telegram account; kept when only the Zulvo account is signed out.
 * - `cache`: data that can be read again; reset when the device is cleaned up.
 */
export type ResetScope = 'account' | 'telegram' | 'cache';

const resets: Record<ResetScope, Set<() => void>> = {
  account: new Set(),
  telegram: new Set(),
  cache: new Set(),
};
const sessionEpoch = new Epoch();

/** Called once by every store and cache, beside its definition. Returns a function that unregisters it. */
export function registerReset(scope: ResetScope, reset: () => void): () => void {
  resets[scope].add(reset);
  return () => {
    resets[scope].delete(reset);
  };
}

/** Runs the resets of the scopes, in the order given. A failing one does not stop the others. */
export function runResets(...scopes: ResetScope[]): void {
  sessionEpoch.raise();
  for (const reset of scopes.flatMap((scope) => [...resets[scope]])) {
    try {
      reset();
    } catch (error) {
      logFailure('A store could not be reset', error);
    }
  }
}

/** Call before a request; the returned test is false after a reset, when the response must be dropped. */
export function guardSession(): () => boolean {
  return sessionEpoch.begin();
}
