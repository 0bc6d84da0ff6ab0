/*
 * Checks limits and side effects of Telegram that callers depend on: refusals, the order of
 * updates and answers, ids that change, and cleaned texts. Each test gets a new Telegram that is
 * already signed in, a new device folder and a connected client. The object telegram plays the
 * server and the other people, causing spam limits, lost connections or messages, while client
 * sends requests and records the updates it hears. Tests that restart the library assign a new
 * client on the same folder.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { createTelegram, type SandboxTelegram } from './index';
import type { Td } from './td';
import { connect, deviceFolder, reached, type TestClient } from './testing';

// Tests restrictions that Telegram documents, and that a simple stand-in would omit.

const world = generateWorld({ workspaceSizes: [40], chats: 60 });
const ownGroup = world.chats.find(
  ({ kind, creatorId }) => kind === 'supergroup' && creatorId === world.userId,
)!;
const ownGroupId = Number(ownGroup.id);
const friend = world.contactIds[0]!;
/**
 * A contact who is neither in the group nor among the reluctant ones, so that adding them fails
 * only because of the spam limit and succeeds once that is lifted.
 */
const outsider = Number(
  world.contactIds.find(
    (id) => !ownGroup.memberIds.includes(id) && !world.telegram.reluctantIds.includes(id),
  ),
);

let telegram: SandboxTelegram;
let device: ReturnType<typeof deviceFolder>;
let client: TestClient;
beforeEach(async () => {
  telegram = createTelegram({ world, signedIn: true });
  device = deviceFolder();
  client = connect(telegram.port, device.folder);
  // Requests wait until the client is ready, as they would be refused earlier.
  await reached(client, 'authorizationStateReady');
});
afterEach(() => {
  telegram.close();
  device.remove();
});

describe('the user’s account', () => {
  it('adds nobody while it counts as a spammer’s', async () => {
    const add = () => client.send('addChatMember', { chat_id: ownGroupId, user_id: outsider });
    // Returns the function that lifts the restriction, so the same request can be tried before and
    // after.
    const forgive = telegram.restrictForSpam();
    await expect(add()).rejects.toMatchObject({ code: 400, message: 'PEER_FLOOD' });
    forgive();
    expect(await add()).toMatchObject({ failed_to_add_members: [] });
  });

  it('keeps its groups while its session is too new', async () => {
    expect(await client.send('canTransferOwnership')).toEqual({ _: 'canTransferOwnershipResultOk' });
    telegram.delayOwnershipTransfers('session', 3600);
    const result = { _: 'canTransferOwnershipResultSessionTooFresh', retry_after: 3600 };
    expect(await client.send('canTransferOwnership')).toEqual(result);
    const password = world.telegram.password!.text;
    const transfer = { chat_id: ownGroupId, user_id: Number(ownGroup.memberIds.at(-1)), password };
    // The refusal carries the remaining seconds, here 3600, at its end.
    await expect(client.send('transferChatOwnership', transfer)).rejects.toThrow('SESSION_TOO_FRESH_3600');
  });

  it('counts the chats of a muted kind as muted', async () => {
    // Has another member write to the group, then gives the latest count of unread unmuted chats
    // in the main list. The check in between makes sure the chat follows the default of its kind,
    // without which muting all groups wouldn't reach it.
    const unmuted = async () => {
      const { chat_id } = telegram.as(member).send(group.id, 'Hello');
      expect((await client.send('getChat', { chat_id })).notification_settings.use_default_mute_for).toBe(
        true,
      );
      const { unread_unmuted_count } = client.heard('updateUnreadMessageCount').findLast(isMain)!;
      return unread_unmuted_count;
    };
    // Chooses a group that isn't muted or archived, since it must count in the main list before
    // the groups are muted.
    const group = world.chats.find(
      ({ id, kind, memberIds }) =>
        kind === 'supergroup' &&
        memberIds.includes(world.userId) &&
        !world.telegram.mutedChatIds.includes(id) &&
        !world.telegram.archivedChatIds.includes(id),
    )!;
    const member = group.memberIds.find((id) => id !== world.userId)!;
    const before = await unmuted();
    telegram.as(world.userId).mutesAll('groups', 3600);
    // The muting is done by the account elsewhere, so this client must have heard of it before
    // counting again.
    await client.until('updateScopeNotificationSettings', (it) => it.notification_settings.mute_for > 0);
    // The count falls although one more message has arrived, since muted groups drop out of it.
    expect(await unmuted()).toBeLessThan(before);
  });
});

