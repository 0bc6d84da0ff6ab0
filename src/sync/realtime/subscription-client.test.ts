/*
 * Runs the subscription client against a real WebSocket server on this machine, but with a clock
 * that is moved by hand. The server notes what it is sent and replies as `answers` says, which
 * tests change on the way to make it fall silent or recover. `request` builds a subscription that
 * records what it is told. Messages travel over a real socket, so their effects are awaited with
 * `vi.waitFor`, while `clock.advance` lets the client's timeouts and retries fall due.
 */
import type { AddressInfo } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { ManualClock } from '../../shared/concurrency';
import { isOrgPatchBatch } from '../../shared/workspace-records';
import { buildRealtimeUrl } from './protocol';
import type { SubscriptionRequest, SubscriptionStatus } from './status';
import { SubscriptionClient } from './subscription-client';

interface Start {
  id: string;
  token: string;
  scope: string;
  /**
   * Kept so that a test can send on this very connection or close it from the server's side.
   */
  socket: WebSocket;
}

let server: WebSocketServer;
let client: SubscriptionClient;
let clock: ManualClock;
/**
 * What `getIdToken` hands out. Tests assign it to play a token that has changed meanwhile.
 */
let token: string;
/** The subscriptions asked for so far, and what else the server has got. */
let starts: Start[];
let stops: string[];
let connections: number;
/** Which steps the server accepts. */
let answers: { connection: boolean; start: boolean; timeoutMs?: unknown };

beforeEach(async () => {
  clock = new ManualClock();
  token = 'token-1';
  [starts, stops, connections] = [[], [], 0];
  answers = { connection: true, start: true };
  // Port 0 lets the system pick a free one, which is known only once the server is listening.
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await new Promise((resolve) => server.once('listening', resolve));
  server.on('connection', (socket) => {
    connections += 1;
    socket.on('message', (data) => {
      const message = JSON.parse(String(data));
      // The flags are read as a message arrives: one that went unanswered stays so when the flag
      // is turned on later.
      if (message.type === 'connection_init' && answers.connection) {
        // An undefined timeout vanishes in the JSON, so the client is then promised nothing and
        // keeps its own value.
        const payload = { connectionTimeoutMs: answers.timeoutMs };
        socket.send(JSON.stringify({ type: 'connection_ack', payload }));
      } else if (message.type === 'start') {
        const { Authorization } = message.payload.extensions.authorization;
        // The query and variables are JSON text inside the JSON message, hence the second parse.
        const { scope } = JSON.parse(message.payload.data).variables;
        starts.push({ id: message.id, token: Authorization, scope, socket });
        if (answers.start) socket.send(JSON.stringify({ type: 'start_ack', id: message.id }));
      } else if (message.type === 'stop') {
        stops.push(message.id);
      }
    });
  });
  const { port } = server.address() as AddressInfo;
  client = new SubscriptionClient({
    appsyncHttpUrl: `http://127.0.0.1:${port}/graphql`,
    getIdToken: async (forceRefresh) => {
      // Nothing else sets this value, so a start that carries it proves that a refresh was forced.
      if (forceRefresh) token = 'renewed';
      return token;
    },
    clock,
  });
});
afterEach(() => {
  // Stopped first, so that the client does not take the terminated sockets for a loss and plan to
  // come back.
  client.stop();
  for (const socket of server.clients) socket.terminate();
  server.close();
});

/**
 * Each call has its own records, so two requests of one scope show which of them was told.
 */
function request(scope: string) {
  const statuses: SubscriptionStatus[] = [];
  const batches: unknown[] = [];
  const value: SubscriptionRequest = {
    scopeId: scope,
    query: 'subscription Test { onTest }',
    variables: { scope },
    responseField: 'onTest',
    isBatch: isOrgPatchBatch,
    onBatch: (batch) => batches.push(batch),
    onStatus: (status) => statuses.push(status),
  };
  return { value, statuses, batches, states: () => statuses.map(({ state }) => state) };
}

/**
 * Waits for exactly this number, so a start too many fails as well.
 */
const arrived = (count: number) => vi.waitFor(() => expect(starts).toHaveLength(count));
/**
 * The message is spread last and may bring an id of its own, which is how a test addresses a
 * foreign subscription.
 */
const send = (start: Start | undefined, message: object) =>
  start?.socket.send(JSON.stringify({ id: start.id, ...message }));
const data = (onTest: unknown) => ({ type: 'data', payload: { data: { onTest } } });

// The first host has the standard part, which is swapped while the path stays. The second lacks
// it, so `/realtime` is added to `/graphql`.
it.each([
  ['https://x.appsync-api.eu.example.com/graphql', 'wss://x.appsync-realtime-api.eu.example.com/graphql'],
  ['https://api.example.com/graphql', 'wss://api.example.com/graphql/realtime'],
])('finds the real-time address that belongs to %s', (endpoint, address) => {
  const { protocol, host, pathname } = new URL(buildRealtimeUrl(endpoint, ''));
  expect(`${protocol}//${host}${pathname}`).toBe(address);
});

