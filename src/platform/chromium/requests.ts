import { readFile } from 'node:fs/promises';
import { dirname, extname, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import { logEvent, logFailure } from '../../shared/log-record';
import type { SchemeResponse } from '../shell';
import { type ProtocolSession, SessionClosedError } from './protocol';
import { aliasOf, type SessionRules } from './session-rules';

/** A medium is sent in pieces of this size; the page asks for the next one when it needs it. */
const RANGE_LIMIT_BYTES = 512 * 1024;
/** A body requested without a range crosses the pipe in one message; the browser would drop a longer one. */
const WHOLE_LIMIT_BYTES = 64 * 1024 * 1024;

const contentTypes: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export interface PageRequests {
  /** The HTML file of the window. */
  pagePath: string;
  isMainFrame(frameId: string): boolean;
  mayNavigate(url: string): boolean;
}

/**
 * Decides on a page's requests and serves them: its own files, the program's schemes, and navigation. A page
 * reads nothing from the disk but the files beside it.
 */
export class RequestGate {
  constructor(
    private readonly session: ProtocolSession,
    private readonly rules: SessionRules,
    private readonly page: PageRequests,
  ) {
    session.on('Fetch.requestPaused', (paused) => {
      this.decide(paused).catch((error: unknown) => {
        if (error instanceof SessionClosedError || isForgotten(error)) return;
        console.error(`The request for ${paused.request.url} failed`, error);
        logFailure('window.request_failed', error);
        this.refuse(paused, 'Failed').catch(() => {}); // the page has dropped the request meanwhile
      });
    });
  }

  /** To be called before the page is asked for. */
  open(): Promise<void> {
    const own = this.rules.ownSchemes.flatMap((scheme) => [`${scheme}:*`, `${aliasOf(scheme)}*`]);
    return this.session.send('Fetch.enable', {
      patterns: [
        { urlPattern: 'file:*' },
        ...own.map((urlPattern) => ({ urlPattern })),
        { urlPattern: '*', resourceType: 'Document' },
      ],
    });
  }

  private async decide(paused: Protocol.Fetch.RequestPausedEvent): Promise<unknown> {
    const { url, headers } = paused.request;
    const scheme = this.rules.ownSchemes.find(
      (name) => url.startsWith(`${name}:`) || url.startsWith(aliasOf(name)),
    );
    if (scheme) return this.serveScheme(scheme, paused);

    const path = url.startsWith('file:') ? filePath(url) : null;
    const isOwnFile = path?.startsWith(dirname(this.page.pagePath) + sep) ?? false;
    if (paused.resourceType === 'Document') {
      if (path === this.page.pagePath) return this.serveFile(paused, path);
      if (this.page.isMainFrame(paused.frameId)) {
        return this.page.mayNavigate(url) ? this.proceed(paused) : this.refuse(paused, 'Aborted');
      }
      if (isOwnFile) return this.serveFile(paused, path!);
      return url.startsWith('file:') ? this.refuse(paused, 'AccessDenied') : this.proceed(paused);
    }
    if (!isOwnFile) return this.refuse(paused, 'AccessDenied');
    // The browser reads plain files by itself, and quickly. It loads modules only from a server, so we serve
    // them.
    return 'Origin' in headers ? this.serveFile(paused, path!) : this.proceed(paused);
  }

  private async serveFile(paused: Protocol.Fetch.RequestPausedEvent, path: string): Promise<unknown> {
    let content: Buffer;
    try {
      content = await readFile(path);
    } catch {
      return this.proceed(paused); // the browser reports what is wrong with the file
    }
    const headers = { 'Content-Type': [contentTypes[extname(path).toLowerCase()] ?? 'text/plain'] };
    return this.session.send('Fetch.fulfillRequest', {
      requestId: paused.requestId,
      responseCode: 200,
      responseHeaders: headerList(
        paused.resourceType === 'Document'
          ? this.rules.documentHeaders(headers)
          : { ...headers, 'Access-Control-Allow-Origin': ['*'] },
      ),
      body: content.toString('base64'),
    });
  }

  private async serveScheme(scheme: string, paused: Protocol.Fetch.RequestPausedEvent): Promise<unknown> {
    const { requestId, request, resourceType } = paused;
    const alias = aliasOf(scheme);
    const isAlias = request.url.startsWith(alias);
    if (!isAlias && resourceType === 'Media') {
      const location = alias + request.url.slice(`${scheme}://`.length);
      return this.session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 307,
        responseHeaders: headerList({ Location: [location] }),
      });
    }
    const handler = this.rules.handlerOf(scheme);
    if (!handler || resourceType === 'Document') return this.refuse(paused, 'AccessDenied');
    if (request.method === 'OPTIONS') {
      // The browser asks before it sends a header that is not plain, such as a range from the end.
      return this.session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 204,
        responseHeaders: headerList({
          'Access-Control-Allow-Origin': ['*'],
          'Access-Control-Allow-Headers': ['Range'],
        }),
      });
    }

    const headers = Object.fromEntries(
      Object.entries(request.headers).map(([name, value]) => [name.toLowerCase(), value]),
    );
    if (headers.range) headers.range = limitRange(headers.range);
    const response = await handler({
      url: isAlias ? `${scheme}://${request.url.slice(alias.length)}` : request.url,
      method: request.method,
      headers,
    });
    const body = await readBody(response.body);
    if (!body) {
      console.error(`${scheme}: an answer of more than ${WHOLE_LIMIT_BYTES} bytes cannot be shown whole`);
      logEvent('error', 'window.answer_too_large');
      return this.refuse(paused, 'Failed');
    }
    return this.session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: response.status,
      responseHeaders: headerList({
        'Access-Control-Allow-Origin': ['*'],
        'Access-Control-Expose-Headers': ['*'],
        ...Object.fromEntries(Object.entries(response.headers).map(([name, value]) => [name, [value]])),
      }),
      body: body.toString('base64'),
    });
  }

  private proceed({ requestId }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    return this.session.send('Fetch.continueRequest', { requestId });
  }

  private refuse(
    { requestId }: Protocol.Fetch.RequestPausedEvent,
    errorReason: Protocol.Network.ErrorReason,
  ): Promise<void> {
    return this.session.send('Fetch.failRequest', { requestId, errorReason });
  }
}

