/** One end of the connection between the program and the process that simulates its environment. */
export interface Link {
  /** Calls the other end; rejects with its error. */
  call(method: string, ...args: unknown[]): Promise<unknown>;
  /** Answers the other end's calls. */
  serve(method: string, handler: (...args: never[]) => unknown): void;
  /** Sends an event to the other end. */
  emit(event: string, payload?: unknown): void;
  /**
   * Adds to the listeners of the event, which run in the order they were added; `serve` instead
   * replaces the earlier handler.
   */
  on(event: string, listener: (payload: never) => void): void;
  /** Calls the listener when the other end has disconnected. */
  onClosed(listener: () => void): void;
}

interface Channel {
  send(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  onClosed(listener: () => void): void;
}

type Message =
  | { kind: 'call'; id: number; method: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; failure: { message: string; code?: unknown } }
  | { kind: 'event'; event: string; payload: unknown };

/**
 * Both ends run this code over their own channel. A call travels with an id, the other end's
 * `answer` sends back a message with the same id, and that settles the promise kept in `waiting`.
 * Events carry no id and get no reply.
 */
export function createLink(channel: Channel): Link {
  const handlers = new Map<string, (...args: never[]) => unknown>();
  const listeners = new Map<string, Array<(payload: never) => void>>();
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  // Each end counts for itself: an answer only goes to the end that asked, so equal ids on both
  // sides don't clash.
  let lastId = 0;
  let closed = false;

  const answer = async ({ id, method, args }: Extract<Message, { kind: 'call' }>) => {
    let message: Message;
    try {
      const handler = handlers.get(method);
      // Thrown inside the `try`, so the caller gets a rejection rather than waiting forever.
      if (!handler) throw new Error(`Nobody serves ${method}`);
      message = { kind: 'answer', id, value: await handler(...(args as never[])) };
    } catch (error) {
      // Only the message and code cross the link; the error's class and stack stay here.
      const { message: text, code } = error as { message?: string; code?: unknown };
      message = { kind: 'failure', id, failure: { message: text ?? String(error), code } };
    }
    // The other end may have gone while the handler was running; its result is then dropped.
    if (!closed) channel.send(message);
  };

  channel.onMessage((received) => {
    const message = received as Message;
    if (message.kind === 'call') void answer(message);
    else if (message.kind === 'event') {
      for (const listener of listeners.get(message.event) ?? []) listener(message.payload as never);
    } else {
      const asked = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.kind === 'answer') asked?.resolve(message.value);
      else asked?.reject(Object.assign(new Error(message.failure.message), { code: message.failure.code }));
    }
  });
  channel.onClosed(() => {
    closed = true;
    // No answer can come any more, so open calls would otherwise never settle.
    for (const { reject } of waiting.values()) reject(new Error('The other end is gone'));
    waiting.clear();
  });

  // No method here uses `this`, so callers can destructure a link, as `remoteDialogs` does.
  return {
    call(method, ...args) {
      if (closed) return Promise.reject(new Error('The other end is gone'));
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        // Registered before sending, so that even an immediate answer finds its call.
        waiting.set(id, { resolve, reject });
        channel.send({ kind: 'call', id, method, args } satisfies Message);
      });
    },
    serve: (method, handler) => void handlers.set(method, handler),
    emit(event, payload) {
      if (!closed) channel.send({ kind: 'event', event, payload } satisfies Message);
    },
    on(event, listener) {
      // A new array leaves a delivery in progress untouched: a listener added during an event
      // first hears the next one.
      listeners.set(event, [...(listeners.get(event) ?? []), listener]);
    },
    onClosed: channel.onClosed,
  };
}
