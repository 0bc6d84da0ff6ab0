import { type Clock, Epoch, SingleFlight, systemClock } from '../../../shared/concurrency';
import { tokenExpiryMs } from '../../../shared/token-claims';

/** How long before it expires a token is refreshed. */
const idTokenRefreshMarginMs = 300_000;

type IdTokenListener = (token: string | null) => unknown;

/** Caches the ID token, so that the user pool is not asked for every request. */
interface IdTokenCache {
  /** The token, refreshed if it is about to expire; null without a session or after a sign-out meanwhile. */
  getIdToken(options?: { forceRefresh?: boolean }): Promise<string | null>;
  /** Calls the listener with every new token, or null if there is none. Returns a function to stop. */
  onIdTokenChanged(listener: IdTokenListener): () => void;
  /** Stores a token that was obtained elsewhere; resolves after the listeners have run. */
  replaceIdToken(token: string): Promise<void>;
  /** Clears the token, and drops the result of a refresh in flight. */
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

  /** Stores a token, or null for none, and resolves once every listener has run. */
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
