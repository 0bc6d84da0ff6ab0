/*
 * Checks the sandbox's Telegram from outside, through a connected client, as an application would
 * use it. Other people act through telegram.as, and the tests steer time, delays and failures
 * through the clock and the controls of the server. A typical test sends requests, waits for the
 * update that proves the effect, and then compares what the client reads back. The generated world
 * is shared by all tests, while server, clock, client and device folder are new for each one.
 */
import { existsSync, statSync } from 'node:fs';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { ManualClock } from '../../src/shared/concurrency';
import { generateWorld } from '../world';
import { createTelegram, type SandboxTelegram } from './index';
import type { Td } from './td';
import { connect, deviceFolder, reached, type TestClient } from './testing';

const world = generateWorld({ workspaceSizes: [40] });
const friendId = Number(world.contactIds[0]);
/**
 * Takes the first chat of this kind that the signed-in user created, so the user has an owner's
 * rights in it. The world keeps ids as strings and the client wants numbers, hence the added
 * chatId. A world without such a chat makes this throw.
 */
const ownGroup = (kind: string) => {
  const group = world.chats.find((chat) => chat.kind === kind && chat.creatorId === world.userId)!;
  return { ...group, chatId: Number(group.id) };
};

let device: ReturnType<typeof deviceFolder>;
let clock: ManualClock;
let telegram: SandboxTelegram;
let client: TestClient;
// The client needs the port of the running server, so the server comes first. Waiting for the
// ready state lets the tests send requests at once.
beforeEach(async () => {
  device = deviceFolder();
  clock = new ManualClock(world.nowMs);
  telegram = createTelegram({ world, clock, signedIn: true });
  client = connect(telegram.port, device.folder);
  await reached(client, 'authorizationStateReady');
});
// The folder goes last, after the client that keeps its data there has been closed.
afterEach(async () => {
  telegram.close();
  await client.client.close();
  device.remove();
});

const text = (words: string): Td.inputMessageText$Input => ({
  _: 'inputMessageText',
  text: { _: 'formattedText', text: words },
});
const write = (words: string) =>
  client.send('sendMessage', { chat_id: friendId, input_message_content: text(words) });

describe('a history', () => {
  it('is the same however it is cut into pages, and for everybody who asks again', async () => {
    const { chatId } = ownGroup('supergroup');
    // Reads from the newest message backwards, each page starting from the oldest id so far. Only
    // an empty page ends the loop, since a page may be shorter than the limit.
    const read = async (limit: number) => {
      const ids: number[] = [];
      for (;;) {
        const { messages } = await client.send('getChatHistory', {
          chat_id: chatId,
          from_message_id: ids.at(-1) ?? 0,
          limit,
        });
        if (messages.length === 0) return ids;
        ids.push(...messages.map((message) => message!.id));
      }
    };
    const ids = await read(100);
    // Removing duplicates and sorting newest first must change nothing, which proves both that no
    // id repeats and that the order is right.
    expect(ids).toEqual([...new Set(ids)].sort((one, other) => other - one));
    expect(await read(7)).toEqual(ids);
    const around = await client.send('getChatHistory', {
      chat_id: chatId,
      from_message_id: ids[10]!,
      offset: -3,
      limit: 5,
    });
    // two newer ones and the message itself, then what is older, one less than asked
    expect(around.messages.map((message) => message!.id)).toEqual(ids.slice(8, 12));
    const byDate = await client.send('getChatMessageByDate', {
      chat_id: chatId,
      date: around.messages[0]!.date,
    });
    // Compares dates and not ids, because several messages can share the same second.
    expect(byDate.date).toBe(around.messages[0]!.date);
  });

  it('brings media that exist once they are downloaded', async () => {
    const { chatId } = ownGroup('supergroup');
    const { messages } = await client.send('searchChatMessages', {
      chat_id: chatId,
      filter: { _: 'searchMessagesFilterPhoto' },
      limit: 1,
    });
    const photo = messages[0]!.content as Td.messagePhoto;
    const { id, size } = photo.photo.sizes[0]!.photo;
    // The hold comes before the download, so that the answer can show it as active and still
    // without a path. Without it the transfer might be over too soon to observe.
    const release = telegram.transfers.hold();
    const started = await client.send('downloadFile', { file_id: id, priority: 1 });
    expect(started.local).toMatchObject({ is_downloading_active: true, path: '' });
    release();
    const { file } = await client.until('updateFile', (update) => update.file.local.is_downloading_completed);
    // The size was announced with the message, before the file was downloaded, so this also checks
    // that the made file was filled to it.
    expect(statSync(file.local.path).size).toBe(size);
    await client.send('deleteFile', { file_id: id });
    expect(existsSync(file.local.path)).toBe(false);
  });
});

