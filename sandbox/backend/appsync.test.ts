/*
 * Runs the AWS Amplify client against a sandbox backend, with one GraphQL query and one
 * subscription over a WebSocket. Setup starts a backend that both tests share, then swaps the
 * global WebSocket and configures Amplify, which has to happen before a client sends anything. The
 * subscription test makes a change through the backend itself and compares the event that the
 * client receives.
 */
import { Amplify } from 'aws-amplify';
import { generateClient } from 'aws-amplify/api';
import { decodeJWT } from 'aws-amplify/auth';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { generateWorld } from '../world';
import { type Backend, createBackend } from './index';

// Amazon's own client talks to the backend exactly as it does to AppSync.

let backend: Backend;
const world = generateWorld({ workspaceSizes: [40], nowMs: Date.now() });
const workspaceId = world.workspaces[0]!.id;

beforeAll(async () => {
  backend = await createBackend({ world });
  const { certificate } = backend;
  // The client always connects with wss; the runtime must trust the sandbox's certificate.
  class TrustingWebSocket extends WebSocket {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(address, protocols, { ca: certificate });
    }
  }
  Object.assign(globalThis, { WebSocket: TrustingWebSocket });
  Amplify.configure(
    { API: { GraphQL: { endpoint: backend.url, region: 'eu-central-1', defaultAuthMode: 'userPool' } } },
    {
      Auth: {
        tokenProvider: {
          // Stands in for a Cognito sign-in: each call asks the backend's identity for a token of
          // the world's user.
          async getTokens() {
            const token = decodeJWT(backend.identity.token(world.userId));
            return { accessToken: token, idToken: token };
          },
        },
      },
    },
  );
});

afterAll(() => backend.close());

it('answers a query', async () => {
  const client = generateClient();
  const answer = await client.graphql({
    query: 'query Bootstrap { bootstrap { organizations { id name } } }',
  });
  expect(answer).toMatchObject({
    data: { bootstrap: { organizations: [{ id: workspaceId, name: world.workspaces[0]!.name }] } },
  });
});

it('delivers a change to a subscription', async () => {
  const client = generateClient();
  const query = `subscription OnOrgChange($orgId: ID!) {
    onOrgChange(orgId: $orgId) {
      orgId
      events { op entityType payload { __typename ... on Subgroup { name status } } }
    }
  }`;
  // The promise runs this function at once, so the subscription is under way before the wait
  // below. Only the first event counts, since a promise settles once.
  const received = new Promise((resolve, reject) => {
    const stream = client.graphql({ query, variables: { orgId: workspaceId } });
    if (!('subscribe' in stream)) throw new Error('Not a subscription');
    stream.subscribe({ next: resolve, error: reject });
  });
  // Without this wait the subgroup could be created before the backend knows of the subscription,
  // and the test would hang on an event that is never delivered.
  await backend.subscribed('OnOrgChange');
  await backend.act(world.userId, 'createSubgroup', {
    input: { organizationId: workspaceId, name: 'Night shift' },
  });
  expect(await received).toMatchObject({
    data: {
      onOrgChange: {
        orgId: workspaceId,
        events: expect.arrayContaining([
          {
            op: 'UPSERT',
            entityType: 'subgroup',
            payload: { __typename: 'Subgroup', name: 'Night shift', status: 'active' },
          },
        ]),
      },
    },
  });
});
