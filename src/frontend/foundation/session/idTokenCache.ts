import { type Clock, Epoch, SingleFlight, systemClock } from '../../../shared/concurrency';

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

  async function notifyIdTokenListeners(token: string | null): Promise<void> {
    await Promise.all([...listeners].map(async (listener) => listener(token)));
  }

  function overtake(token: string | null): Promise<void> {
    epoch.raise();
    refreshes.forget();
    cached = token;
    return notifyIdTokenListeners(token);
  }

  async function refresh(): Promise<string | null> {
    const isCurrent = epoch.begin();
    const token = await fetchFreshIdToken();
    if (!isCurrent()) return null;
    cached = token;
    await notifyIdTokenListeners(token);
    return token;
  }

  return {
    async getIdToken({ forceRefresh = false } = {}) {
      if (!forceRefresh && cached && !isIdTokenExpiring(cached, clock.now())) return cached;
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

/** When a token expires, in milliseconds since the epoch; null when that cannot be read. */
function readIdTokenExpiry(token: string): number | null {
  try {
    const claims = token.split('.')[1] ?? '';
    const { exp } = JSON.parse(atob(claims.replaceAll('-', '+').replaceAll('_', '/')));
    return typeof exp === 'number' && exp !== 0 ? exp * 1000 : null;
  } catch {
    return null; // not a token that we can read: it is never reused
  }
}

function isIdTokenExpiring(token: string, now: number): boolean {
  const expiry = readIdTokenExpiry(token);
  return expiry === null || expiry - now <= idTokenRefreshMarginMs;
}