/**
 * Cuts an open or long range to one piece. A client that asks for a range has to check which one it gets,
 * so the handler reads no more than is sent.
 */
export function limitRange(range: string): string {
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(range.trim()) ?? [];
  if (start === undefined) return range;
  const last = Number(start) + RANGE_LIMIT_BYTES - 1;
  return `bytes=${start}-${end ? Math.min(Number(end), last) : last}`;
}

/** The whole body; null when it is too long for that. */
async function readBody(body: SchemeResponse['body']): Promise<Buffer | null> {
  if (body === null) return Buffer.alloc(0);
  if (typeof body === 'string') return Buffer.from(body);
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of body as Readable) {
    chunks.push(Buffer.from(chunk as Uint8Array));
    length += chunks.at(-1)!.length;
    if (length > WHOLE_LIMIT_BYTES) return null; // leaving the loop destroys the stream
  }
  return Buffer.concat(chunks, length);
}

/** The path of a file address on this machine; null for every other one. */
function filePath(url: string): string | null {
  try {
    const parsed = new URL(url);
    return parsed.host === '' ? fileURLToPath(parsed) : null;
  } catch {
    return null; // an address with an escaped slash, for one
  }
}

const headerList = (headers: Record<string, string[]>) =>
  Object.entries(headers).flatMap(([name, values]) => values.map((value) => ({ name, value })));

/** The browser has dropped the request, for example because the user left the chat with the picture. */
const isForgotten = (error: unknown) => error instanceof Error && error.message.includes('InterceptionId');
