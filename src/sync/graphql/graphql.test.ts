/*
 * Drives `GraphqlClient` against a real HTTP server on the loopback address, then checks the
 * neighbouring functions that name failures and convert snapshots. A test queues answers in
 * `replies`, the server takes one for each request and notes the token and body in `received`, and
 * the test compares these with the outcome. Server, client and both arrays are renewed before each
 * test; the clock, the account and its database are shared, so time runs on from one test to the
 * next. Pauses and deadlines pass only when a test advances the clock.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createAccountContext } from '../../core/account';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import { isReauthRequired } from '../../shared/reauthentication';
import { classifySyncError, extractGraphqlErrorInfo, hasLostAnswer, wasMade } from './classify-error';
import { GraphqlClient } from './client';
import { GraphqlRequestError } from './request-error';
import { SyncApi, snapshotItemsToEvents } from './sync-api';

const clock = new ManualClock(1_000_000);
const account = createAccountContext(clock);
const db = openTestDatabase();
/** Its issuer's clock is hours behind the program's. */
const tokenFor = (lifetimeMs: number | null, name = '') => {
  // With the clock at 1,000,000 ms, `iat` is -6,200 s and a lifetime of 90 s gives an `exp` of
  // -6,110 s. Read as an absolute time that is long past, so the tests hold only if the expiry is
  // worked out from the distance between the two claims.
  const iat = clock.now() / 1_000 - 7_200;
  const claims = { sub: name, iat, ...(lifetimeMs === null ? {} : { exp: iat + lifetimeMs / 1_000 }) };
  return `x.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.x`;
};

/**
 * A string body goes out unchanged, which is how a test sends something that is not JSON; other
 * bodies are serialized. Without a status the answer is a 200.
 */
interface Reply {
  status?: number;
  body: unknown;
}

let server: Server;
let client: GraphqlClient;
let replies: Reply[];
let received: Array<{ token: string | undefined; body: Record<string, unknown> }>;
const provider = vi.fn(async (): Promise<string | null> => null);

beforeEach(async () => {
  // One test leaves the shared account pending, so it has to be established anew or the tests
  // after it would start without an active account.
  account.accountLifecycle.establish(db, 'subject', '1');
  provider.mockReset().mockResolvedValue(null);
  replies = [];
  received = [];
  server = createServer(async (request, response) => {
    const body = (await json(request)) as Record<string, unknown>;
    received.push({ token: request.headers.authorization, body });
    // An empty queue is no error: the request then gets `{ data: { ok: true } }`, so tests that
    // look only at the token need not queue anything.
    const { status = 200, body: answer } = replies.shift() ?? { body: { data: { ok: true } } };
    response.writeHead(status).end(typeof answer === 'string' ? answer : JSON.stringify(answer));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens; the
  // client therefore has to be built after this.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  client = new GraphqlClient({
    endpoint: `http://127.0.0.1:${port}/graphql`,
    accountLifecycle: account.accountLifecycle,
    clock,
  });
  client.setTokenProvider(provider);
});
afterEach(() => {
  // Some tests leave requests unanswered, and `close` alone would wait for their connections.
  server.closeAllConnections();
  server.close();
});

const query = 'query Test { ok }';
const graphqlError = (message: string, more: object = {}) => ({ body: { errors: [{ message, ...more }] } });
/**
 * Turns a rejection into a value and a success into null, so an unexpected success fails the
 * comparison. It also handles the rejection from the start, which lets a test do other things
 * before it awaits the result.
 */
const failureOf = (request: Promise<unknown>) =>
  request.then(
    () => null,
    (error) => error as GraphqlRequestError,
  );

