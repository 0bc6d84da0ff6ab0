/*
 * Answers GraphQL requests over HTTP, from the raw body to the response. The document is prepared
 * first, then the token is checked and the request recorded, and only after that can the script
 * supply an answer or let the executor produce one. Malformed requests and refused tokens end
 * early with an HTTP error, whereas faults in the document and errors of an operation travel
 * inside an ordinary 200 response.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Distance } from '../distance';
import type { Executor, PreparedDocument, WireResult } from './executor';
import { type IdentityProvider, TokenRefusal, type Viewer } from './identity';
import { readBody, sendJson } from './listener';
import type { LinkedViewer } from './operations/family';
import type { RecordedRequest, Script } from './script';

/**
 * The real-time endpoint is given the same objects, so both sides share one script, one clock and
 * one distance.
 */
interface Parts {
  executor: Executor;
  identity: IdentityProvider;
  script: Script;
  clock: () => number;
  distance: Distance;
}

/** GraphQL over HTTP like AppSync's: a POST of {query, variables} with the bare token as authorization. */
export function createGraphqlEndpoint({ executor, identity, script, clock, distance }: Parts) {
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (request.method !== 'POST') return sendJson(response, 404, { message: 'Not Found' });
    const body = parseBody(await readBody(request));
    const document = body && prepare(executor, body.query);
    if (!body || !document) {
      return sendError(response, 400, 'MalformedHttpRequestException', 'Unable to parse GraphQL query.');
    }
    const viewer = identify(identity, request.headers.authorization);
    const recorded: RecordedRequest = {
      operationName: document.name,
      variables: body.variables,
      viewerId: viewer instanceof TokenRefusal ? null : viewer.telegramUserId,
      atMs: clock(),
    };
    // Recorded before a bad token is turned away, so a request that ends in 401 still counts, with
    // a null viewerId. Malformed requests never get this far.
    script.record(recorded);
    if (viewer instanceof TokenRefusal) {
      return sendError(response, 401, 'UnauthorizedException', viewer.message);
    }
    // The operation is passed as a function and has not run yet, which lets the script put another
    // answer in its place.
    const answer = await script.play(document, recorded, () => answerFor(executor, document, body, viewer));
    await distance.cross(); // live events may overtake the answer
    // A WireResult has `data` even when that is null; the other answers are told apart by `kind`.
    if ('data' in answer) return sendJson(response, 200, answer);
    if (answer.kind === 'http') {
      response.writeHead(answer.status, { 'content-type': 'text/html' });
      response.end(answer.body ?? `<html><body><h1>${answer.status}</h1></body></html>`);
      return;
    }
    if (answer.kind === 'throttled') {
      return sendError(response, 429, 'TooManyRequestsException', 'Too many requests');
    }
    // Any remaining kind gets no response at all: the client just sees its connection break.
    request.socket.destroy();
  };
}

async function answerFor(
  executor: Executor,
  document: PreparedDocument,
  body: GraphqlBody,
  viewer: Viewer,
): Promise<WireResult> {
  // Faults come first, so an unlinked viewer who sends an invalid document gets the validation
  // errors, not `notLinked`.
  if (document.faults.length > 0) return { data: null, errors: document.faults };
  if (!isLinked(viewer)) return { data: null, errors: [notLinked] };
  return executor.run(document, body.variables, { viewer });
}

interface GraphqlBody {
  query: string;
  variables: Record<string, unknown>;
}

function parseBody(bytes: Buffer): GraphqlBody | undefined {
  try {
    // A body of `null` is valid JSON but cannot be destructured; that error lands in the catch
    // below, like a syntax error.
    const { query, variables } = JSON.parse(bytes.toString()) as Partial<GraphqlBody>;
    return typeof query === 'string' ? { query, variables: variables ?? {} } : undefined;
  } catch {
    return undefined; // answered as a malformed request
  }
}

function prepare(executor: Executor, query: string): PreparedDocument | undefined {
  try {
    return executor.prepare(query);
  } catch {
    return undefined; // answered as a malformed request
  }
}

/** The sender, or why the token is refused. */
export function identify(identity: IdentityProvider, token: string | undefined): Viewer | TokenRefusal {
  if (!token) return new TokenRefusal('Valid authorization header not provided.');
  try {
    return identity.verify(token);
  } catch (error) {
    // Only a refusal becomes a return value; any other error is passed on to the caller.
    if (error instanceof TokenRefusal) return error;
    throw error;
  }
}

export function isLinked(viewer: Viewer): viewer is LinkedViewer {
  return viewer.telegramUserId !== null;
}

/** The answer to an account that is not linked to a Telegram account. */
export const notLinked = {
  message: 'Permission denied: link a Telegram account first',
  errorType: 'ForbiddenError',
  errorInfo: { reason: 'TELEGRAM_LINK_REQUIRED' },
  path: null,
  locations: null,
  data: null,
};

function sendError(response: ServerResponse, status: number, errorType: string, message: string): void {
  // Must precede sendJson, because headers cannot be added once the response has been sent.
  response.setHeader('x-amzn-errortype', errorType);
  sendJson(response, status, { errors: [{ errorType, message }] });
}
