/*
 * Compares the table of channels with what a started program really handles, and has the compiler
 * check that each channel declares its types. One stage serves the file.
 */
import { afterAll, expect, expectTypeOf, it } from 'vitest';
import { createStage } from '../../sandbox/in-process';
import { channelKinds } from '../core/bridge/channel-kinds';
import { contactChannels, directChannels, ipcChannels } from '../core/bridge/channels';
import type {
  AnswerOf,
  EventChannel,
  EventContract,
  InvokeChannel,
  PayloadOf,
} from '../core/bridge/contract';

const stage = await createStage({ world: { workspaceSizes: [12] } });
afterAll(() => stage.close());

/**
 * Collects the texts of nested tables: { a: 'x', b: { c: 'y' } } gives ['x', 'y'].
 */
const namesIn = (table: object): string[] =>
  Object.values(table).flatMap((entry) => (typeof entry === 'string' ? entry : namesIn(entry)));

it('serves every request of the channel table', async () => {
  const { shell, ended } = await stage.start(stage.newProfile());
  const kinds: Record<string, string> = channelKinds;
  // A name without an entry in `kinds` counts as a request too, so it must be served as well.
  const requests = namesIn([ipcChannels, contactChannels, directChannels]).filter(
    (name) => kinds[name] !== 'event' && kinds[name] !== 'send',
  );
  const isServed = (name: string) => {
    try {
      // The attempt itself takes a free channel, so a second try with the same name would report
      // it as served.
      shell.messages.handle(name, () => {});
      return false;
    } catch {
      return true; // a channel takes one handler only
    }
  };
  // Guards the next check, which an empty list of requests would pass.
  expect(requests).toContain('contacts:list');
  expect(requests.filter((name) => !isServed(name))).toEqual([]);
  shell.app.quit();
  await ended;
});

// Checked by the compiler, in the lint step.
it('says of every channel what it carries', () => {
  // `unknown extends Type` holds just for unknown and any. Other types give never, which vanishes
  // from the union.
  type IfUnknown<Type, Name> = unknown extends Type ? Name : never;
  type Untyped =
    | { [C in InvokeChannel]: IfUnknown<PayloadOf<C>, C> | IfUnknown<AnswerOf<C>, C> }[InvokeChannel]
    | { [E in EventChannel]: IfUnknown<EventContract[E], E> }[EventChannel];
  expectTypeOf<Untyped>().toBeNever();
});