describe('the token', () => {
  // The columns are the old token's lifetime, the token the provider returns, the token expected
  // at the server and the number of calls to the provider. The margin is 60 s: 90 s left needs no
  // renewal, 30 s does, and when that yields null the old token still serves because it has not
  // expired. Without an `exp` the expiry counts as 0, so each request asks.
  it.each([
    ['is sent as it is while it lasts', 90_000, null, 'old', 0],
    ['is renewed when it is about to expire', 30_000, 'new', 'new', 1],
    ['is still used in its last minute when there is no new one', 30_000, null, 'old', 1],
    ['is renewed every time when it does not say how long it lasts', null, 'new', 'new', 1],
  ])('%s', async (_, lifetimeMs, renewed, sent, asked) => {
    const tokens: Record<string, string> = { old: tokenFor(lifetimeMs, 'old'), new: tokenFor(null, 'new') };
    client.setIdToken(tokens.old as string);
    provider.mockResolvedValue(renewed && (tokens[renewed] as string));
    await client.request(query);
    expect(received.map(({ token }) => token)).toEqual([tokens[sent]]);
    expect(provider).toHaveBeenCalledTimes(asked);
  });

  it('is asked for once by everybody who needs a new one, and not sent when there is none', async () => {
    await expect(client.request(query)).rejects.toThrow('NO_AUTH_TOKEN');
    expect(received).toEqual([]);
    provider.mockResolvedValue(tokenFor(90_000));
    // The first request used one call and got null. These ten start before the provider has
    // answered, so they share a single renewal, which makes two calls in all.
    await Promise.all(Array.from({ length: 10 }, () => client.request(query)));
    expect(provider).toHaveBeenCalledTimes(2);
  });

  it('of an earlier session is dropped when it comes late', async () => {
    let answer = (_token: string) => {};
    provider.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const waiting = failureOf(client.request(query));
    const current = tokenFor(90_000, 'current');
    // The new session must begin before the late answer arrives: it raises the token generation,
    // by which the pending renewal sees that it was replaced and throws instead of caching its
    // token.
    client.setIdToken(current);
    answer(tokenFor(90_000, 'late'));
    expect(await waiting).toMatchObject({ code: 'TOKEN_PROVIDER_UNAVAILABLE' });
    await client.request(query);
    expect(received[0]?.token).toBe(current);
  });
});

describe('a refused request', () => {
  const refusedIn = vi.fn();
  beforeEach(() => {
    refusedIn.mockReset();
    client.setIdToken(tokenFor(90_000));
    client.setAuthorizationFailureHandler(refusedIn);
  });
  // The workspace stands inside `input` here, the place the client looks when the variables have
  // no `organizationId` of their own.
  const inWorkspace = { input: { organizationId: 'org' } };

  // The 401 forces a renewal, and as the new token differs the request goes out again. The 403 is
  // no token failure, so it ends the attempts and only then reaches the handler.
  it('is sent once more with a new token, and then told to the workspace', async () => {
    provider.mockResolvedValue(tokenFor(90_000, 'new'));
    replies = [
      { status: 401, body: {} },
      { status: 403, body: { errors: [{ message: 'No' }] } },
    ];
    expect(await failureOf(client.request(query, inWorkspace))).toMatchObject({ status: 403, message: 'No' });
    expect(received).toHaveLength(2);
    expect(refusedIn.mock.calls).toEqual([['org']]);
  });

  it('is not sent again with the same token', async () => {
    // The clock has not moved and the name is the same, so this is the very string already in use.
    // The client compares the two and gives up with the first error, without calling the handler.
    provider.mockResolvedValue(tokenFor(90_000));
    replies = [{ status: 401, body: {} }];
    expect(await failureOf(client.request(query, inWorkspace))).toMatchObject({
      message: 'GraphQL error (401)',
    });
    expect([received.length, refusedIn.mock.calls.length]).toEqual([1, 0]);
  });

  // The last column is the number of calls to the handler. The text about terms also contains
  // "forbidden", so it must be recognized before the check for refusals, or the workspace would be
  // told of it.
  it.each([
    ['wants the password', graphqlError('No', { errorInfo: { reason: 'REAUTH_REQUIRED' } }), 0],
    ['wants terms accepted', graphqlError('legal_acceptance_required: forbidden'), 0],
    ['is forbidden', graphqlError('Permission denied'), 1],
    ['is forbidden by code', graphqlError('No', { extensions: { code: 'FORBIDDEN' } }), 1],
    ['is simply wrong', graphqlError('Bad input'), 0],
  ])('that %s is sent once', async (_, reply, told) => {
    replies = [reply];
    const failure = await failureOf(client.request(query, inWorkspace));
    expect(failure).toBeInstanceOf(GraphqlRequestError);
    expect([received.length, refusedIn.mock.calls.length]).toEqual([1, told]);
  });
});

