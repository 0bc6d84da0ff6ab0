/*
 * Checks that the generated world holds the special chats and contents it promises, and that the
 * sandbox's Telegram behaves in them as expected. The world is generated once, but before each
 * test a new Telegram, clock and device folder are made and a signed-in client is connected. The
 * tests then act through that client's requests and read the results back from chats, logs and
 * updates. Time on the manual clock moves only when a test advances it.
 */
import { gunzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ManualClock } from '../../src/shared/concurrency';
import { generateWorld } from '../world';
import { createTelegram, type SandboxTelegram } from '.';
import { fileBytes } from './media/looks';
import type { Td } from './td';
import { connect, deviceFolder, reached, type TestClient } from './testing';

const world = generateWorld({ workspaceSizes: [40] });
const { landmarks } = world;
const showcase = Number(landmarks.showcase);
const bot = Number(landmarks.keyboardBot);

let clock: ManualClock;
let telegram: SandboxTelegram;
let client: TestClient;
let device: ReturnType<typeof deviceFolder>;

// Starts the clock at the world's own present, then waits until the client is ready and has asked
// for both chat lists, before a test names a chat by its id.
beforeEach(async () => {
  clock = new ManualClock(world.nowMs);
  telegram = createTelegram({ world, clock, signedIn: true });
  device = deviceFolder();
  client = connect(telegram.port, device.folder);
  await reached(client, 'authorizationStateReady');
  for (const _ of ['chatListMain', 'chatListArchive'] as const) {
    await client.send('getChats', { chat_list: { _ }, limit: 1000 });
  }
});
// Releases whatever is still held before the client's folder is removed.
afterEach(() => {
  telegram.close();
  device.remove();
});

/**
 * Settles only when the message is really sent: until then it has a temporary id, which the
 * success update repeats as old_message_id. A refused request rejects here, which the read-only
 * channel's test relies on.
 */
async function write(chat_id: number, text: string): Promise<void> {
  const input_message_content = { _: 'inputMessageText', text: { _: 'formattedText', text } } as const;
  const { id } = await client.send('sendMessage', { chat_id, input_message_content });
  await client.until('updateMessageSendSucceeded', (update) => update.old_message_id === id);
}

const lastMessage = async (chat_id: number) => (await client.send('getChat', { chat_id })).last_message!;

it('shows a message, entity, button and preview of every kind in one chat', async () => {
  const messages: Td.message[] = [];
  // Pages backwards from the newest message, each time from the oldest id so far, until a page
  // adds nothing. A short page doesn't end it: lengths of 100, 150 and 150 take three requests.
  for (let size = -1; messages.length > size; ) {
    size = messages.length;
    const from_message_id = messages.at(-1)?.id;
    const page = await client.send('getChatHistory', { chat_id: showcase, from_message_id, limit: 100 });
    messages.push(...(page.messages as Td.message[]));
  }
  // Counts distinct type names anywhere in the messages, however deeply nested, by searching their
  // JSON for quoted names with this prefix.
  const kinds = (prefix: string) =>
    new Set(JSON.stringify(messages).match(new RegExp(`"${prefix}\\w+"`, 'g'))).size;
  expect(new Set(messages.map(({ content }) => content._)).size).toBe(52);
  expect([kinds('textEntityType'), kinds('inlineKeyboardButtonType'), kinds('linkPreviewType')]).toEqual([
    23, 10, 38,
  ]);
});

it('has a sticker within Telegram’s limit that unpacks to the weight of a real one', async () => {
  // The file is gzipped, so its two sizes are checked apart: at most 65,536 bytes packed, yet more
  // than 200,000 to unpack and draw.
  const bytes = await fileBytes('heavySticker', 0);
  expect(bytes.length).toBeLessThanOrEqual(64 * 1024);
  expect(gunzipSync(bytes).length).toBeGreaterThan(200_000);
});

