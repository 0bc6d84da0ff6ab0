/*
 * Checks the real-time protocol from the outside, with a real WebSocket client against a running
 * backend. Each test gets a new backend over one generated world, connects, subscribes, changes
 * something through the backend and compares the messages that arrive. The client collects all
 * messages from the moment it connects, and tests wait for a number of them by type instead of
 * sleeping.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { createSignal } from '../signals';
import { generateWorld } from '../world';
import { type Backend, createBackend } from './index';

const world = generateWorld({ workspaceSizes: [40] });
const organizationId = world.workspaces[0]!.id;
/**
 * Somebody other than world.userId, who performs the changes, so that this person can be removed
 * by them.
 */
const member = world.workspaces[0]!.members[5]!.telegramUserId;

interface Message {
  type: string;
  id?: string;
  payload?: { data?: Record<string, never>; errors?: { errorType: string }[]; connectionTimeoutMs?: number };
}

let backend: Backend;
beforeEach(async () => {
  // The clock stands still, so nothing expires during a test.
  backend = await createBackend({ world, clock: () => world.nowMs });
});
afterEach(() => backend.close());

/** A client that sends the authorization in the URL, the first variant in the documentation. */
async function connect(token = backend.identity.token(world.userId)) {
  const authorization = { host: new URL(backend.url).host, Authorization: token };
  const address = new URL(backend.realtimeUrl);
  address.searchParams.set('header', Buffer.from(JSON.stringify(authorization)).toString('base64'));
  address.searchParams.set('payload', Buffer.from('{}').toString('base64'));
  // The server looks for this subprotocol among those offered and refuses the connection with
  // NoProtocolError without it.
  const socket = new WebSocket(address, 'graphql-ws');
  const messages: Message[] = [];
  const changed = createSignal();
  // Attached before the socket opens, so no message can slip past.
  socket.on('message', (data) => {
    messages.push(JSON.parse(String(data)) as Message);
    changed.tell();
  });
  const closed = new Promise<number>((resolve) => socket.on('close', resolve));
  await new Promise((resolve) => socket.on('open', resolve));
  // A refusal is sent in answer to this message, not during the handshake, so connecting succeeds
  // even with a bad token.
  socket.send(JSON.stringify({ type: 'connection_init' }));
  return {
    closed,
    messages,
    send: (message: object) => socket.send(JSON.stringify(message)),
    subscribe(id: string, query: string, variables: object) {
      // The query travels as JSON text inside the JSON message; the server parses it a second
      // time. The authorization is sent again because each start is identified by its own token.
      const data = JSON.stringify({ query, variables });
      this.send({ id, type: 'start', payload: { data, extensions: { authorization } } });
    },
    /** The messages of a type, once there are `count` of them. */
    async received(type: string, count = 1): Promise<Message[]> {
      const found = () => messages.filter((message) => message.type === type);
      // Checks before it waits, since the messages may have arrived already. The result can hold
      // more than `count`, and if too few come, the test runs into its timeout.
      while (found().length < count) await changed.next();
      return found();
    },
  };
}

const onOrgChange = `subscription OnOrgChange($orgId: ID!) {
  onOrgChange(orgId: $orgId) { orgId events { entityType } }
}`;
const onMyOrgsChange = `subscription OnMyOrgsChange($telegramUserId: String!) {
  onMyOrgsChange(telegramUserId: $telegramUserId) { telegramUserId events { entityType } }
}`;
const rename = (name: string) =>
  backend.act(world.userId, 'updateOrganization', { input: { organizationId, name } });

