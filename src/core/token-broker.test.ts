/*
 * These tests drive a TokenBroker through scripted pages and a manual clock, so no real window or
 * waiting is involved. Each test gets a fresh core and broker, and the listener set in the setup
 * collects every reported availability in one array, whose first entry is the false reported on
 * registration. A page announces itself, the broker sends it a request, and the test plays the
 * page's answer by emitting a message with the same reqId.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { IdTokenRequest } from './bridge/contract/account';
import { createTestCore, type TestCore } from './testing';
import { TokenBroker } from './token-broker';

let core: TestCore;
let broker: TokenBroker;
let availability: boolean[];

beforeEach(async () => {
  core = await createTestCore();
  broker = new TokenBroker(core);
  availability = [];
  broker.setAvailabilityListener((available) => availability.push(available));
});
afterEach(() => core.dispose());

const requestsOf = (page: TestCore['page']) => page.received('auth:requestIdToken') as IdTokenRequest[];

it('asks the page that can answer, and takes only its own answer', async () => {
  const other = await core.shell.openPage(); // focused, but without a provider
  core.page.emit('auth:tokenProviderReady');
  // The repeated announcement finds the page's id already stored, so it reports nothing: the list
  // stays at false from the setup and one true.
  core.page.emit('auth:tokenProviderReady');
  expect(availability).toEqual([false, true]);

  const first = broker.requestToken(true);
  const second = broker.requestToken(false);
  const [firstRequest, secondRequest] = requestsOf(core.page);
  expect([firstRequest?.forceRefresh, secondRequest?.forceRefresh]).toEqual([true, false]);
  expect(requestsOf(other.contents)).toEqual([]);

  // This sender knows the right reqId but has a foreign address, so its forged token must not
  // settle the request.
  const foreign = core.page.from({ url: 'https://elsewhere.example/', parent: null });
  foreign.emit('auth:idTokenResult', { reqId: firstRequest?.reqId, token: 'forged' });
  core.page.emit('auth:idTokenResult', undefined);
  // The second request is answered before the first, which shows that answers are matched by reqId
  // and not by order.
  core.page.emit('auth:idTokenResult', { reqId: secondRequest?.reqId, token: null });
  core.page.emit('auth:idTokenResult', { reqId: firstRequest?.reqId, token: 'token' });
  expect(await first).toBe('token');
  expect(await second).toBeNull();
  // Each exchange cancels its timeout once it settles, so no timer may remain.
  expect(core.clock.pending).toBe(0);
});

it.each([
  ['TOKEN_REFRESH_NETWORK', 'TOKEN_REFRESH_NETWORK'],
  ['SOMETHING_ELSE', 'TOKEN_REFRESH_FAILED'],
  [undefined, 'TOKEN_REFRESH_FAILED'],
])('fails with the page’s text, and its code %s as %s', async (errorCode, code) => {
  core.page.emit('auth:tokenProviderReady');
  const request = broker.requestToken(true);
  const reqId = requestsOf(core.page)[0]?.reqId;
  core.page.emit('auth:idTokenResult', { reqId, token: null, errorCode, error: 'No way out' });
  await expect(request).rejects.toMatchObject({ name: 'TokenBrokerError', code, message: 'No way out' });
});

it('gives up on a page that is missing, silent or closed', async () => {
  await expect(broker.requestToken(true)).rejects.toMatchObject({ code: 'TOKEN_PROVIDER_UNAVAILABLE' });

  core.page.emit('auth:tokenProviderReady');
  const silent = broker.requestToken(true);
  // This is exactly the broker's default wait, as the core passes no timeoutMs.
  void core.clock.advance(10_000);
  await expect(silent).rejects.toMatchObject({ code: 'TOKEN_REQUEST_TIMEOUT' });

  const closed = broker.requestToken(true);
  core.window.close();
  await expect(closed).rejects.toMatchObject({ code: 'TOKEN_PROVIDER_UNAVAILABLE' });
  expect(core.clock.pending).toBe(0);
  expect(availability).toEqual([false, true, false]);
});

it('hears no announcement of a foreign page, and none after its end', async () => {
  // The address is the trusted one, but the sender has a parent frame, and that alone must
  // disqualify it.
  core.page
    .from({ url: core.page.url(), parent: { url: core.page.url(), parent: null } })
    .emit('auth:tokenProviderReady');
  expect(availability).toEqual([false]);
  // A withdrawal is reported even though the page was never registered, hence the second false.
  core.page.emit('auth:tokenProviderUnavailable');
  expect(availability).toEqual([false, false]);
  core.page.emit('auth:tokenProviderReady');
  broker.dispose();
  broker.dispose();
  core.page.emit('auth:tokenProviderReady');
  // After the two false values come true for the announcement and one false for each dispose; the
  // announcement after them adds nothing.
  expect(availability).toEqual([false, false, true, false, false]);
  await expect(broker.requestToken(true)).rejects.toMatchObject({ code: 'TOKEN_PROVIDER_UNAVAILABLE' });
});
