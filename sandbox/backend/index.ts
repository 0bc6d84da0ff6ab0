/**
 * A stand-in for the Zulvo backend on loopback: GraphQL over HTTP, AppSync's real-time protocol, an object store
 * for pictures and an identity provider that issues the tokens, all over one world that tests can change.
 *
 *     const backend = await createBackend();
 *     const token = backend.identity.token(backend.world.description.userId);
 *     // POST {query, variables} to backend.url with the header `authorization: <token>`;
 *     // subscribe at backend.realtimeUrl.
 *
 * Change the world as somebody else, and watch what the program makes of it:
 *
 *     await backend.act('90001234', 'createSubgroup', { input: { organizationId: 'workspace-1', name: 'New' } });
 *     await stirWorkspace(backend, 'workspace-1', { random: createRandom(1), count: 100, spare: [userId] });
 *     backend.world.workspace('workspace-1').activeRecords(); // what a copy must come to
 *     await stirContacts(backend, 'workspace-1', { random: createRandom(1), count: 100 });
 *     backend.contacts.of('workspace-1').visibleTo(userId);
 *
 * Make the way there unreliable, by the name of an operation ("*" for any):
 *
 *     const release = backend.hold('SnapshotMemberships');      // answers wait until release()
 *     backend.fail('SyncOrganization', { kind: 'answer-lost' }); // the next one; see `Failure` for the kinds
 *     const end = backend.fail('*', { kind: 'throttled' }, Infinity); // everything, until end()
 *     backend.repeat('ContactNotes');                           // an old answer once more, as from a copy that lags
 *     backend.answer('Bootstrap', () => ({ bootstrap: { organizations: [], memberships: [] } })); // its `data`
 *     backend.live.lose(1); backend.live.repeat(1); backend.live.hold();
 *     backend.answerLate(1);                                    // as late as in reality
 *     backend.dropSockets(); backend.expireTokens(); backend.setReachable(false);
 *     backend.setClockAhead(-3 * 60 * 60 * 1000);                // the program's clock is 3 hours fast
 *
 * One port serves plain and encrypted connections: for a client that insists on `https` or `wss`, replace the
 * scheme and trust `backend.certificate`.
 */
import { createDistance } from '../distance';
import { generateWorld } from '../world';
import type { World } from '../world/types';
import { ContactDirectories } from './contacts/directories';
import { publishContactChanges } from './contacts/live-changes';
import { Executor } from './executor';
import { createGraphqlEndpoint } from './graphql-endpoint';
import { createIdentityProvider, type IdentityProvider } from './identity';
import { type ListenerHandlers, listen, sendJson } from './listener';
import { publishChanges } from './live-changes';
import { mapTilePath, serveMapTile } from './map-tiles';
import { createObjectStore, objectStorePath } from './object-store';
import { operationFamilies } from './operations';
import { createPrivilegedSessions } from './privileged-sessions';
import { createRealtime, type LiveEvents } from './realtime';
import { type Answer, type Failure, type RecordedRequest, Script } from './script';
import { createSignIn, type SignInService } from './sign-in';
import { BackendWorld } from './world';

export { stirContacts } from './contacts/stir';
export type { Failure } from './script';
export { stirWorkspace } from './stir';

export interface BackendOptions {
  /** The people and data at the start; by default the generated world. */
  world?: World;
  /** Returns the current time in ms, which is used for expiry and for the times of changes. */
  clock?: () => number;
  /** How many contacts each workspace has at the start; by default in proportion to its members. */
  contactCount?: number;
  /** Default: any free port. */
  port?: number;
  /** The user pool that the tokens name. */
  userPool?: { userPoolId: string; clientId: string; region: string };
  /** Default: a connection timeout of 5 minutes, and a keep-alive message every minute. */
  realtime?: { connectionTimeoutMs: number; keepAliveMs: number };
}

export interface Backend {
  /** The GraphQL endpoint. */
  url: string;
  /** The real-time endpoint. */
  realtimeUrl: string;
  /** Where the presigned forms are posted to. */
  uploadUrl: string;
  /** The certificate, in PEM, behind the encrypted side of the same port. */
  certificate: string;
  identity: IdentityProvider;
  /** The user pool and the sign-in functions, which are served on the same port under any host name. */
  signIn: SignInService;
  /** The current workspaces. */
  world: BackendWorld;
  /** Their contacts and labels. */
  contacts: ContactDirectories;
  /** The requests and subscriptions received so far, of one operation or of all. */
  requests(operationName?: string): RecordedRequest[];
  /** Waits until the operation has been requested `count` times in total; once by default. */
  arrived(operationName: string, count?: number): Promise<void>;
  /** The names of the active subscriptions. */
  subscriptions(): string[];
  /** Waits until a subscription of that name is active, so that it gets the next event. */
  subscribed(operationName: string): Promise<void>;
  /** Runs a root field as the person with that Telegram id, bypassing the network and the script. */
  act(telegramUserId: string, field: string, args: Record<string, unknown>): Promise<unknown>;
  /** Sends a value to every subscriber of the field whose arguments match, regardless of the world's data. */
  emit(field: string, value: Record<string, unknown>): void;
  /** Makes requests take up to 0.5 s, each its own time, until the returned function is called. */
  answerLate(seed: number): () => void;
  /**
   * Replaces the answers to the operation, all or the next `times`, until the returned function is called.
   */
  answer(operationName: string, answer: Answer, times?: number): () => void;
  /** Holds the answers to the operation back until the returned function is called. */
  hold(operationName: string): () => void;
  /** Fails the next answer, or the next `times`, until the returned function is called. */
  fail(operationName: string, failure: Failure, times?: number): () => void;
  /** Repeats the previous answer in place of the next one, or of the next `times`. */
  repeat(operationName: string, times?: number): () => void;
  /** Events on their way to the subscribers. */
  live: LiveEvents;
  /** Breaks every WebSocket. */
  dropSockets(): void;
  /** Makes every token issued so far count as expired. */
  expireTokens(): void;
  /** Sets the clock of every service here this many ms ahead of the caller's; negative for behind. */
  setClockAhead(ms: number): void;
  /** Makes the backend unreachable, or reachable again. */
  setReachable(reachable: boolean): void;
  close(): Promise<void>;
}