describe('the protocol', () => {
  it('greets, subscribes, delivers and ends', async () => {
    const client = await connect();
    expect((await client.received('connection_ack'))[0]?.payload).toEqual({ connectionTimeoutMs: 300_000 });
    client.subscribe('a', onOrgChange, { orgId: organizationId });
    // The subscription is registered before this is sent, so the rename that follows can't be
    // missed.
    await client.received('start_ack');
    await rename('One');
    expect(await client.received('data')).toEqual([
      {
        type: 'data',
        id: 'a',
        payload: {
          data: { onOrgChange: { orgId: organizationId, events: [{ entityType: 'organization' }] } },
        },
      },
    ]);
    client.send({ type: 'stop', id: 'a' });
    expect(await client.received('complete')).toEqual([{ type: 'complete', id: 'a' }]);
    expect(backend.subscriptions()).toEqual([]);
  });

  it('refuses a connection without a good token, and a subscription to what is not the viewer’s', async () => {
    const stranger = await connect('rubbish');
    const [refusal] = await stranger.received('connection_error');
    expect(refusal?.payload?.errors).toMatchObject([{ errorType: 'UnauthorizedException', errorCode: 401 }]);
    // The server closes the socket itself after the error; without that, the test would hang here.
    await stranger.closed;

    // The token is good, so the connection stands and the refusals concern the subscriptions: a
    // foreign organization and another person's id.
    const outsider = await connect(backend.identity.token('1'));
    outsider.subscribe('a', onOrgChange, { orgId: organizationId });
    outsider.subscribe('b', onMyOrgsChange, { telegramUserId: world.userId });
    const errors = await outsider.received('error', 2);
    expect(errors.map((error) => error.payload?.errors?.[0]?.errorType)).toEqual([
      'ForbiddenError',
      'ForbiddenError',
    ]);
  });
});

describe('who hears what', () => {
  it('tells a person of their own place and of the workspace itself, not of its counters', async () => {
    const client = await connect(backend.identity.token(member));
    client.subscribe('mine', onMyOrgsChange, { telegramUserId: member });
    await client.received('start_ack');
    // This goes first on purpose of the check below: a message about it would arrive ahead of the
    // rename and take the first place in the list.
    await backend.act(world.userId, 'addUsersToOrg', {
      input: { organizationId, targetUserTelegramIds: ['99'] },
    });
    await rename('Two');
    await backend.act(world.userId, 'removeUserFromOrg', {
      input: { organizationId, targetUserTelegramId: member },
    });
    const data = await client.received('data', 2);
    expect(data.map((message) => message.payload?.data?.onMyOrgsChange)).toMatchObject([
      { events: [{ entityType: 'organization' }] },
      { events: expect.arrayContaining([{ entityType: 'membership' }]) },
    ]);
  });

  it('ends the subscription of somebody who has been removed, after telling them', async () => {
    const client = await connect(backend.identity.token(member));
    client.subscribe('a', onOrgChange, { orgId: organizationId });
    await client.received('start_ack');
    await backend.act(world.userId, 'removeUserFromOrg', {
      input: { organizationId, targetUserTelegramId: member },
    });
    await client.received('complete');
    // Deliveries go through one queue, so the event about the removal precedes the end of the
    // subscription.
    expect(client.messages.map((message) => message.type).slice(-2)).toEqual(['data', 'complete']);
  });
});

describe('a bad line', () => {
  it('loses, repeats and holds events, and breaks', async () => {
    const client = await connect();
    client.subscribe('a', onOrgChange, { orgId: organizationId });
    await client.received('start_ack');
    // The next rename yields no message and the one after it yields two, which makes the two that
    // are awaited.
    backend.live.lose(1);
    await rename('Lost');
    backend.live.repeat(1);
    await rename('Twice');
    await client.received('data', 2);
    // The rename and the matching emit wait in the queue until the release. The event for
    // "elsewhere" fits no subscriber's orgId and never enters it, so the total is 2 + 1 + 1 = 4.
    const release = backend.live.hold();
    await rename('Held');
    backend.emit('onOrgChange', { orgId: 'elsewhere', events: [] });
    backend.emit('onOrgChange', { orgId: organizationId, events: [] });
    release();
    const data = await client.received('data', 4);
    const change = { events: [{ entityType: 'organization' }] };
    expect(data.map((message) => message.payload?.data?.onOrgChange)).toMatchObject([
      change,
      change,
      change,
      { events: [] },
    ]);
    backend.dropSockets();
    // 1006 is what a client reports when the connection ends without a close frame.
    expect(await client.closed).toBe(1006);
    expect(backend.subscriptions()).toEqual([]);
  });
});
