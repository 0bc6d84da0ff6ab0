/*
 * Takes test clients through signing in, closing and signing out against the sandbox's Telegram.
 * Every test has its own device folder, which is where a session outlives its client, so
 * connecting again with the same folder shows what was remembered. The order of steps matters
 * throughout: phone number, code, password, and only then other requests.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { createTelegram } from './index';
import { connect, deviceFolder, reached, type TestClient } from './testing';

const world = generateWorld({ workspaceSizes: [40] });
const phoneNumber = world.people[0]!.phoneNumber;

let device: ReturnType<typeof deviceFolder>;
beforeEach(() => {
  device = deviceFolder();
});
afterEach(() => device.remove());

/**
 * Lists the authorization states in the order the client heard them, so a test can check the whole
 * path and not only its end.
 */
const statesOf = (client: TestClient) =>
  client.heard('updateAuthorizationState').map((update) => update.authorization_state._);

it('signs in by phone number, code and password, refusing wrong ones, and remembers the session', async () => {
  const telegram = createTelegram({ world });
  const client = connect(telegram.port, device.folder);
  await reached(client, 'authorizationStateWaitPhoneNumber');
  // Before signing in, a request about the account is refused with 401, while a malformed phone
  // number is a 400.
  await expect(client.send('getMe')).rejects.toMatchObject({ code: 401, message: 'Unauthorized' });
  await expect(client.send('setAuthenticationPhoneNumber', { phone_number: '12' })).rejects.toMatchObject({
    code: 400,
    message: 'PHONE_NUMBER_INVALID',
  });
  await client.send('setAuthenticationPhoneNumber', { phone_number: phoneNumber });
  // A wrong code leaves the sign-in at the same step, so the right one can follow without starting
  // over.
  await expect(client.send('checkAuthenticationCode', { code: '99999' })).rejects.toThrow(
    'PHONE_CODE_INVALID',
  );
  await client.send('checkAuthenticationCode', { code: telegram.codeFor(phoneNumber) });
  await expect(client.send('checkAuthenticationPassword', { password: '' })).rejects.toThrow(
    'PASSWORD_HASH_INVALID',
  );
  await client.send('checkAuthenticationPassword', { password: world.telegram.password!.text });
  // Each state appears once, so the three refused attempts caused no change of state.
  expect(statesOf(client)).toEqual([
    'authorizationStateWaitTdlibParameters',
    'authorizationStateWaitPhoneNumber',
    'authorizationStateWaitCode',
    'authorizationStateWaitPassword',
    'authorizationStateReady',
  ]);
  expect(String((await client.send('getMe')).id)).toBe(world.userId);

  await client.client.close();
  expect(client.client.isClosed()).toBe(true);
  await expect(client.send('getMe')).rejects.toThrow('A closed client cannot be reused');

  // With the wrong key the failure arrives as an error event, and the client goes on waiting for
  // its parameters. Requests are refused for that reason and not for the key.
  const stranger = connect(telegram.port, device.folder, 'another key');
  await stranger.until('updateAuthorizationState');
  await expect(stranger.send('getMe')).rejects.toThrow('Initialization parameters are needed');
  expect(stranger.errors).toMatchObject([{ code: 401, message: 'Wrong database encryption key' }]);
  await stranger.client.close();

  // A newly created Telegram with the old folder is ready without a phone number, so the session
  // comes from the folder and not from the first instance.
  const again = connect(createTelegram({ world }).port, device.folder);
  await reached(again, 'authorizationStateReady');
  await again.send('logOut');
  await reached(again, 'authorizationStateClosed');
  expect(statesOf(again).slice(1)).toEqual([
    'authorizationStateReady',
    'authorizationStateLoggingOut',
    'authorizationStateClosed',
  ]);
  // After logging out, the same folder accepts a different key and asks for a phone number again.
  const signedOut = connect(telegram.port, device.folder, 'a new key');
  await reached(signedOut, 'authorizationStateWaitPhoneNumber');
});

it('lets the phone confirm a sign-in, and ends what is under way when the client closes', async () => {
  const telegram = createTelegram({ world });
  const client = connect(telegram.port, device.folder);
  await telegram.signIn();
  expect(statesOf(client).at(-1)).toBe('authorizationStateReady');
  // Holding the request keeps it unanswered, so it is certain to be under way when the client
  // closes.
  telegram.hold('getContacts');
  const contacts = client.send('getContacts');
  // The expectation is attached before closing, because a rejection that nobody handles yet would
  // count as an unhandled error.
  const refusal = expect(contacts).rejects.toMatchObject({ code: 500, message: 'Request aborted' });
  await client.client.close();
  await refusal;
});

it('lets a new device write to whom it has found, and to nobody else', async () => {
  const telegram = createTelegram({ world });
  const client = connect(telegram.port, device.folder);
  await telegram.signIn();
  const [bot, group] = [world.telegram.bots[1]!, world.chats[0]!];
  const write = (chat_id: number) =>
    client.send('sendMessage', {
      chat_id,
      input_message_content: { _: 'inputMessageText', text: { _: 'formattedText', text: 'auth2#1' } },
    });
  // The group exists in the world, but this device hasn't come across it yet, so its id alone is
  // not enough.
  await expect(write(Number(group.id))).rejects.toThrow('Chat not found');
  // Listening starts before the message is written, so the sending can't be missed.
  const received = new Promise((resolve) => telegram.onSent(resolve));
  const { id } = await client.send('searchPublicChat', { username: `@${bot.username}` });
  await write(id);
  expect(await received).toMatchObject({ chat_id: Number(bot.id), content: { text: { text: 'auth2#1' } } });
  await client.client.close();
});
