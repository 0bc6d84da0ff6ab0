import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { createGate, createSignal } from '../signals';
import {
  type Executor,
  type PreparedDocument,
  refusedResult,
  type WireError,
  type WireResult,
} from './executor';
import { identify, isLinked, notLinked } from './graphql-endpoint';
import { type IdentityProvider, TokenRefusal } from './identity';
import type { LinkedViewer } from './operations/family';
import type { RecordedRequest, Script } from './script';

export interface RealtimeOptions {
  /** The connection timeout that is announced to the client, in ms. */
  connectionTimeoutMs: number;
  /** Time between two keep-alive messages, in ms; 0 sends none. */
  keepAliveMs: number;
}

/** Lets tests delay, drop and repeat the events to the subscribers. */
export interface LiveEvents {
  /** Holds all events until the returned function is called; then they arrive in order. */
  hold(): () => void;
  /** The next `count` messages never arrive, until the returned function is called. */
  lose(count: number): () => void;
  /** The next `count` messages arrive twice. */
  repeat(count: number): void;
}

/** One subscription of a client. */
export interface Subscriber {
  viewer: LinkedViewer;
  /** The field's arguments. */
  args: Record<string, unknown>;
  /** Sends a value of the field, in the selection that the subscriber asked for. */
  send(value: Record<string, unknown>): void;
  /** Ends the subscription after everything that was sent before. */
  end(): void;
}

export interface Realtime {
  /** Sends a value to every subscriber of the field whose arguments match, regardless of the world's data. */
  emit(field: string, value: Record<string, unknown>): void;
  live: LiveEvents;
  subscribers(field: string): Subscriber[];
  /** The operation names of the active subscriptions. */
  subscriptions(): string[];
  /** Waits until a subscription of that name is active. */
  subscribed(operationName: string): Promise<void>;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Breaks every connection without a closing handshake. */
  dropSockets(): void;
  close(): void;
}

interface Parts {
  executor: Executor;
  identity: IdentityProvider;
  script: Script;
  clock: () => number;
}

interface Subscription {
  id: string;
  socket: WebSocket;
  document: PreparedDocument;
  variables: Record<string, unknown>;
  args: Record<string, unknown>;
  viewer: LinkedViewer;
}

const protocol = 'graphql-ws';
/** The subprotocol that carries the authorization, for clients that don't send it in the URL. */
const headerProtocol = 'header-';
const POLICY_VIOLATION = 1008;

/** AppSync's real-time protocol: one WebSocket, any number of subscriptions, each authorized on its own. */
export function createRealtime(parts: Parts, options: RealtimeOptions): Realtime {
  const { executor, identity, script, clock } = parts;
  const server = new WebSocketServer({
    noServer: true,
    handleProtocols: (protocols) => (protocols.has(protocol) ? protocol : false),
  });
  const subscriptions = new Set<Subscription>();
  const subscribed = createSignal();
  const deliveries = createDeliveries(executor);

  function accept(socket: WebSocket, request: IncomingMessage): void {
    const refusal = refuseConnection(request, identity);
    let keepAlive: NodeJS.Timeout | undefined;
    socket.on('error', () => {}); // a broken connection also closes
    socket.on('close', () => {
      clearInterval(keepAlive);
      for (const subscription of subscriptions) {
        if (subscription.socket === socket) subscriptions.delete(subscription);
      }
    });
    socket.on('message', (data) => {
      const message = parseMessage(String(data));
      switch (message?.type) {
        case 'connection_init':
          if (refusal) {
            send(socket, { type: 'connection_error', payload: { errors: [refusal] } });
            socket.close(POLICY_VIOLATION);
            return;
          }
          send(socket, {
            type: 'connection_ack',
            payload: { connectionTimeoutMs: options.connectionTimeoutMs },
          });
          send(socket, { type: 'ka' });
          if (options.keepAliveMs > 0 && !keepAlive) {
            keepAlive = setInterval(() => send(socket, { type: 'ka' }), options.keepAliveMs);
          }
          return;
        case 'start':
          if (!refusal) void start(socket, message);
          return;
        case 'stop':
          end(message.id ?? '', socket);
          return;
        default:
          send(socket, {
            type: 'error',
            id: message?.id,
            payload: { errors: [{ errorType: 'UnsupportedOperation', message: 'unknown message' }] },
          });
      }
    });
  }

  async function start(socket: WebSocket, message: ClientMessage): Promise<void> {
    const id = message.id ?? '';
    const refuse = (error: Partial<WireError>) => {
      send(socket, { type: 'error', id, payload: { errors: [error] } });
    };
    const request = parseStart(message, executor);
    if (!request || id === '') return refuse({ errorType: 'BadRequestException', message: 'Invalid start' });
    const { document } = request;
    const viewer = identify(identity, request.token);
    const recorded: RecordedRequest = {
      operationName: document.name,
      variables: request.variables,
      viewerId: viewer instanceof TokenRefusal ? null : viewer.telegramUserId,
      atMs: clock(),
    };
    script.record(recorded);
    if (viewer instanceof TokenRefusal) {
      return refuse({ errorType: 'UnauthorizedException', message: viewer.message });
    }
    if (!isLinked(viewer)) return refuse(notLinked);
    const fault = document.faults[0];
    if (fault) return refuse(fault);
    let args: Record<string, unknown> = {};
    let admission: WireResult = { data: {} };
    try {
      args = executor.admit(document, request.variables, { viewer });
    } catch (error) {
      admission = refusedResult(document, error);
    }
    const outcome = await script.play(document, recorded, async () => admission);
    if (!('data' in outcome)) return socket.terminate();
    if (outcome.errors) return refuse(outcome.errors[0]!);
    if (socket.readyState !== socket.OPEN) return;
    subscriptions.add({ id, socket, document, variables: request.variables, args, viewer });
    send(socket, { type: 'start_ack', id });
    subscribed.tell();
  }

  function end(id: string, socket: WebSocket): void {
    for (const subscription of subscriptions) {
      if (subscription.id !== id || subscription.socket !== socket) continue;
      subscriptions.delete(subscription);
      send(socket, { type: 'complete', id });
    }
  }

  function subscribers(field: string): Subscriber[] {
    const listening = [...subscriptions].filter((subscription) => subscription.document.field === field);
    return listening.map((subscription) => ({
      viewer: subscription.viewer,
      args: subscription.args,
      send: (value) => deliveries.send(subscription, value),
      end() {
        subscriptions.delete(subscription);
        deliveries.complete(subscription);
      },
    }));
  }

  function emit(field: string, value: Record<string, unknown>): void {
    for (const { args, send } of subscribers(field)) {
      const fits = Object.entries(args).every(([name, wanted]) => !(name in value) || value[name] === wanted);
      if (fits) send(value);
    }
  }

  const subscriptionNames = () => [...subscriptions].map((subscription) => subscription.document.name);
  const dropSockets = () => {
    for (const socket of server.clients) socket.terminate();
  };
  return {
    emit,
    live: { hold: deliveries.hold, lose: deliveries.lose, repeat: deliveries.repeat },
    subscribers,
    subscriptions: subscriptionNames,
    async subscribed(operationName) {
      while (!subscriptionNames().includes(operationName)) await subscribed.next();
    },
    upgrade(request, socket, head) {
      server.handleUpgrade(request, socket, head, (client) => accept(client, request));
    },
    dropSockets,
    close() {
      dropSockets();
      server.close();
    },
  };
}

