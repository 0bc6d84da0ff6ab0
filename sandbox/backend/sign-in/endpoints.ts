/*
 * Turns HTTP requests into calls of named operations, for the user pool and for the sign-in
 * functions. Both factories hand a dialect to one shared handler, which reads and records the
 * request, waits while the script holds it, takes a scripted failure and then runs the operation.
 * A thrown SignInRefusal becomes an error body in the dialect's own shape. Accounts and sessions
 * are reached through the arguments; nothing is stored here.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { parseRecord } from '../../../src/shared/records';
import type { RequestScript } from '../../script';
import { type ListenerHandlers, readBody, sendJson } from '../listener';
import type { FunctionOperations } from './functions';
import { SignInRefusal } from './refusal';
import type { Sessions } from './sessions';
import type { PoolOperations } from './user-pool';

/** One recorded request. */
export interface SignInRequest {
  /** The pool's operation, such as `InitiateAuth`, or a function's, such as `signup`, `detect` or `status`. */
  name: string;
  input: Record<string, unknown>;
}

/**
 * A refusal with the pool's exception or the function's code, or a connection that
 * breaks before or after the request is handled.
 */
export type SignInFailure = { code: string; message?: string; status?: number } | 'unreached' | 'answer-lost';

export type SignInScript = RequestScript<SignInRequest, SignInFailure>;

const PROTOCOL_VERSION = '2';

/** How one kind of endpoint parses a request and formats a refusal. */
interface Dialect {
  read(request: IncomingMessage): Promise<SignInRequest>;
  answer(asked: SignInRequest, request: IncomingMessage): object;
  refusalBody(refusal: SignInRefusal): object;
}

export function userPoolEndpoint(script: SignInScript, clientId: string, operations: PoolOperations) {
  return endpoint(script, {
    read: async (request) => ({
      name: String(request.headers['x-amz-target']).split('.').at(-1) ?? '',
      input: await bodyOf(request),
    }),
    answer({ name, input }) {
      // Accepts own properties only: a name such as `toString` would otherwise be found on the
      // object's prototype and called.
      if (!Object.hasOwn(operations, name)) throw new SignInRefusal('UnknownOperationException');
      if ('ClientId' in input && input.ClientId !== clientId) {
        throw new SignInRefusal(
          'ResourceNotFoundException',
          `User pool client ${input.ClientId} does not exist.`,
        );
      }
      return operations[name]!(input);
    },
    refusalBody: ({ code, message }) => ({ __type: code, message }),
  });
}

export function functionEndpoint(script: SignInScript, sessions: Sessions, operations: FunctionOperations) {
  const bearerOf = ({ headers }: IncomingMessage) => {
    try {
      return sessions.bearerOf(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '');
    } catch (error) {
      // A missing or malformed header reaches the sessions as an empty token; whatever error they
      // throw becomes a 401 here.
      throw new SignInRefusal('sign_in_required', (error as Error).message, 401);
    }
  };
  return endpoint(script, {
    async read(request) {
      const query = new URL(request.url ?? '', 'https://localhost').searchParams;
      const input = request.method === 'POST' ? await bodyOf(request) : Object.fromEntries(query);
      return { name: String(input.operation ?? input.flowType), input };
    },
    answer({ name, input }, request) {
      // Compared as strings, so the query's "2" and a JSON number 2 both pass. An unknown
      // operation gets the same code as a wrong version.
      if (String(input.version) !== PROTOCOL_VERSION || !Object.hasOwn(operations, name)) {
        throw new SignInRefusal('update_required');
      }
      // The token is looked up when an operation calls `bearer`, so `signup` and `detect` work
      // without one.
      return operations[name]!({ input, bearer: () => bearerOf(request) });
    },
    refusalBody: ({ code }) => ({ error: code }),
  });
}

function endpoint(script: SignInScript, dialect: Dialect): ListenerHandlers['request'] {
  const outcomeOf = (asked: SignInRequest, request: IncomingMessage, failure?: SignInFailure) => {
    try {
      // A scripted refusal is thrown before the operation runs, so it changes no account, and it
      // is formatted like a real one.
      if (typeof failure === 'object') throw new SignInRefusal(failure.code, failure.message, failure.status);
      return { status: 200, body: dialect.answer(asked, request) };
    } catch (error) {
      if (error instanceof SignInRefusal) return { status: error.status, body: dialect.refusalBody(error) };
      throw error;
    }
  };
  return async (request, response) => {
    allowAnyOrigin(request, response);
    // Preflights end here, so they are neither recorded nor use up a scripted failure.
    if (request.method === 'OPTIONS') return void response.writeHead(204).end();
    const asked = await dialect.read(request);
    // Recording comes first, so a held request already counts as received; the failure is taken
    // after the wait, so one added during the hold still applies.
    script.record(asked);
    await script.released(asked.name);
    const failure = script.take(asked.name);
    if (failure === 'unreached') return breakOff(response);
    const { status, body } = outcomeOf(asked, request, failure);
    // The operation has already run, so its changes stay although the client gets no usable
    // answer.
    if (failure === 'answer-lost') return breakOff(response);
    sendJson(response, status, body);
  };
}

/** Sends a malformed answer, because browsers silently repeat a request whose connection is just closed. */
function breakOff({ socket }: ServerResponse): void {
  socket?.end('HTTP/1.1 200 OK\r\ncontent-length: 1\r\ncontent-length: 2\r\n\r\n');
}

/** The page is a file, so its requests come from the origin "null". */
function allowAnyOrigin({ headers }: IncomingMessage, response: ServerResponse): void {
  response.setHeader('access-control-allow-origin', '*');
  response.setHeader('access-control-allow-methods', 'GET, POST');
  // Echoes what the preflight asks for, because a wildcard wouldn't cover `authorization`.
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '');
}

const bodyOf = async (request: IncomingMessage) => parseRecord((await readBody(request)).toString()) ?? {};
