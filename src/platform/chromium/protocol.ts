import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import { Listeners } from '../listeners';
import type { Undo } from '../shell';

type Commands = ProtocolMapping.Commands;
type Events = { [E in keyof ProtocolMapping.Events]: ProtocolMapping.Events[E][0] };

/** One conversation with the browser: with the browser itself, or with one of its pages. */
export interface ProtocolSession {
  send<C extends keyof Commands>(
    method: C,
    ...params: Commands[C]['paramsType']
  ): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E]) => void): Undo;
}

/** The browser has ended, or the page of this conversation is gone. */
export class SessionClosedError extends Error {
  override name = 'SessionClosedError';
}

interface Pending {
  method: string;
  sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

interface IncomingMessage {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: keyof Events;
  params?: unknown;
  sessionId?: string;
}

const END_OF_MESSAGE = 0;

/** Cuts the browser's stream into its messages, which end with a NUL byte. */
export function createMessageSplitter(onMessage: (text: string) => void): (chunk: Buffer) => void {
  let begun: Buffer[] = [];
  return (chunk) => {
    let start = 0;
    for (let end = chunk.indexOf(END_OF_MESSAGE); end >= 0; end = chunk.indexOf(END_OF_MESSAGE, start)) {
      const last = chunk.subarray(start, end);
      const message = begun.length === 0 ? last : Buffer.concat([...begun, last]);
      begun = [];
      start = end + 1;
      onMessage(message.toString('utf8'));
    }
    if (start < chunk.length) begun.push(chunk.subarray(start));
  };
}

/** The DevTools protocol over the browser's pipe, shared by any number of sessions. */
export class ProtocolConnection {
  private readonly pending = new Map<number, Pending>();
  private readonly events = new Map<string | undefined, Listeners<Events>>();
  private outgoing: string[] = [];
  private lastId = 0;
  private closed = false;

  /** The conversation with the browser itself. */
  readonly browser: ProtocolSession = this.session(undefined);

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on(
      'data',
      createMessageSplitter((text) => this.receive(JSON.parse(text) as IncomingMessage)),
    );
    input.once('close', () => this.close());
    // The browser may end at any moment; its process reports that, so a failed write needs no further
    // handling.
    output.on('error', () => this.close());
    input.on('error', () => this.close());
  }

  session(sessionId: string | undefined): ProtocolSession {
    return {
      send: (method, ...params) => this.send(sessionId, method, params[0]),
      on: (event, listener) => {
        const listeners = this.events.get(sessionId) ?? new Listeners<Events>();
        this.events.set(sessionId, listeners);
        return listeners.on(event, listener);
      },
    };
  }

  /** Ends a page's conversation when the page is gone: its pending calls will get no reply. */
  endSession(sessionId: string): void {
    this.events.delete(sessionId);
    this.rejectPending((pending) => pending.sessionId === sessionId);
  }

  private send<R>(sessionId: string | undefined, method: string, params: unknown): Promise<R> {
    if (this.closed) return Promise.reject(new SessionClosedError(`${method}: the browser has ended`));
    const id = ++this.lastId;
    // One write for all messages of one turn.
    if (this.outgoing.length === 0) queueMicrotask(() => this.flush());
    this.outgoing.push(JSON.stringify({ id, method, params, sessionId }));
    return new Promise<R>((resolve, reject) => {
      this.pending.set(id, { method, sessionId, resolve, reject });
    });
  }

  private flush(): void {
    const messages = this.outgoing;
    this.outgoing = [];
    if (this.closed) return;
    this.output.cork();
    for (const message of messages) this.output.write(`${message}\0`); // joined, long ones would be copied once more
    this.output.uncork();
  }

  private receive(message: IncomingMessage): void {
    if (message.id === undefined) {
      this.events.get(message.sessionId)?.emit(message.method!, message.params as never);
      return;
    }
    const pending = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) pending?.reject(new Error(`${pending.method}: ${message.error.message}`));
    else pending?.resolve(message.result as never);
  }

  private close(): void {
    this.closed = true;
    this.rejectPending(() => true);
  }

  private rejectPending(concerned: (pending: Pending) => boolean): void {
    for (const [id, pending] of this.pending) {
      if (!concerned(pending)) continue;
      this.pending.delete(id);
      pending.reject(new SessionClosedError('The page is gone'));
    }
  }
}
