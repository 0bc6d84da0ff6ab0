import type { ShellPageEnd } from '../../platform/page-end';
import { channelKinds, type PushedChannel } from './channel-kinds';
import type {
  AnswerOf,
  EventChannel,
  EventContract,
  InvokeChannel,
  PayloadOf,
  SendChannel,
  SendContract,
} from './contract';
import type { NoPayload } from './contract/kinds';

export type Unsubscribe = () => void;
type Callback = (payload: unknown) => void;

interface Subscription {
  callbacks: Set<Callback>;
  /** The one function installed on the channel end, however many callbacks there are. */
  listener: (event: unknown, payload: unknown) => void;
}

const subscriptions = new WeakMap<ShellPageEnd, Map<string, Subscription>>();

/** Calls back with the payload of every event on a channel until the returned function is called. */
export function subscribeChannel<E extends EventChannel>(
  end: ShellPageEnd,
  channel: E,
  callback: (payload: EventContract[E]) => void,
): Unsubscribe {
  const ofEnd = subscriptions.get(end) ?? new Map<string, Subscription>();
  subscriptions.set(end, ofEnd);
  let subscription = ofEnd.get(channel);
  if (!subscription) {
    subscription = openSubscription();
    ofEnd.set(channel, subscription);
    end.on(channel, subscription.listener);
  }
  const added = callback as Callback;
  subscription.callbacks.add(added);

  let ended = false;
  return () => {
    if (ended) return;
    ended = true;
    const current = ofEnd.get(channel);
    if (!current) return;
    current.callbacks.delete(added);
    if (current.callbacks.size > 0) return;
    end.removeListener(channel, current.listener);
    ofEnd.delete(channel);
  };
}

function openSubscription(): Subscription {
  const callbacks = new Set<Callback>();
  return {
    callbacks,
    listener(_event, payload) {
      for (const callback of [...callbacks]) {
        try {
          callback(payload);
        } catch (error) {
          // surfaces as an uncaught error of the page, once the other callbacks have received the event
          queueMicrotask(() => {
            throw error;
          });
        }
      }
    },
  };
}

type InvokeMethod<C extends InvokeChannel> = [PayloadOf<C>] extends [NoPayload]
  ? () => Promise<AnswerOf<C>>
  : undefined extends PayloadOf<C>
    ? (payload?: PayloadOf<C>) => Promise<AnswerOf<C>>
    : (payload: PayloadOf<C>) => Promise<AnswerOf<C>>;

type SendMethod<C extends SendChannel> = [SendContract[C]] extends [NoPayload]
  ? () => void
  : (payload: SendContract[C]) => void;

type EventMethod<E extends EventChannel> = (callback: (payload: EventContract[E]) => void) => Unsubscribe;

type Method<C> = C extends InvokeChannel
  ? InvokeMethod<C>
  : C extends SendChannel
    ? SendMethod<C>
    : C extends EventChannel
      ? EventMethod<C>
      : never;

/** One method for each named channel; an event `changed` becomes the method `onChanged`. */
export type ChannelMethods<Channels> = {
  -readonly [K in keyof Channels as Channels[K] extends PushedChannel
    ? `on${Capitalize<K & string>}`
    : K]: Method<Channels[K]>;
};

/** The page's end of the channels, with the types of the contract. */
export class PageChannels {
  constructor(private readonly end: ShellPageEnd) {}

  /** Asks the main process; an absent payload is not sent at all. */
  invoke<C extends InvokeChannel>(channel: C, payload?: PayloadOf<C>): Promise<AnswerOf<C>> {
    const answer = payload === undefined ? this.end.invoke(channel) : this.end.invoke(channel, payload);
    return answer as Promise<AnswerOf<C>>;
  }

  subscribe<E extends EventChannel>(channel: E, callback: (payload: EventContract[E]) => void): Unsubscribe {
    return subscribeChannel(this.end, channel, callback);
  }

  methods<Channels extends Record<string, string>>(channels: Channels): ChannelMethods<Channels> {
    const entries = Object.entries(channels).map(([key, channel]): [string, unknown] => {
      switch ((channelKinds as Partial<Record<string, string>>)[channel]) {
        case 'event':
          return [
            `on${key.charAt(0).toUpperCase()}${key.slice(1)}`,
            (callback: Callback) => this.subscribe(channel as EventChannel, callback),
          ];
        case 'send':
          return [key, (payload?: unknown) => this.end.send(channel, payload)];
        case 'ask':
          return [key, () => this.invoke(channel as InvokeChannel)];
        default:
          return [key, (payload?: unknown) => this.invoke(channel as InvokeChannel, payload as never)];
      }
    });
    return Object.fromEntries(entries) as ChannelMethods<Channels>;
  }
}
