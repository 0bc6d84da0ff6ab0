import { Listeners } from './listeners';
import type { InvokeListener, ShellMessageEvent, ShellMessages } from './shell';

interface OneWayMessage {
  event: ShellMessageEvent;
  args: unknown[];
}

/**
 * The main process's end of the message channel: finds the handler of each message, whatever the transport.
 */
export class MessageRouter {
  private readonly handlers = new Map<string, InvokeListener>();
  private readonly listeners = new Listeners<Record<string, OneWayMessage>>();

  /** The part that the program sees. */
  readonly messages: ShellMessages = {
    handle: (channel, listener) => {
      if (this.handlers.has(channel)) throw new Error(`A handler for ${channel} is already registered`);
      this.handlers.set(channel, listener);
    },
    removeHandler: (channel) => {
      this.handlers.delete(channel);
    },
    on: (channel, listener) => this.listeners.on(channel, ({ event, args }) => listener(event, ...args)),
  };

  /** Runs the handler of a page's request; fails with the handler's error. */
  async invoke(event: ShellMessageEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }

  /** Passes on a one-way message of the page. */
  deliver(event: ShellMessageEvent, channel: string, args: unknown[]): void {
    this.listeners.emit(channel, { event, args });
  }
}