describe('a message', () => {
  it('travels under a temporary id, keeps its place among others, and can fail and be sent again', async () => {
    // While sending is held, both messages stay pending and no success may be heard.
    const release = telegram.sending.hold();
    const sent = [await write('one'), await write('two')];
    expect(sent.map((message) => message.sending_state?._)).toEqual(
      Array(2).fill('messageSendingStatePending'),
    );
    expect(client.heard('updateMessageSendSucceeded')).toEqual([]);
    release();
    // Waits for the second message only; the comparison below then shows that the first one
    // succeeded before it.
    await client.until('updateMessageSendSucceeded', ({ old_message_id }) => old_message_id === sent[1]!.id);
    const delivered = client.heard('updateMessageSendSucceeded');
    expect(delivered.map(({ old_message_id }) => old_message_id)).toEqual(sent.map(({ id }) => id));
    const ids = delivered.map(({ message }) => message.id);
    const { messages } = await client.send('getChatHistory', { chat_id: friendId, limit: 3 });
    // The history has the newest message first, while ids were collected in order of delivery.
    // Note that reverse changes ids itself, so it cannot be used in the old order afterwards.
    expect(messages.map((message) => message!.id)).toEqual(ids.reverse());

    // Set before the message is written. The resend below is expected to succeed without any
    // reset, so the failure must apply to one sending only.
    telegram.sending.fail({ code: 403, message: 'USER_IS_BLOCKED' });
    const lost = await write('three');
    const { message, error } = await client.until('updateMessageSendFailed');
    expect(error).toMatchObject({ code: 403, message: 'USER_IS_BLOCKED' });
    // A failed message gets another id, which is why the resend uses the one from the update and
    // not the one first returned.
    expect(message.id).not.toBe(lost.id);
    await client.send('resendMessages', { chat_id: friendId, message_ids: [message.id] });
    // The id of the new attempt is not known here, so the text tells this success from those of
    // 'one' and 'two'.
    const last = await client.until(
      'updateMessageSendSucceeded',
      (update) => (update.message.content as Td.messageText).text.text === 'three',
    );
    expect((await client.send('getChat', { chat_id: friendId })).last_message?.id).toBe(last.message.id);
  });

  it('arrives in order however late, while the library tells at once what it knows', async () => {
    telegram.answerLate(1);
    const order: string[] = [];
    const note = (name: string) => () => void order.push(name);
    // Asked first but not awaited yet: the full info of a user has to come from Telegram the first
    // time, while getChat is answered from what the library has stored. So 'known' must be noted
    // before 'asked'.
    const asked = client.send('getUserFullInfo', { user_id: friendId }).then(note('asked'));
    const words = ['one', 'two', 'three', 'four', 'five'];
    const sent: number[] = [];
    // Each write is awaited before the next, so the temporary ids are collected in the order of
    // sending.
    for (const word of words) sent.push((await write(word)).id);
    await client.send('getChat', { chat_id: friendId }).then(note('known'));
    await asked;
    expect(order).toEqual(['known', 'asked']);
    await client.until('updateMessageSendSucceeded', ({ old_message_id }) => old_message_id === sent.at(-1));
    const arrived = client.heard('updateMessageSendSucceeded').map(({ old_message_id }) => old_message_id);
    expect(arrived).toEqual(sent);
  });

  it('of somebody else counts as unread until it has been seen, and moves the chat up', async () => {
    await client.send('loadChats', { limit: 100 });
    const friend = telegram.as(friendId);
    const before = (await client.send('getChat', { chat_id: friendId })).unread_count;
    const first = friend.send(friendId, 'Are you there?');
    friend.send(friendId, { kind: 'photo' });
    // The photo is the second message, so once it has arrived both are counted.
    await client.until('updateNewMessage', ({ message }) => message.content._ === 'messagePhoto');
    const chat = await client.send('getChat', { chat_id: friendId });
    expect(chat.unread_count).toBe(before + 2);
    const { chat_ids } = await client.send('getChats', { limit: 10 });
    // Pinned chats stay on top, so the first free place has the index of their number: with two
    // pinned chats it is 2.
    expect(chat_ids[world.telegram.pinnedChatIds.length]).toBe(friendId);

    const view = { chat_id: friendId, message_ids: [first.id] };
    await client.send('viewMessages', view); // the chat is not open
    expect((await client.send('getChat', { chat_id: friendId })).unread_count).toBe(before + 2);
    await client.send('openChat', { chat_id: friendId });
    await client.send('viewMessages', view);
    // Seeing a message also reads everything before it, so only the photo after it remains,
    // whatever the count was at the start.
    expect((await client.send('getChat', { chat_id: friendId })).unread_count).toBe(1);
  });
});

