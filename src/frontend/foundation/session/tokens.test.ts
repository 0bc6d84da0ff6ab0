/*
 * Checks that sign-in tokens come through silent servers, failed writes and sign-outs without old
 * values returning. The user pool test replaces `fetch` and the timeout signal, so no real time
 * passes. The storage tests put a storage on a scripted bridge, whose recorded calls show what
 * reached the secure store and under which generation. The cache tests hand in their own refresh
 * function and a manual clock. Overlaps are staged by starting calls without awaiting them and
 * settling a deferred answer later.
 */
import { cognitoUserPoolsTokenProvider } from 'aws-amplify/auth/cognito';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { ManualClock } from '../../../shared/concurrency';
import { pageConfig } from '../config';
import { deferred, scriptBridge } from '../testing';
import { configureIdentityProvider } from './identityProvider';
import { createIdTokenCache } from './idTokenCache';
import { clearSecureAuthStorage, createSecureAuthStorage } from './secureAuthStorage';

const bridge = scriptBridge();
const KEY = 'CognitoIdentityServiceProvider.client.user.idToken';

it('gives up on a user pool that takes a request and says nothing, and leaves other requests alone', async () => {
  // Each limit expires in the next microtask, with its length as the message. A rejection with
  // "Network error" therefore shows that the abort reason was translated on its way to the caller.
  const limits = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController();
    queueMicrotask(() => limit.abort(Object.assign(new Error(`${ms} ms`), { name: 'TimeoutError' })));
    return limit.signal;
  });
  // Hangs until aborted if the request carries a signal, and answers at once if it carries none.
  const silent = vi.fn((_input: unknown, init?: RequestInit) =>
    init?.signal
      ? new Promise<Response>((_, reject) => {
          init.signal?.addEventListener('abort', () => reject(init.signal?.reason));
        })
      : Promise.resolve(new Response()),
  );
  // Has to precede `configureIdentityProvider()`, which puts its own handling in front of the
  // global `fetch`; a stub set afterwards would replace that handling.
  vi.stubGlobal('fetch', silent);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    limits.mockRestore();
  });
  configureIdentityProvider();
  const poolUrl = `https://cognito-idp.${pageConfig.region}.amazonaws.com/`;
  await expect(fetch(new URL(poolUrl))).rejects.toThrow('Network error');
  const revocation = { headers: { 'x-amz-target': 'AWSCognitoIdentityProviderService.RevokeToken' } };
  await expect(fetch(new URL(poolUrl), revocation)).rejects.toThrow('Network error');
  // An ordinary pool request gets 15 seconds, a token revocation only 5.
  expect(limits.mock.calls).toEqual([[15_000], [5_000]]);
  // Succeeds only because no signal was added for a foreign host; with one, the stub would have
  // rejected.
  expect((await fetch('https://elsewhere.example/')).ok).toBe(true);
});