// Each row names a fault, the fields that contain it and a part of the expected refusal.
it.each([
  ['a fraction for a whole number', { chat_id: 1.5 }, 'integer'],
  ['text for yes or no', { chat_id: 1, is_pinned: 'yes' }, 'Boolean'],
  ['a type in the wrong place', { chat_id: 1, chat_list: { _: 'chat' } }, 'Unknown class'],
  ['a misspelt field', { chat_id: 1, pinned: true }, 'Unknown field "pinned" of toggleChatIsPinned'],
  [
    'a misspelt field within',
    { chat_list: { _: 'chatListFolder', id: 1 } },
    'Unknown field "id" of chatListFolder',
  ],
])('refuses %s', async (_fault, fields, refusal) => {
  await expect(client.send('toggleChatIsPinned', fields as never)).rejects.toThrow(refusal);
  // The fault is also recorded, exactly once, so a test can notice it even where the caller
  // swallows the rejection.
  expect(telegram.shapeFaults()).toEqual([expect.stringContaining(refusal)]);
});

it('gives files other numbers whenever the library starts', async () => {
  const [first, second] = await Promise.all(
    world.contactIds.slice(0, 2).map((id) => client.send('createPrivateChat', { user_id: Number(id) })),
  );
  // Contacts without a photo are skipped, which is why the last check insists that some file was
  // compared.
  const files = [first!, second!].flatMap(({ photo }) => photo?.small ?? []);
  await client.client.close();
  client = connect(telegram.port, device.folder);
  await reached(client, 'authorizationStateReady');
  for (const { id, remote } of files) {
    // After the restart the old number no longer leads to the same file, while the remote id still
    // finds it under a new number. Only remote ids may be kept between runs.
    expect((await client.send('getFile', { file_id: id })).remote.id).not.toBe(remote.id);
    expect((await client.send('getRemoteFile', { remote_file_id: remote.id })).id).not.toBe(id);
  }
  expect(files).not.toEqual([]);
});

it('tells of a place in a history that it has not read yet only the message itself', async () => {
  // Asks for up to five messages around the given one; the offset of -2 reaches towards newer
  // messages.
  const around = async (from_message_id: number) => {
    const page = { chat_id: ownGroupId, from_message_id, offset: -2, limit: 5 };
    return (await client.send('getChatHistory', page)).messages.map((message) => message!.id);
  };
  // Aims 40 days after the group was created, 40 times 86,400 or 3,456,000 seconds, at a part of
  // the history this client hasn't loaded.
  const { id } = await client.send('getChatMessageByDate', {
    chat_id: ownGroupId,
    date: Math.floor(ownGroup.createdAtMs / 1000) + 40 * 86_400,
  });
  // The first answer holds only the message already known from the search by date. The same
  // request then gives four, so callers must not take a short page for the end of the history.
  expect(await around(id)).toEqual([id]);
  expect(await around(id)).toHaveLength(4);
});

it('brings what was missed during an absence or a sleep before the connection is ready', async () => {
  const isReady = ({ state }: Td.updateConnectionState) => state._ === 'connectionStateReady';
  const heard = () => client.heard('updateNewMessage').map(({ message }) => message.content);
  await client.client.close();
  // Sent while no client is running, so it can arrive only as something missed.
  telegram.as(friend).send(friend, 'Are you there?');
  client = connect(telegram.port, device.folder);
  await client.until('updateConnectionState', isReady);
  // Checked without further waiting: the message must have been heard before the connection was
  // reported ready.
  expect(heard()).toMatchObject([{ text: { text: 'Are you there?' } }]);

  const wake = telegram.loseConnection();
  telegram.as(friend).send(friend, 'Hello?');
  // This request is answered without a connection. Its round trip gives a wrongly delivered
  // message the chance to show before the count is checked.
  await client.send('getOption', { name: 'version' });
  expect(heard()).toHaveLength(1);
  wake();
  await expect.poll(heard).toHaveLength(2);
  const states = client.heard('updateConnectionState').map(({ state }) => state._);
  // Only the last three states belong to the waking; earlier ones come from the start and the loss
  // of the connection.
  expect(states.slice(-3)).toEqual([
    'connectionStateConnecting',
    'connectionStateUpdating',
    'connectionStateReady',
  ]);
});

