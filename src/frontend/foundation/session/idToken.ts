/** The page's one ID token, which also authorises every backend request of the main process. */
import { readTokens } from './identityProvider';
import { createIdTokenCache } from './idTokenCache';

const fetchFreshIdToken = async () => (await readTokens({ forceRefresh: true })).idToken;

export const { getIdToken, onIdTokenChanged, replaceIdToken, clearIdTokenCache } =
  createIdTokenCache(fetchFreshIdToken);

/** Handles the main process's token requests. Returns a function that removes the handler. */
export function installTokenProvider(): () => void {
  return window.zulvo.auth.registerTokenProvider(({ forceRefresh }) => getIdToken({ forceRefresh }));
}