describe('the token storage', () => {
  function openStorage() {
    bridge.answer('secure-auth:available', { available: true, generation: 'first' });
    bridge.answer('secure-auth:set', undefined);
    bridge.answer('secure-auth:clear', 'second');
    return createSecureAuthStorage(window.zulvo.secureAuthStorage, localStorage);
  }

  it('keeps tokens out of web storage, and everything else in it', async () => {
    localStorage.setItem(KEY, 'left behind');
    // Never written by this test, so its absence at the end shows that leftover tokens are removed
    // by more than an overwrite of the same key.
    localStorage.setItem(`${KEY}2`, 'left behind');
    const storage = openStorage();
    await storage.setItem(KEY, 'token');
    await storage.setItem('other', 'value');
    expect({ ...localStorage }).toEqual({ other: 'value' });
    expect(bridge.calls('secure-auth:set')).toEqual([{ key: KEY, value: 'token', generation: 'first' }]);
  });

  it('asks for the generation again after a failure, and then no more', async () => {
    const storage = openStorage();
    bridge.fail('secure-auth:available', 'keyring locked');
    await expect(storage.setItem(KEY, 'token')).rejects.toThrow('keyring locked');
    bridge.answer('secure-auth:available', { available: true, generation: 'first' });
    await storage.setItem(KEY, 'token');
    await storage.setItem(KEY, 'newer');
    // One call failed and one succeeded; the third write reused the generation that the second had
    // obtained.
    expect(bridge.calls('secure-auth:available')).toHaveLength(2);
  });

  it('asks the secure store for a key once until it is cleared, and writes only what has changed', async () => {
    const storage = openStorage();
    bridge.answer('secure-auth:get', 'token');
    const read = async () => [await storage.getItem(KEY), await storage.getItem(KEY)];
    expect(await read()).toEqual(['token', 'token']);
    await storage.setItem(KEY, 'token');
    await storage.setItem(KEY, 'newer');
    expect(await read()).toEqual(['newer', 'newer']);
    expect(bridge.calls('secure-auth:get')).toHaveLength(1);
    // Writing "token" again sent nothing, because the earlier read had already shown that value to
    // be stored.
    expect(bridge.calls('secure-auth:set')).toMatchObject([{ value: 'newer' }]);

    await storage.clear();
    bridge.answer('secure-auth:get', null);
    expect(await read()).toEqual([null, null]);
  });

  it('asks at once for all that the identity library reads of a session', async () => {
    configureIdentityProvider();
    cognitoUserPoolsTokenProvider.setKeyValueStorage(openStorage());
    const store = deferred<void>();
    // Only the last user's name is answered at once; the other reads wait for `store`, so a reader
    // that went key by key would get stuck at its second request.
    bridge.answer('secure-auth:get', async ({ key }) => {
      if (key.endsWith('LastAuthUser')) return 'ada';
      await store.promise;
      return key.endsWith('Token') ? `head.${btoa('{}')}.signature` : null;
    });
    const session = cognitoUserPoolsTokenProvider.authTokenStore.loadTokens();
    await vi.waitFor(() => expect(bridge.calls('secure-auth:get').length).toBeGreaterThan(1));
    const keys = bridge.calls('secure-auth:get');
    store.resolve();
    expect(await session).toMatchObject({ username: 'ada' });
    // The list was taken while the answers were still held back, so equality means that the
    // library needed no key beyond those requested together.
    expect(bridge.calls('secure-auth:get')).toEqual(keys);
  });

  it('reads what is being written, and the store again when that has failed', async () => {
    const storage = openStorage();
    bridge.answer('secure-auth:get', 'stored');
    const write = deferred<void>();
    bridge.answer('secure-auth:set', () => write.promise);
    // Started before the write, so it still yields the stored value, but its late answer must not
    // displace "new" for the next read.
    const early = storage.getItem(KEY);
    const written = storage.setItem(KEY, 'new');
    expect(await early).toBe('stored');
    expect(await storage.getItem(KEY)).toBe('new');
    write.reject(new Error('disk full'));
    await expect(written).rejects.toThrow('disk full');
    // A failed write must not leave its value behind: "new" was never stored, so the secure store
    // is asked again.
    expect(await storage.getItem(KEY)).toBe('stored');
  });

  it('lets nothing through that overlaps a clear', async () => {
    const storage = openStorage();
    bridge.answer('secure-auth:get', 'old token');
    const read = storage.getItem(KEY);
    // The expectation is attached before the clear is awaited, so the rejection has a handler by
    // the time it occurs.
    const refused = expect(storage.setItem(KEY, 'late')).rejects.toThrow('AUTH_STORAGE_STALE_GENERATION');
    await clearSecureAuthStorage();
    await refused;
    // The bridge does answer "old token", but a read begun before the clear must not hand it out
    // afterwards.
    expect(await read).toBeNull();
    await storage.setItem(KEY, 'new');
    // The refused write never reached the store, and the accepted one carries the generation that
    // the clear returned.
    expect(bridge.calls('secure-auth:set')).toEqual([{ key: KEY, value: 'new', generation: 'second' }]);
  });

  it('fails for tokens only when there is no secure store', async () => {
    const storage = createSecureAuthStorage(undefined, localStorage);
    await expect(storage.getItem(KEY)).rejects.toThrow('Secure credential storage is unavailable.');
    expect(await storage.getItem('other')).toBeNull();
  });
});

describe('the ID token cache', () => {
  const clock = new ManualClock();
  // Shifts issue and expiry times together, so an issuer's wrong clock leaves the token's lifetime
  // of `ms` unchanged.
  const tokenFor = (ms: number, issuerAheadMs = 0) => {
    const iat = (clock.now() + issuerAheadMs) / 1000;
    return `head.${btoa(JSON.stringify({ iat, exp: iat + ms / 1000 }))}.signature`;
  };

  // A token is reused only if it lasts longer than 300 seconds, counted from its own issue time.
  // With the issuer two hours behind, a 301-second token has long expired by the local clock, yet
  // one refresh is enough. With the issuer two hours ahead, a 300-second token seems to last 7,500
  // seconds, yet is fetched twice.
  it.each([
    ['that lasts longer than the margin', tokenFor(301_000), 1],
    ['that is at the margin', tokenFor(300_000), 2],
    ['of an issuer whose clock is hours behind', tokenFor(301_000, -7_200_000), 1],
    ['of an issuer whose clock is hours ahead, at the margin', tokenFor(300_000, 7_200_000), 2],
    ['without a readable expiry', 'garbled', 2],
  ])('asked twice for a token %s', async (_case, token, refreshes) => {
    const refresh = vi.fn(async () => token);
    const { getIdToken } = createIdTokenCache(refresh, clock);
    expect([await getIdToken(), await getIdToken()]).toEqual([token, token]);
    expect(refresh).toHaveBeenCalledTimes(refreshes);
  });

  it('shares one refresh, and drops it when a sign-out overtakes it', async () => {
    const answer = deferred<string>();
    const refresh = vi.fn(() => answer.promise);
    const cache = createIdTokenCache(refresh, clock);
    const listener = vi.fn();
    cache.onIdTokenChanged(listener);
    // The forced request joins the refresh already under way instead of starting a second one.
    const asked = Promise.all([cache.getIdToken(), cache.getIdToken({ forceRefresh: true })]);
    cache.clearIdTokenCache();
    answer.resolve(tokenFor(3_600_000));
    expect(await asked).toEqual([null, null]);
    expect(refresh).toHaveBeenCalledOnce();
    // Listeners hear of the sign-out once and never of the token that arrives after it.
    expect(listener.mock.calls).toEqual([[null]]);
  });

  it('keeps its token when a forced refresh fails', async () => {
    const cache = createIdTokenCache(() => Promise.reject(new Error('offline')), clock);
    const token = tokenFor(3_600_000);
    await cache.replaceIdToken(token);
    await expect(cache.getIdToken({ forceRefresh: true })).rejects.toThrow('offline');
    // Must come from the cache, since another refresh would reject.
    expect(await cache.getIdToken()).toBe(token);
  });
});