// The host in the header is that of the endpoint itself, not the real-time one that the socket
// goes to.
it('authorizes a connection in its address', () => {
  const url = new URL(buildRealtimeUrl('https://x.appsync-api.eu.example.com/graphql', 'a.b+c'));
  expect(atob(url.searchParams.get('header') ?? '')).toBe(
    '{"host":"x.appsync-api.eu.example.com","Authorization":"a.b+c"}',
  );
  expect(atob(url.searchParams.get('payload') ?? '')).toBe('{}');
});

describe('a stream', () => {
  it('delivers what is a batch of its own, and nothing else', async () => {
    const first = request('a');
    await client.setSubscription(first.value);
    expect(first.states()).toEqual(['connecting', 'connected']);
    const [start] = starts;
    send(start, data({ orgId: 'a', events: [] }));
    send(start, data({ orgId: 'a' }));
    send(start, { type: 'data', payload: {} });
    send(start, { ...data({ orgId: 'other', events: [] }), id: 'other' });
    start?.socket.send('no message');
    // Sent last as a marker: messages keep their order, so once this batch is there the four
    // before it have been handled and dropped. It counts although it names 'b', because only the
    // shape of a batch is tested, not its organization.
    send(start, data({ orgId: 'b', events: [] }));
    await vi.waitFor(() => expect(first.batches).toHaveLength(2));
    expect(first.batches).toMatchObject([{ orgId: 'a' }, { orgId: 'b' }]);
  });

  it('keeps nothing of the ones before it in memory', async () => {
    setFlagsFromString('--expose-gc');
    // The flag shows only in contexts made after it was set, so `gc` is fetched from a new one.
    const collectGarbage = runInNewContext('gc') as () => void;
    // Returns only a weak reference, so that the test itself does not hold on to the request.
    const open = async (scope: string) => {
      const { value } = request(scope);
      await client.setSubscription(value);
      return new WeakRef(value);
    };
    const first = await open('a');
    for (const scope of ['b', 'c']) await open(scope);
    // Tried repeatedly, since a target stays alive until the end of the turn in which its
    // reference was made or read.
    await vi.waitFor(() => {
      collectGarbage();
      expect(first.deref()).toBeUndefined();
    });
  });

  it('is the one asked for last, however quickly', async () => {
    // The silent server holds up the first attempt while the other requests come in.
    answers.connection = false;
    const scopes = ['a', 'b', 'c'].map(request);
    const waiting = scopes.map(({ value }) => client.setSubscription(value));
    await vi.waitFor(() => expect(connections).toBe(1));
    answers.connection = true;
    const last = request('d');
    // The overtaken calls have to resolve too; a single rejection would fail the test here.
    await Promise.all([...waiting, client.setSubscription(last.value)]);
    expect(starts.map(({ scope }) => scope)).toEqual(['d']);
  });

  it('moves on at once when the server keeps it waiting', async () => {
    // The connection is accepted but the subscription is not. The clock never moves in this test,
    // so it cannot be a timeout that frees the way for 'b'.
    answers.start = false;
    const waiting = client.setSubscription(request('a').value);
    await arrived(1);
    answers.start = true;
    const next = request('b');
    await Promise.all([waiting, client.setSubscription(next.value)]);
    expect(next.states()).toEqual(['connecting', 'connected']);
  });

  it('stays for a new request of its scope, and is opened again for a new token', async () => {
    const [first, second] = [request('a'), request('a')];
    await client.setSubscription(first.value);
    await client.setSubscription(second.value);
    // Still one start, and the second request hears nothing, since no connection was opened for
    // it.
    expect([starts.length, second.states()]).toEqual([1, []]);
    token = 'token-2';
    await client.setSubscription(second.value);
    expect(starts.map((start) => start.token)).toEqual(['token-1', 'token-2']);
    await vi.waitFor(() => expect(stops).toEqual([starts[0]?.id]));
  });

  it('comes back after a drop with the latest request and the present token', async () => {
    const [first, second] = [request('a'), request('a')];
    second.value.onStanding = vi.fn();
    await client.setSubscription(first.value);
    await client.setSubscription(second.value);
    token = 'token-2';
    // The drop is told to the first request, with which the connection was opened. The second,
    // which has taken its place, hears of the new connection.
    starts[0]?.socket.close(1011, 'going');
    await vi.waitFor(() =>
      expect(first.statuses.at(-1)).toEqual({
        state: 'disconnected',
        detail: { code: 1011, message: 'going' },
      }),
    );
    await clock.advance(1_500);
    await arrived(2);
    expect(starts[1]?.token).toBe('token-2');
    await vi.waitFor(() => expect(second.states()).toEqual(['connecting', 'connected']));
    await vi.waitFor(() => expect(second.value.onStanding).toHaveBeenCalledOnce());
  });

  it.each([
    ['the connection', { type: 'connection_error' }, { errorType: 'UnauthorizedException', message: 'No' }],
    ['the subscription', { type: 'error' }, { errorType: 'NotAuthorizedException', message: 'No' }],
    ['the subscription', { type: 'error' }, { errorType: 'Unauthorized', message: 'Token expired' }],
  ])('asks for a new token when %s was refused for the old one', async (_, refusal, error) => {
    const payload = { errors: [error] };
    // A refused connection must not be acknowledged before. For a refused subscription the
    // connection is accepted and only the start is left open.
    answers = { connection: refusal.type === 'error', start: false };
    // The expectation is attached before the refusal is sent, so the rejection never goes
    // unhandled.
    const failure = expect(client.setSubscription(request('a').value)).rejects.toThrow('scope=a');
    await vi.waitFor(() => expect(answers.connection ? starts.length : connections).toBe(1));
    for (const socket of server.clients) {
      // For a refused connection there is no start yet; the id is undefined and drops out of the
      // JSON.
      socket.send(JSON.stringify({ ...refusal, id: starts[0]?.id, payload }));
    }
    await failure;
    answers = { connection: true, start: true };
    await clock.advance(1_500);
    await vi.waitFor(() => expect(starts.at(-1)?.token).toBe('renewed'));
  });

  it.each([
    [
      'error',
      { type: 'error', payload: { errors: [{ message: 'No', errorType: 'Kind' }] } },
      { message: 'No', code: 'Kind', errorCount: 1 },
    ],
    ['disconnected', { type: 'complete' }, { message: 'complete' }],
  ])('reports %s, and comes back', async (state, message, detail) => {
    const { value, statuses } = request('a');
    await client.setSubscription(value);
    send(starts[0], message);
    await vi.waitFor(() => expect(statuses.at(-1)).toEqual({ state, detail }));
    // Long enough for the retry to fall due, which then shows as a second start.
    await clock.advance(1_500);
    await arrived(2);
  });

  it('is given up when nothing arrives for as long as the server has promised', async () => {
    answers.timeoutMs = 10_000;
    const { value, statuses, batches } = request('a');
    await client.setSubscription(value);
    await clock.advance(9_000);
    send(starts[0], data({ orgId: 'a', events: [] })); // counts as a keep-alive
    // The client must have seen the message before the clock moves on, or the silence would still
    // count from the beginning.
    await vi.waitFor(() => expect(batches).toHaveLength(1));
    await clock.advance(9_000);
    expect(statuses.at(-1)?.state).toBe('connected');
    // The message at 9 s restarted the watch of 10 s. At 18 s the stream therefore still stands,
    // and it is given up at 19 s.
    await clock.advance(1_000);
    expect(statuses.at(-1)).toEqual({ state: 'error', detail: { message: 'KA_TIMEOUT ageMs=10000' } });
  });
});