it('answers an edit only once there is a connection, after its update', async () => {
  const contentOf = (text: string) =>
    ({ _: 'inputMessageText', text: { _: 'formattedText', text } }) as const;
  const { id } = await client.send('sendMessage', {
    chat_id: ownGroupId,
    input_message_content: contentOf('Sooon'),
  } as never);
  // A message gets its final id once it is sent, so the edit has to use the id from this update
  // and not the temporary one.
  const { message } = await client.until('updateMessageSendSucceeded', (sent) => sent.old_message_id === id);
  const wake = telegram.loseConnection();
  const edit = { chat_id: ownGroupId, message_id: message.id, input_message_content: contentOf('Soon') };
  // The updates are counted at the moment the answer arrives, so a count of 1 shows that the
  // update came first.
  const answered = client
    .send('editMessageText', edit as never)
    .then(() => client.heard('updateMessageContent').length);
  await client.send('getOption', { name: 'version' });
  expect(client.heard('updateMessageContent')).toEqual([]);
  wake();
  expect(await answered).toBe(1);
});

it('stores texts as its library cleans them, with their formats', async () => {
  // The offset counts UTF-16 units in the uncleaned text, where the word bold starts at 12.
  const bold = { _: 'textEntity', offset: 12, length: 4, type: { _: 'textEntityTypeBold' } } as const;
  const text = { _: 'formattedText', text: ' a\tb\r\n\u202ac\u030a **bold** \n', entities: [bold] } as const;
  const input_message_text = { _: 'inputMessageText', text } as const;
  const place = { chat_id: ownGroupId };
  const save = async () => {
    await client.send('setChatDraftMessage', {
      ...place,
      draft_message: { _: 'draftMessage', input_message_text } as never,
    });
    return (await client.send('getChat', place)).draft_message?.input_message_text;
  };
  // Cleaning turns the tab into a space and drops three characters before the word: the carriage
  // return, the direction mark and the combining ring. The entity moves from 12 to 9.
  const cleaned = { text: ' a b\nc **bold** \n', entities: [{ ...bold, offset: 9 }] };
  // Trimming also removes the space in front, which moves the entity on to 8. The asterisks stay,
  // as they are plain text here.
  const trimmed = { text: 'a b\nc **bold**', entities: [{ ...bold, offset: 8 }] };
  expect(await save()).toMatchObject({ text: cleaned });
  telegram.trimDrafts();
  expect(await save()).toMatchObject({ text: trimmed });
  const sent = await client.send('sendMessage', {
    ...place,
    input_message_content: input_message_text,
  } as never);
  expect(sent.content).toMatchObject({ text: trimmed });
  // Titles are cleaned too, with the tab becoming a space.
  const title = 'The\tteam';
  await client.send('setChatTitle', { ...place, title });
  expect((await client.send('getChat', place)).title).toBe('The team');
});

it('gives 64-bit numbers as text', async () => {
  const input_message_text = { _: 'inputMessageText', text: { _: 'formattedText', text: 'Later' } } as const;
  // Set as a number but read back as text, because a JavaScript number can't hold every 64-bit
  // value exactly.
  const draft_message = { _: 'draftMessage', input_message_text, effect_id: 0 } as never;
  await client.send('setChatDraftMessage', { chat_id: ownGroupId, draft_message });
  expect((await client.send('getChat', { chat_id: ownGroupId })).draft_message?.effect_id).toBe('0');
});

it('explains an error of code 406 in a service notification', async () => {
  // The notice must have been heard by the time the request is refused, as the check below doesn't
  // wait for it.
  telegram.fail('getChats', { code: 406, message: 'FROZEN', notice: 'Your account is frozen.' });
  await expect(client.send('getChats', { limit: 1 })).rejects.toMatchObject({ code: 406 });
  expect(client.heard('updateServiceNotification')[0]?.content).toMatchObject({
    text: { text: 'Your account is frozen.' },
  });
});

it('lets an administrator approve who joins', async () => {
  const { chatId } = world.telegram.publicNames.find(({ chatId }) => chatId !== ownGroup.id)!;
  const { creatorId } = world.chats.find(({ id }) => id === chatId)!;
  const chat_id = Number(chatId);
  telegram.as(creatorId).approvesMembers(chatId);
  // The user leaves first, so that joining is a real attempt. The refusal then means that the
  // request waits for approval.
  await client.send('leaveChat', { chat_id });
  await expect(client.send('joinChat', { chat_id })).rejects.toThrow('INVITE_REQUEST_SENT');
});

/**
 * Counts come separately for each chat list, so those of other lists must be passed over. The
 * constant may stand below its use because the tests run after the module has been evaluated.
 */
const isMain = ({ chat_list }: Td.updateUnreadMessageCount) => chat_list._ === 'chatListMain';
