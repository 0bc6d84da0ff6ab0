/*
 * Stands in for Telegram clients whose real counterparts run at the other end of a link. Creating
 * a client sends its number and parameters across. From then on requests travel as calls carrying
 * that number, and updates and errors come back as events carrying it. An update that reports the
 * closed state also ends the client, which is what a pending close waits for.
 */
import { ClientListeners } from '../../src/telegram/client-listeners';
import type { TelegramClient, TelegramObject, TelegramPort } from '../../src/telegram/port';
import type { Link } from '../link';

/** Telegram for a program whose world is in another process: all requests and updates use the link. */
export function createRemoteTelegramPort(link: Link): TelegramPort {
  const clients: RemoteClient[] = [];
  link.on('telegram:event', ({ client, ...event }: RemoteEvent & { client: number }) =>
    clients[client]?.hear(event),
  );
  return {
    createClient(parameters) {
      // The number is the position in the array. Entries are never removed, so a number is not
      // given out twice, and late events cannot reach a newer client.
      const id = clients.length;
      const client = new RemoteClient(
        (request) => link.call('telegram:invoke', id, request) as Promise<TelegramObject>,
      );
      clients.push(client);
      link.emit('telegram:create', { client: id, parameters });
      return client;
    },
  };
}

export type RemoteEvent =
  { kind: 'update'; update: TelegramObject } | { kind: 'error'; code: number; message: string };

class RemoteClient implements TelegramClient {
  private readonly listeners = new ClientListeners();
  private closed = false;
  /**
   * Must stay above the promise below: its executor runs at once and stores the resolver here. In
   * the other order this empty function would replace the resolver and close() would wait forever.
   */
  private announceEnd = () => {};
  private readonly ended = new Promise<void>((resolve) => {
    this.announceEnd = resolve;
  });

  constructor(private readonly send: (request: TelegramObject) => Promise<TelegramObject>) {}

  async invoke(request: TelegramObject): Promise<TelegramObject> {
    if (this.closed) throw new Error('A closed client cannot be reused, create a new client');
    return this.send(request);
  }

  onUpdate(listener: (update: TelegramObject) => void): () => void {
    return this.listeners.onUpdate(listener);
  }

  onError(listener: (error: unknown) => void): () => void {
    return this.listeners.onError(listener);
  }

  async close(): Promise<void> {
    if (this.closed) return;
    this.send({ _: 'close' }).catch(() => {}); // only the closing itself matters
    await this.ended;
  }

  isClosed(): boolean {
    return this.closed;
  }

  hear(event: RemoteEvent): void {
    if (event.kind === 'error') {
      this.listeners.report(Object.assign(new Error(event.message), { code: event.code }));
      return;
    }
    const { update } = event;
    const isEnd =
      (update.authorization_state as TelegramObject | undefined)?._ === 'authorizationStateClosed';
    // Set before the listeners hear the last update, so one that calls invoke from there is
    // refused. Waiting close() calls resume only after the listeners were told.
    if (isEnd) this.closed = true;
    this.listeners.tell(update);
    if (isEnd) this.announceEnd();
  }
}