describe('a first attempt', () => {
  // The states differ because a request hears of an error only after the connection was accepted.
  // Before that, the rejected promise alone tells of it.
  it.each([
    [
      'the connection',
      { connection: false, start: true },
      15_000,
      'CONNECTION_ACK_TIMEOUT scope=a',
      ['connecting'],
    ],
    [
      'the subscription',
      { connection: true, start: false },
      10_000,
      'SUBSCRIPTION_ACK_TIMEOUT scope=a',
      ['connecting', 'error'],
    ],
  ])(
    'fails when the server does not accept %s, and is followed by others',
    async (_, lazy, ms, message, states) => {
      answers = lazy;
      const { value, states: seen } = request('a');
      // Caught at once, because the rejection comes while the clock is being advanced, before
      // anything awaits it.
      const failure = client.setSubscription(value).catch((error: Error) => error.message);
      // The clock may move only when the wait in question is running: for the subscription that is
      // after its start has arrived, for the connection once the server has seen it.
      await vi.waitFor(() => expect(lazy.connection ? starts.length : connections).toBe(1));
      await clock.advance(ms);
      expect(await failure).toBe(message);
      expect(seen()).toEqual(states);
      answers = { connection: true, start: true };
      await clock.advance(1_500);
      // The promise has failed for good, yet the same request is served by a later attempt.
      await vi.waitFor(() => expect(seen().at(-1)).toBe('connected'));
    },
  );

  it('ends quietly when the client is stopped', async () => {
    answers.connection = false;
    const { value, states } = request('a');
    const waiting = client.setSubscription(value);
    await vi.waitFor(() => expect(connections).toBe(1));
    client.stop();
    // Stopping is no failure: the call resolves, the request hears no more, and no timer is left
    // on the clock.
    await expect(waiting).resolves.toBeUndefined();
    expect([states(), clock.pending]).toEqual([['connecting'], 0]);
  });

  it('never tells the address, which carries the token', async () => {
    // With the server gone nothing listens on its port, so the connection is refused by the
    // system.
    await new Promise((resolve) => server.close(resolve));
    const { value, statuses } = request('a');
    await expect(client.setSubscription(value)).rejects.toThrow('ECONNREFUSED');
    await clock.advance(1_500);
    await vi.waitFor(() => expect(statuses.at(-1)?.state).toBe('error'));
    // Looks through all the statuses with their details, both for the parameter of the address and
    // for the token itself.
    expect(JSON.stringify(statuses)).not.toMatch(/header=|token-1/);
  });
});