const graphqlPath = '/graphql';
/** AppSync's path for custom host names; for its own, the real-time endpoint has another host. */
const realtimePath = `${graphqlPath}/realtime`;
const sandboxPool = {
  userPoolId: 'eu-central-1_sandbox',
  clientId: 'sandbox-client',
  region: 'eu-central-1',
};
const appSyncRealtime = { connectionTimeoutMs: 300_000, keepAliveMs: 60_000 };

export async function createBackend(options: BackendOptions = {}): Promise<Backend> {
  let clockAheadMs = 0;
  const clock = () => (options.clock ?? Date.now)() + clockAheadMs;
  const description = options.world ?? generateWorld({ nowMs: clock() });
  const world = new BackendWorld(description, clock);
  const pool = { world: description, clock, ...(options.userPool ?? sandboxPool) };
  const identity = createIdentityProvider(pool);
  const signIn = createSignIn(identity, pool);
  const objectStore = createObjectStore(clock);
  const privilegedSessions = createPrivilegedSessions(clock, () => world.newId('session'));
  const contacts = new ContactDirectories(world, clock, options.contactCount);
  const services = {
    world,
    contacts,
    clock,
    objectStore,
    privilegedSessions,
    accounts: signIn.service.accounts,
  };
  const executor = new Executor(operationFamilies(services));
  const script = new Script();
  const distance = createDistance();
  const parts = { executor, identity, script, clock, distance };
  const graphql = createGraphqlEndpoint(parts);
  const realtime = createRealtime(parts, options.realtime ?? appSyncRealtime);
  const stopPublishing = publishChanges(world, realtime);
  const stopPublishingContacts = publishContactChanges(contacts, realtime);
  /** The handler for each path prefix. */
  const routes: [path: string, handle: ListenerHandlers['request']][] = [
    [graphqlPath, graphql],
    [objectStorePath, objectStore.handle],
    ['/start/', signIn.endpoints.start],
    ['/check/', signIn.endpoints.check],
  ];
  const listener = await listen(
    {
      async request(request, response) {
        await distance.cross();
        if (request.url === '/') return signIn.endpoints.userPool(request, response);
        if (mapTilePath.test(request.url ?? '')) return serveMapTile(request, response);
        const route = routes.find(([path]) => request.url?.startsWith(path));
        if (!route) return sendJson(response, 404, { message: 'Not Found' });
        await route[1](request, response);
      },
      upgrade(request, socket, head) {
        const { pathname } = new URL(request.url ?? '/', 'http://localhost');
        if (pathname === realtimePath) realtime.upgrade(request, socket, head);
        else socket.end('HTTP/1.1 400 Bad Request\r\nconnection: close\r\ncontent-length: 0\r\n\r\n');
      },
    },
    options.port ?? 0,
  );
  const host = `127.0.0.1:${listener.port}`;
  objectStore.origin = `https://${host}`;

  return {
    url: `http://${host}${graphqlPath}`,
    realtimeUrl: `ws://${host}${realtimePath}`,
    uploadUrl: `${objectStore.origin}${objectStorePath}`,
    certificate: listener.certificate,
    identity,
    signIn: signIn.service,
    world,
    contacts,
    requests: (operationName) => script.named(operationName),
    arrived: (operationName, count = 1) => script.arrived(operationName, count),
    subscriptions: realtime.subscriptions,
    subscribed: realtime.subscribed,
    act: (telegramUserId, field, args) =>
      executor.call(field, args, {
        viewer: { subject: '', telegramUserId, authenticatedAtMs: clock() },
      }),
    emit: realtime.emit,
    answerLate: (seed) => distance.far(seed, 75, 250), // there, and back again
    answer: (operationName, answer, times = Number.POSITIVE_INFINITY) =>
      script.answer(operationName, answer, times),
    hold: (operationName) => script.hold(operationName),
    fail: (operationName, failure, times = 1) => script.fail(operationName, failure, times),
    repeat: (operationName, times = 1) => script.repeat(operationName, times),
    live: realtime.live,
    dropSockets: realtime.dropSockets,
    expireTokens: identity.expireTokens,
    setClockAhead(ms) {
      clockAheadMs = ms;
    },
    setReachable: listener.setReachable,
    async close() {
      stopPublishing();
      stopPublishingContacts();
      script.releaseAll();
      signIn.close();
      realtime.close();
      await listener.close();
    },
  };
}
