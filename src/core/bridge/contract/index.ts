import type { contactChannels, directChannels, ipcChannels } from '../channels';
import type { AccountEvents, AccountInvokes, AccountSends } from './account';
import type { ContactsEvents, ContactsInvokes } from './contacts';
import type { OperationsEvents, OperationsInvokes } from './operations';
import type { SyncEvents, SyncInvokes } from './sync';
import type { SystemInvokes } from './system';
import type { TelegramEvents, TelegramInvokes, TelegramSends } from './telegram';

/** Channels on which the page asks and the main process answers. */
export interface InvokeContract
  extends AccountInvokes,
    SystemInvokes,
    TelegramInvokes,
    SyncInvokes,
    OperationsInvokes,
    ContactsInvokes {}

/** One-way messages of the page: name and payload. */
export interface SendContract extends AccountSends, TelegramSends {}

/** Messages that the main process pushes to the page: name and payload. */
export interface EventContract
  extends AccountEvents,
    TelegramEvents,
    SyncEvents,
    OperationsEvents,
    ContactsEvents {}

export type InvokeChannel = keyof InvokeContract;
export type SendChannel = keyof SendContract;
export type EventChannel = keyof EventContract;

export type PayloadOf<C extends InvokeChannel> = InvokeContract[C]['payload'];
export type AnswerOf<C extends InvokeChannel> = InvokeContract[C]['answer'];

type Leaf<T> = T extends string ? T : { [K in keyof T]: Leaf<T[K]> }[keyof T];
type NamedChannel = Leaf<typeof ipcChannels> | Leaf<typeof contactChannels> | Leaf<typeof directChannels>;
type DescribedChannel = InvokeChannel | SendChannel | EventChannel;

type Difference<A, B> = Exclude<A, B> | Exclude<B, A>;
type Assert<T extends true> = T;
/** A name without a description, or a description without a name, does not compile. */
export type EveryChannelIsDescribed = Assert<
  [Difference<NamedChannel, DescribedChannel>] extends [never]
    ? true
    : Difference<NamedChannel, DescribedChannel>
>;