it('a post of a channel is discussed in its group, and counts the comments', async () => {
  const { channelId, groupId } = world.telegram.discussions[0]!;
  // The post is written as the channel's creator, who may post there.
  const owner = telegram.as(world.chats.find(({ id }) => id === channelId)!.creatorId);
  const post = owner.send(channelId, 'The doors open at six.');
  const where = { chat_id: Number(channelId), message_id: post.id };
  const thread = await client.send('getMessageThread', where);
  expect(thread.chat_id).toBe(Number(groupId));
  await client.send('sendMessage', {
    chat_id: thread.chat_id,
    topic_id: { _: 'messageTopicThread', message_thread_id: thread.message_thread_id },
    input_message_content: text('At last!'),
  });
  const { interaction_info } = await client.send('getMessage', where);
  // The post's own copy in the group is not a comment, so the count is 1 although the thread below
  // has two messages.
  expect(interaction_info?.reply_info?.reply_count).toBe(1);
  const { messages } = await client.send('getMessageThreadHistory', { ...where, limit: 10 });
  expect(messages.map((message) => (message!.content as Td.messageText).text.text)).toEqual([
    'At last!',
    'The doors open at six.',
  ]);

  const unread = async () => (await client.send('getChat', { chat_id: thread.chat_id })).unread_count;
  // Written by somebody else, so the group surely has something unread before the views are
  // compared.
  const { id } = owner.send(groupId, 'Who has the key?');
  const before = await unread();
  const view = { chat_id: thread.chat_id, message_ids: [id], force_read: true };
  // A view from within the thread leaves the group's count alone, even with force_read. The same
  // view without that source clears it. The flag is needed because this test never opens the chat.
  await client.send('viewMessages', { ...view, source: { _: 'messageSourceMessageThreadHistory' } });
  expect([before > 0, await unread()]).toEqual([true, before]);
  await client.send('viewMessages', view);
  expect(await unread()).toBe(0);
});

it('every past post that announces comments has them', async () => {
  const chat_id = Number(world.telegram.discussions[0]!.channelId);
  const { last_message } = await client.send('getChat', { chat_id });
  const history = await client.send('getChatHistory', {
    chat_id,
    from_message_id: last_message!.id,
    limit: 20,
  });
  const posts = history.messages.filter((post) => post?.interaction_info?.reply_info);
  // Without this, an empty list would let the loop below pass without checking anything.
  expect(posts).not.toEqual([]);
  for (const post of posts) {
    const thread = await client.send('getMessageThread', { chat_id, message_id: post!.id });
    // The thread begins with the copy of the post in the group, whose forward info points back to
    // the channel's message.
    expect(thread.messages[0]?.forward_info?.source?.message_id).toBe(post!.id);
  }
});