describe('answers', () => {
  beforeEach(() => client.setIdToken(tokenFor(90_000)));

  it.each([
    [
      { status: 500, body: '<html>' },
      { message: 'Invalid JSON response (status 500)', code: 'INVALID_SERVER_RESPONSE', status: 500 },
    ],
    [
      { status: 502, body: {} },
      { message: 'GraphQL error (502)', status: 502, extensions: {} },
    ],
    [graphqlError('Bad', { errorType: 'Some' }), { message: 'Bad', errorType: 'Some', status: 200 }],
  ])('fail with what is known: %j', async (reply, expected) => {
    replies = [reply];
    expect(await failureOf(client.request(query))).toMatchObject(expected);
  });

  it('without errors are data, even beside an empty list of them', async () => {
    replies = [{ body: { data: { a: 1 }, errors: [] } }];
    expect(await client.request(query)).toEqual({ a: 1 });
    // The absent variables leave no key behind, because `JSON.stringify` drops undefined values.
    expect(received[0]?.body).toEqual({ query });
  });

  it('with some records whole are no failure, and leave out only what the backend could not tell', async () => {
    // A required field takes the record around it along.
    const errors = [['icon'], ['owner', 'rights', 'canEdit']].map((fields) => ({
      message: 'Task timed out',
      path: ['create', 'events', 1, ...fields],
    }));
    const data = { create: { events: [{ icon: null }, { id: '1', icon: null, owner: null }] } };
    // The mutation passes because its root field has data, the first query because each error's
    // path has a list index. The third answer's path ends at the list itself, which fails a query,
    // and the fourth has no root field left, which fails even a mutation.
    replies = [
      { body: { data, errors } },
      { body: { data, errors } },
      { body: { data, errors: [{ message: 'Task timed out', path: ['create', 'events'] }] } },
      { body: { data: { create: null }, errors } },
    ];
    // The first record's null icon stays, as no error names it. In the second, `icon` and `owner`
    // become undefined, which `toEqual` treats like missing keys.
    const told = { create: { events: [{ icon: null }, { id: '1' }] } };
    expect(await client.request('mutation Create { create }')).toEqual(told);
    expect(await client.request(query)).toEqual(told);
    expect((await failureOf(client.request(query)))?.message).toBe('Task timed out');
    const lost = await failureOf(client.request('mutation Create { create }'));
    expect([lost?.message, wasMade(lost)]).toEqual(['Task timed out', true]);
  });

  it('of a backend that is too busy are asked for once more, after a pause', async () => {
    // The body is not JSON, yet the resulting error still carries the status 429, and that alone
    // decides on the pause and the second attempt.
    const busy = { status: 429, body: '<html>' };
    replies = [busy, { body: { data: { a: 1 } } }, busy, busy];
    const startedMs = clock.now();
    // The count covers the whole test, hence 2 and then 4. Time is advanced on each try because
    // the pause may not have begun yet when the first step is made.
    const waitFor = (requests: number) =>
      vi.waitFor(async () => {
        await clock.advance(500);
        expect(received).toHaveLength(requests);
      });
    const served = client.request('mutation Change { a }');
    await waitFor(2);
    expect(await served).toEqual({ a: 1 });
    expect(clock.now() - startedMs).toBeGreaterThanOrEqual(2_000);
    const refused = failureOf(client.request(query));
    await waitFor(4);
    expect(await refused).toMatchObject({ status: 429 });
  });

  it('are nobody’s when the account has left meanwhile', async () => {
    const request = failureOf(client.request(query));
    // The request noted that the account was active before its first wait, so this change is found
    // when the answer arrives and the data is withheld.
    account.accountLifecycle.markIdentityPending();
    expect(await request).toMatchObject({ code: 'ACCOUNT_IDENTITY_PENDING' });
  });

  it('are not waited for once the session has ended, unless something was to be changed', async () => {
    server.removeAllListeners('request');
    // Both requests must have reached the server before the session ends; otherwise one might
    // still be waiting to be sent and the test would prove nothing about running exchanges.
    const arrived = new Promise<void>((resolve) => {
      let requests = 0;
      server.on('request', () => {
        requests += 1;
        if (requests === 2) resolve();
      });
    });
    const read = failureOf(client.request(query));
    const settled = vi.fn();
    const change = client.request('mutation Change { ok }').catch(settled);
    await arrived;
    client.clearIdToken();
    expect(await read).toMatchObject({ code: 'ACCOUNT_IDENTITY_PENDING' });
    // This request never gets as far as the server: it waits for a token. Ending the session
    // aborts that wait, and since the generation was raised first, the error tells of a replaced
    // token and not of the pending identity.
    provider.mockReturnValue(new Promise(() => {}));
    const waiting = failureOf(client.request(query));
    client.clearIdToken();
    expect(await waiting).toMatchObject({ code: 'TOKEN_PROVIDER_UNAVAILABLE' });
    expect(settled).not.toHaveBeenCalled();
    // Breaking the connection is what finally settles the mutation, so that it does not outlive
    // the test.
    server.closeAllConnections();
    await change;
  });

  it('that never come are given up', async () => {
    server.removeAllListeners('request');
    const given = failureOf(client.request(query));
    const synced = failureOf(new SyncApi(client, clock).syncOrganizationPage({ orgId: 'org', cursor: '1' }));
    // Both requests start together. After 20 s the limit of `SyncApi` is reached, and another 25 s
    // make up the 45 s that the client allows for one exchange.
    await clock.advance(20_000);
    expect((await synced)?.message).toBe('GQL_TIMEOUT:syncOrganizationPage');
    await clock.advance(25_000);
    expect((await given)?.message).toMatch(/^NetworkError: timeout/);
  });
});

