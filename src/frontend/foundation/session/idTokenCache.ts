import { type Clock, Epoch, SingleFlight, systemClock } from '../../../shared/concurrency';
import { tokenExpiryMs } from '../../../shared/token-claims';

/** A token is refreshed from this long before it expires. */
const idTokenRefreshMarginMs = 300_000;

export type IdTokenListener = (token: string | null) => unknown;

/** Holds one ID token, so that the pool is asked once in a token's life and not for every request. */
export interface IdTokenCache {
  /** The token, refreshed if it is about to expire; null without a session or when a sign-out overtook the refresh. */
  getIdToken(options?: { forceRefresh?: boolean }): Promise<string | null>;
  /** Calls the listener with every new token, and with null when there is none. Returns the unsubscribe function. */
  onIdTokenChanged(listener: IdTokenListener): () => void;
  /** Takes a token that was obtained elsewhere; resolves after the listeners. */
  replaceIdToken(token: string): Promise<void>;
  /** Forgets the token, and drops the result of a refresh that is under way. */
  clearIdTokenCache(): void;
}

export function createIdTokenCache(
  fetchFreshIdToken: () => Promise<string | null>,
  clock: Clock = systemClock,
): IdTokenCache {
  const listeners = new Set<IdTokenListener>();
  const refreshes = new SingleFlight<'token', string | null>();
  const epoch = new Epoch();
  let cached: string | null = null;
  let expiresAtMs = 0;

  /** Keeps a token, or that there is none, and resolves once every listener has heard of it. */
  async function keep(token: string | null): Promise<void> {
    cached = token;
    expiresAtMs = token ? tokenExpiryMs(token, clock.now()) : 0;
    await Promise.all([...listeners].map(async (listener) => listener(token)));
  }

  function overtake(token: string | null): Promise<void> {
    epoch.raise();
    refreshes.forget();
    return keep(token);
  }

  async function refresh(): Promise<string | null> {
    const isCurrent = epoch.begin();
    const token = await fetchFreshIdToken();
    if (!isCurrent()) return null;
    await keep(token);
    return token;
  }

  return {
    async getIdToken({ forceRefresh = false } = {}) {
      if (!forceRefresh && cached && expiresAtMs - clock.now() > idTokenRefreshMarginMs) return cached;
      return refreshes.run('token', refresh);
    },
    onIdTokenChanged(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    replaceIdToken: overtake,
    clearIdTokenCache: () => void overtake(null),
  };
}
