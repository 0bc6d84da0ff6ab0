import { EventEmitter } from 'node:events';
import { afterEach, expect, it } from 'vitest';
import { createLink } from '../link';
import { generateWorld } from '../world';
import { createTelegram } from './index';
import { createRemoteTelegramPort } from './remote-port';
import { connect, deviceFolder, reached } from './testing';

const device = deviceFolder();
afterEach(() => device.remove());

/** Two ends of one road, as between two processes. */
function createRoad() {
  const ends = [new EventEmitter(), new EventEmitter()] as const;
  const linkAt = (here: EventEmitter, there: EventEmitter) =>
    createLink({
      send: (message) => void setImmediate(() => there.emit('message', structuredClone(message))),
      onMessage: (listener) => void here.on('message', listener),
      onClosed: (listener) => void here.on('closed', listener),
    });
  return { program: linkAt(...ends), world: linkAt(ends[1], ends[0]) };
}

it('serves a program in another process in the same order, refusals included', async () => {
  const telegram = createTelegram({ world: generateWorld({ workspaceSizes: [40] }), signedIn: true });
  const road = createRoad();
  telegram.serve(road.world);
  const client = connect(createRemoteTelegramPort(road.program), device.folder);
  await reached(client, 'authorizationStateReady');
  const { chat_ids } = await client.send('getChats', { limit: 5 });
  const known = client.heard('updateNewChat').map(({ chat }) => chat.id);
  expect(known).toEqual(expect.arrayContaining(chat_ids));
  await expect(client.send('getChat', { chat_id: 1 })).rejects.toMatchObject({
    code: 400,
    message: 'Chat not found',
  });
  await client.client.close();
  expect(client.client.isClosed()).toBe(true);

  const stranger = connect(createRemoteTelegramPort(createRoadTo(telegram)), device.folder, 'another key');
  await stranger.until('updateAuthorizationState');
  await expect(stranger.send('getMe')).rejects.toThrow('Initialization parameters are needed');
  expect(stranger.errors).toMatchObject([{ code: 401 }]);
});

function createRoadTo(telegram: ReturnType<typeof createTelegram>) {
  const road = createRoad();
  telegram.serve(road.world);
  return road.program;
}