it('tells a missing connection, on which nothing was sent, from one that broke', async () => {
  client.setIdToken(tokenFor(90_000));
  server.removeAllListeners('request').on('request', ({ socket }) => void socket.destroy());
  const broken = await failureOf(client.request(query));
  // Waiting for the close ensures that nobody listens on the port any more, so the next request
  // cannot connect. The earlier one had arrived before its socket was destroyed, so its answer
  // counts as lost.
  await new Promise((resolve) => server.close(resolve));
  const missing = await failureOf(client.request(query));
  expect([broken?.message, missing?.message]).toEqual(
    Array(2).fill(expect.stringMatching(/^NetworkError: /)),
  );
  expect([hasLostAnswer(broken), hasLostAnswer(missing)]).toEqual([true, false]);
});

describe('naming failures', () => {
  const sqlite = (message: string) => ({ name: 'SqliteError', code: 'SQLITE_ERROR', message });

  // Several rows hold signs of two kinds and fix which one wins: `SyncCursorExpired` beats the
  // message "timeout", and "NetworkError" beats the code `ETIMEDOUT`. Words about databases do not
  // make a failure `SQLITE` when they come from elsewhere, nor does a failed constraint.
  it.each([
    [{ code: 'TOKEN_REFRESH_UNAUTHORIZED', message: 'unauthorized' }, 'UNAUTHORIZED'],
    [{ code: 'TOKEN_PROVIDER_UNAVAILABLE' }, 'CLIENT_UNAVAILABLE'],
    [{ code: 'INVALID_SERVER_RESPONSE', status: 502 }, 'INVALID_SERVER_RESPONSE'],
    [{ message: 'GQL_TIMEOUT:bootstrap' }, 'TIMEOUT'],
    [{ message: 'NetworkError: fetch failed', code: 'ETIMEDOUT' }, 'NETWORK'],
    [{ status: 401, message: 'UNAUTHORIZED call' }, 'NO_AUTH_TOKEN'],
    [{ status: 401, message: 'No' }, 'UNAUTHORIZED'],
    [{ status: 503, message: 'No' }, 'NETWORK'],
    [
      { message: 'timeout', graphqlErrors: [{ extensions: { errorType: 'SyncCursorExpired' } }] },
      'CURSOR_TOO_OLD',
    ],
    [{ message: 'SNAPSHOT_NOT_FOUND' }, 'SNAPSHOT_EXPIRED'],
    [{ message: 'getaddrinfo ENOTFOUND api.example.com' }, 'NETWORK'],
    [{ message: 'ResourceNotFoundException: no such table' }, 'UNKNOWN'],
    [sqlite('database disk image is malformed'), 'SQLITE'],
    [sqlite('UNIQUE constraint failed: subgroups.id'), 'UNKNOWN'],
    [{ message: 'The database of the withdrawal service is full' }, 'UNKNOWN'],
    [undefined, 'UNKNOWN'],
  ])('%j is %s', (error, code) => {
    expect(classifySyncError(error)).toBe(code);
  });

  it('keeps the backend’s own words', () => {
    const failure = { message: 'outer', graphqlErrors: [{ extensions: { errorType: 'Kind' } }] };
    expect(extractGraphqlErrorInfo(failure)).toEqual({ errorType: 'Kind', errorMessage: 'outer' });
    expect(extractGraphqlErrorInfo(new Error('plain'))).toEqual({ errorMessage: 'plain' });
    // The reason is found under `extensions.details` too, where `errorOfAnswer` puts it when the
    // backend sent no extensions.
    expect(isReauthRequired({ extensions: { details: { reason: 'REAUTH_REQUIRED' } } })).toBe(true);
  });
});

it('makes the records of a snapshot look like changes', () => {
  // None of these has a `__typename`, so the kind follows from the fields: a user id with an
  // entity type, a chat id, or neither. The first item's own `entityType` must not end up as that
  // of the event. Only it has a `rev`; without one the cursor is empty.
  const items = [
    { id: 'm', entityType: 'organization', telegramUserId: '1', rev: '2' },
    { id: 'c', telegramChatId: '-1' },
    { id: 's', name: 'S' },
  ] as unknown as Parameters<typeof snapshotItemsToEvents>[0];
  expect(snapshotItemsToEvents(items, 7)).toMatchObject([
    { entityType: 'membership', cursor: '2', entityId: 'm', tsMs: 7, payload: items[0] },
    { entityType: 'group_chat', cursor: '' },
    { entityType: 'subgroup' },
  ]);
});
