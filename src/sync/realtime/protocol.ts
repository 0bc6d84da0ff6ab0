import { parseRecord } from '../../shared/records';
import type { GraphqlError } from '../graphql/request-error';

// The messages of AppSync's real-time protocol, each one JSON text frame.

export const realtimeSubprotocol = 'graphql-ws';

export interface ServerMessage {
  type?: string;
  /** The subscription's; absent for messages about the connection. */
  id?: string;
  payload?: {
    connectionTimeoutMs?: unknown;
    data?: Record<string, unknown>;
    errors?: GraphqlError | GraphqlError[];
  };
}

/** In the host names that AppSync gives out itself; under any other the real-time endpoint has a path of its own. */
const STANDARD_HOST_PART = '.appsync-api.';

/** The address that a connection is opened at. It carries the token: it is never logged or reported. */
export function buildRealtimeUrl(endpoint: string, idToken: string): string {
  const url = new URL(endpoint);
  const { host } = url;
  // A plain address is only ever one of this machine.
  url.protocol = url.protocol === 'http:' ? 'ws:' : 'wss:';
  if (host.includes(STANDARD_HOST_PART))
    url.host = host.replace(STANDARD_HOST_PART, '.appsync-realtime-api.');
  else url.pathname += '/realtime';
  url.searchParams.set('header', base64Json({ host, Authorization: idToken }));
  url.searchParams.set('payload', base64Json({}));
  return url.href;
}

function base64Json(value: unknown): string {
  return Buffer.from(JSON.stringify(value)).toString('base64');
}

export function randomSubscriptionId(nowMs: number): string {
  return Math.random().toString(16).slice(2) + nowMs.toString(16);
}

/** A frame as a message; null for anything else. */
export function parseServerMessage(data: unknown, isBinary: boolean): ServerMessage | null {
  return isBinary ? null : (parseRecord(String(data)) as ServerMessage | null);
}

export function startMessage(
  id: string,
  {
    endpoint,
    idToken,
    query,
    variables,
  }: {
    endpoint: string;
    idToken: string;
    query: string;
    variables: Record<string, unknown>;
  },
): string {
  return JSON.stringify({
    id,
    type: 'start',
    payload: {
      data: JSON.stringify({ query, variables }),
      extensions: { authorization: { host: new URL(endpoint).host, Authorization: idToken } },
    },
  });
}