it('logs what an administrator changes, and nothing for a save that changes nothing', async () => {
  const log = async () =>
    (await client.send('getChatEventLog', { chat_id: showcase, limit: 100 })).events.map(
      ({ action }) => action._,
    );
  const before = await log();
  expect(new Set(before).size).toBe(35);
  // The current permissions are sent back unchanged, which must leave no event. The last message
  // is also taken here, before the other changes.
  const { permissions, last_message } = await client.send('getChat', { chat_id: showcase });
  await client.send('setChatPermissions', { chat_id: showcase, permissions });
  await client.send('setChatDescription', { chat_id: showcase, description: 'Another' });
  await client.send('deleteMessages', { chat_id: showcase, message_ids: [last_message!.id], revoke: true });
  // The newest event comes first. The limit of 100 must leave room for the two new ones: with more
  // than 98 before, the oldest would drop out and the comparison fail.
  expect(await log()).toEqual(['chatEventMessageDeleted', 'chatEventDescriptionChanged', ...before]);
});

it('has drafts, blocked people, a channel to read and a group that tells how long slow mode holds', async () => {
  expect(
    (await client.send('getChat', { chat_id: Number(landmarks.draftChats[0]) })).draft_message,
  ).toBeDefined();
  const blocked = await client.send('getBlockedMessageSenders', {
    block_list: { _: 'blockListMain' },
    limit: 10,
  });
  expect(blocked.total_count).toBe(landmarks.blockedPeople.length);
  await expect(write(Number(landmarks.readOnlyChannel), 'Hello')).rejects.toThrow(
    'Need administrator rights',
  );
  await write(Number(landmarks.slowModeGroup), 'Hello');
  // Of the 30 seconds of slow mode, 10 pass here, so 20 must remain.
  await clock.advance(10_000);
  // A supergroup's chat id is its own id behind -100: -1001234567890 stands for 1234567890.
  const supergroup_id = Number(landmarks.slowModeGroup.replace('-100', ''));
  expect(await client.send('getSupergroupFullInfo', { supergroup_id })).toMatchObject({
    slow_mode_delay: 30,
    slow_mode_delay_expires_in: 20,
  });
});

it('lets the bot answer its keys, and in a group only its commands and replies to it', async () => {
  expect((await lastMessage(bot)).reply_markup?._).toBe('replyMarkupShowKeyboard');
  await write(bot, 'Remove keyboard');
  expect((await lastMessage(bot)).reply_markup?._).toBe('replyMarkupRemoveKeyboard');
  // An ordinary message in the group stays the last one, so the bot has kept silent; the command
  // below gets an answer.
  await write(showcase, 'Plan a meetup');
  expect((await lastMessage(showcase)).is_outgoing).toBe(true);
  await write(showcase, '/plan@meetup_planner_bot');
  const plan = await lastMessage(showcase);
  expect(plan.reply_markup?._).toBe('replyMarkupInlineKeyboard');
  // Sent directly because the helper can't reply to a message. Nothing waits for the sending here,
  // hence the polling below.
  await client.send('sendMessage', {
    chat_id: showcase,
    reply_to: { _: 'inputMessageReplyToMessage', message_id: plan.id },
    input_message_content: { _: 'inputMessageText', text: { _: 'formattedText', text: 'Yes' } },
  });
  await expect
    .poll(async () => (await lastMessage(showcase)).reply_markup?._)
    .toBe('replyMarkupShowKeyboard');
});

it('lets people type and answer only while they keep the user company', async () => {
  const friendId = Number(world.contactIds[0]);
  const stop = telegram.keepCompany();
  await write(friendId, 'Are you there?');
  await write(friendId, 'Hello?');
  await clock.advance(10_000);
  expect((await lastMessage(friendId)).is_outgoing).toBe(false);
  // Two messages in a row bring one round of typing and one cancel, not two.
  expect(client.heard('updateChatAction').map(({ action }) => action._)).toEqual([
    'chatActionTyping',
    'chatActionCancel',
  ]);
  // Written while company is still kept, so stopping must also prevent the answer to a message
  // that has already arrived.
  await write(friendId, 'Good night');
  stop();
  await clock.advance(10_000);
  expect((await lastMessage(friendId)).is_outgoing).toBe(true);
});