describe('a group', () => {
  it('becomes a supergroup with its people, and leaves its messages behind', async () => {
    const { chatId, groupId, memberIds } = ownGroup('basicGroup');
    // Has to be read before the upgrade, as the bound checked below must lie above the last
    // message from that time.
    const { last_message } = await client.send('getChat', { chat_id: chatId });
    const chat = await client.send('upgradeBasicGroupChatToSupergroupChat', { chat_id: chatId });
    const supergroupId = (chat.type as Td.chatTypeSupergroup).supergroup_id;
    const before = await client.send('getBasicGroup', { basic_group_id: Number(groupId) });
    expect(before).toMatchObject({ is_active: false, upgraded_to_supergroup_id: supergroupId });
    const info = await client.send('getSupergroupFullInfo', { supergroup_id: supergroupId });
    expect(info).toMatchObject({
      upgraded_from_basic_group_id: Number(groupId),
      member_count: memberIds.length,
    });
    expect(info.upgraded_from_max_message_id).toBeGreaterThan(last_message!.id);
    // A second upgrade makes no new supergroup but returns the existing one.
    const again = await client.send('upgradeBasicGroupChatToSupergroupChat', { chat_id: chatId });
    expect(again.id).toBe(chat.id);
    await expect(client.send('addChatMember', { chat_id: chatId, user_id: friendId })).rejects.toThrow(
      'Chat is deactivated',
    );
  });

  it('takes in those who want to come, and refuses what the user may not do', async () => {
    const own = ownGroup('supergroup');
    const outside = world.people.filter(({ id }) => !own.memberIds.includes(id)).map(({ id }) => Number(id));
    const reluctant = outside.find((id) => world.telegram.reluctantIds.includes(String(id)))!;
    const willing = outside.find((id) => !world.telegram.reluctantIds.includes(String(id)))!;
    const { failed_to_add_members } = await client.send('addChatMembers', {
      chat_id: own.chatId,
      user_ids: [willing, reluctant],
    });
    // One person's refusal does not fail the whole request: the willing one is added and only the
    // reluctant one is reported.
    expect(failed_to_add_members.map(({ user_id }) => user_id)).toEqual([reluctant]);
    const asMember = async (user_id: number) =>
      (
        await client.send('getChatMember', {
          chat_id: own.chatId,
          member_id: { _: 'messageSenderUser', user_id },
        })
      ).status._;
    expect([await asMember(willing), await asMember(reluctant)]).toEqual([
      'chatMemberStatusMember',
      'chatMemberStatusLeft',
    ]);

    // A supergroup where the user is a plain member, neither creator nor administrator, so the
    // requests below lack the needed rights.
    const foreign = world.chats.find(
      ({ kind, creatorId, adminIds, memberIds }) =>
        kind === 'supergroup' &&
        creatorId !== world.userId &&
        !adminIds.includes(world.userId) &&
        memberIds.includes(world.userId),
    )!;
    const chat_id = Number(foreign.id);
    const member_id = { _: 'messageSenderUser', user_id: Number(foreign.creatorId) } as const;
    const refused: [method: string, sent: Promise<unknown>, refusal: string][] = [
      ['title', client.send('setChatTitle', { chat_id, title: 'Mine' }), 'Not enough rights'],
      [
        'owner',
        client.send('setChatMemberStatus', { chat_id, member_id, status: { _: 'chatMemberStatusLeft' } }),
        'USER_CREATOR',
      ],
      ['log', client.send('getChatEventLog', { chat_id, limit: 10 }), 'CHAT_ADMIN_REQUIRED'],
    ];
    for (const [, sent, refusal] of refused) await expect(sent).rejects.toThrow(refusal);
  });

  it('makes whoever changes too many members wait for as long as it says', async () => {
    const { chatId, memberIds } = ownGroup('supergroup');
    const user_id = Number(memberIds.find((id) => id !== world.userId));
    // Adds somebody who is in the group already; even such repeated requests count towards the
    // limit.
    const add = () => client.send('addChatMember', { chat_id: chatId, user_id });
    // Only a refusal ends this loop, and the catch turns it into a value to inspect. If no limit
    // applied, the test would run into its timeout.
    const refusal = (await (async () => {
      for (;;) await add();
    })().catch((error: unknown) => error)) as { code: number; message: string };
    expect(refusal).toMatchObject({ code: 429, message: 'Too Many Requests: retry after 60' });
    // After 59 of the 60 seconds one is left. The refused attempt must not prolong the wait, since
    // one more second is enough for the next to succeed.
    await clock.advance(59_000);
    await expect(add()).rejects.toThrow('Too Many Requests: retry after 1');
    await clock.advance(1_000);
    await add();
  });
});