/** Sends events in the order in which they happened, even when some take longer to resolve. */
function createDeliveries(executor: Executor) {
  let queue: Promise<unknown> = Promise.resolve();
  let toLose = 0;
  let toRepeat = 0;
  const enqueue = (work: () => unknown) => {
    queue = queue.then(work);
  };
  return {
    send(subscription: Subscription, value: unknown): void {
      enqueue(async () => {
        if (toLose > 0) {
          toLose -= 1;
          return;
        }
        const { id, socket, document, variables } = subscription;
        const payload = await executor.select(document, variables, value);
        send(socket, { type: 'data', id, payload });
        if (toRepeat > 0) {
          toRepeat -= 1;
          send(socket, { type: 'data', id, payload });
        }
      });
    },
    complete({ id, socket }: Subscription): void {
      enqueue(() => send(socket, { type: 'complete', id }));
    },
    hold(): () => void {
      const gate = createGate();
      enqueue(() => gate.opened);
      return gate.open;
    },
    lose(count: number): () => void {
      toLose += count;
      return () => {
        toLose = 0;
      };
    },
    repeat(count: number): void {
      toRepeat += count;
    },
  };
}

interface ClientMessage {
  type: string;
  id?: string;
  payload?: { data?: string; extensions?: { authorization?: Record<string, string> } };
}

function parseMessage(text: string): ClientMessage | undefined {
  try {
    return JSON.parse(text) as ClientMessage;
  } catch {
    return undefined; // answered as an unknown message
  }
}

function parseStart(message: ClientMessage, executor: Executor) {
  const authorization = message.payload?.extensions?.authorization;
  try {
    const { query, variables } = JSON.parse(message.payload?.data ?? '') as {
      query: string;
      variables?: Record<string, unknown>;
    };
    const document = executor.prepare(query);
    return { document, variables: variables ?? {}, token: authorization?.Authorization };
  } catch {
    return undefined; // answered as an invalid start
  }
}

/** The error for a connection without a valid authorization, if any. */
function refuseConnection(request: IncomingMessage, identity: IdentityProvider) {
  const offered = (request.headers['sec-websocket-protocol'] ?? '').split(',').map((name) => name.trim());
  const inProtocol = offered.find((name) => name.startsWith(headerProtocol))?.slice(headerProtocol.length);
  const address = new URL(request.url ?? '/', 'http://localhost');
  const header = parseHeader(inProtocol ?? address.searchParams.get('header') ?? '');
  if (!offered.includes(protocol)) return { errorType: 'NoProtocolError', errorCode: 400 };
  if (!header?.host) {
    return { errorType: 'BadRequestException', errorCode: 400, message: 'Required headers are missing.' };
  }
  const viewer = identify(identity, header.Authorization);
  if (!(viewer instanceof TokenRefusal)) return undefined;
  return { errorType: 'UnauthorizedException', errorCode: 401, message: viewer.message };
}

function parseHeader(encoded: string): Record<string, string> | undefined {
  try {
    // Node.js reads both alphabets of base64 here, with or without padding.
    return JSON.parse(Buffer.from(encoded, 'base64').toString()) as Record<string, string>;
  } catch {
    return undefined; // refused as missing
  }
}

function send(socket: WebSocket, message: Record<string, unknown>): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
}
