/*
 * Runs the remote port against a served sandbox within a single process, with two event emitters
 * playing the part of the process boundary. The first test follows a client from sign-in through
 * an answer, a refusal and closing, then opens the same folder with a different key. The second
 * breaks the connection without closing the client and expects the next program to sign in
 * normally.
 */
import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { createLink } from '../link';
import { generateWorld } from '../world';
import { createTelegram } from './index';
import { createRemoteTelegramPort } from './remote-port';
import { connect, deviceFolder, reached } from './testing';

const device = deviceFolder();
afterEach(() => device.remove());

/** Two connected links, as between two processes. */
function createRoad() {
  const ends = [new EventEmitter(), new EventEmitter()] as const;
  const linkAt = (here: EventEmitter, there: EventEmitter) =>
    createLink({
      // A clone delivered in a later turn behaves like a message between processes: the receiver
      // shares no objects with the sender, and nothing arrives during the send itself.
      send: (message) => void setImmediate(() => there.emit('message', structuredClone(message))),
      onMessage: (listener) => void here.on('message', listener),
      onClosed: (listener) => void here.on('closed', listener),
    });
  return {
    program: linkAt(...ends),
    world: linkAt(ends[1], ends[0]),
    // Both ends hear of the break, since neither link can see the other's emitter close.
    breakOff: () => ends.forEach((end) => void end.emit('closed')),
  };
}

it('serves a program in another process in the same order, refusals included', async () => {
  const telegram = createTelegram({ world: generateWorld({ workspaceSizes: [40] }), signedIn: true });
  const road = createRoad();
  telegram.serve(road.world);
  const port = createRemoteTelegramPort(road.program);
  const client = connect(port, device.folder);
  await reached(client, 'authorizationStateReady');
  const { chat_ids } = await client.send('getChats', { limit: 5 });
  // Read right after the answer has arrived, so every listed chat must have been announced by
  // then.
  const known = client.heard('updateNewChat').map(({ chat }) => chat.id);
  expect(known).toEqual(expect.arrayContaining(chat_ids));
  await expect(client.send('getChat', { chat_id: 1 })).rejects.toMatchObject({
    code: 400,
    message: 'Chat not found',
  });
  await client.client.close();
  expect(client.client.isClosed()).toBe(true);

  const stranger = connect(port, device.folder, 'another key');
  await stranger.until('updateAuthorizationState');
  await expect(stranger.send('getMe')).rejects.toThrow('Initialization parameters are needed');
  // The wrong key shows up twice: as an error event with its code carried over the link, and as
  // the refusal of the request above.
  expect(stranger.errors).toMatchObject([{ code: 401 }]);
});

it('forgets a program that has died, and signs in the next one', async () => {
  const telegram = createTelegram({ world: generateWorld({ workspaceSizes: [40] }) });
  for (const profile of ['first', 'second']) {
    const road = createRoad();
    telegram.serve(road.world);
    const client = connect(createRemoteTelegramPort(road.program), join(device.folder, profile));
    await telegram.signIn();
    expect((await client.send('getAuthorizationState'))._).toBe('authorizationStateReady');
    road.breakOff();
  }
});
