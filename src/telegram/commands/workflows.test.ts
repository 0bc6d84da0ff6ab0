/*
 * Runs whole commands through the telegram:workflow channel of a test page and checks which steps
 * completed, what was sent to Telegram and what the result holds. The first group is about running
 * commands in general: repeated request ids, queues per chat, a change of session and unknown
 * kinds. The others go through settings, folders, private chats and groups. Answers are scripted
 * per method in page.telegram.answers, and a failing step shows up as error in the result, next to
 * the steps that completed before it.
 */
import { readdirSync } from 'node:fs';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { TelegramWorkflowInput, TelegramWorkflowResult } from '../../shared/telegram-commands';
import { createTestPage, type TestPage } from '../gate/testing';
import { createFoldersRepository } from '../mirror';
import { laterAnswer, madeChat, telegramError } from '../runtime/testing';

let page: TestPage;
/**
 * Gives each run its own request id unless a test passes one; a repeated id would be answered with
 * the earlier result instead of running again.
 */
let lastId = 0;
beforeEach(async () => {
  page = await createTestPage();
});
afterEach(() => page.dispose());

const run = (input: TelegramWorkflowInput, requestId = `request ${++lastId}`) =>
  page.ask<TelegramWorkflowResult>('telegram:workflow', { requestId, input });

/**
 * Lets work that is already due go ahead without any time passing on the test clock.
 */
const settled = () => page.clock.advance(0);

const basicGroup = madeChat(-5, { type: { _: 'chatTypeBasicGroup', basic_group_id: 5 } });
/**
 * The id is -100 whatever the kind, which lets the group tests tell an upgraded chat from the
 * basic group -5.
 */
const supergroup = (is_channel = false) =>
  madeChat(-100, { type: { _: 'chatTypeSupergroup', supergroup_id: 100, is_channel } });

describe('a command', () => {
  const rename = (chatId: number, title = 'New'): TelegramWorkflowInput => ({
    kind: 'groupInfo',
    chatId,
    title,
  });

  it('is done once, however often the page asks for it', async () => {
    page.telegram.answers.getChat = () => basicGroup;
    // The same id is used twice at once and then again after the end: all three get one result,
    // and the title is set a single time.
    const results = await Promise.all([run(rename(-5), 'one'), run(rename(-5), 'one')]);
    expect(results[1]).toEqual(results[0]);
    expect(await run(rename(-5), 'one')).toEqual(results[0]);
    expect(results[0]).toEqual({ completed: ['getChat', 'setChatTitle'], error: null, chat: basicGroup });
    expect(page.telegram.sent('setChatTitle')).toHaveLength(1);
    // An id stands for one input, so reusing it with another title is refused rather than answered
    // with the old result.
    await expect(run(rename(-5, 'Newer'), 'one')).rejects.toThrow('REQUEST_ID_REUSED');
    await expect(run(rename(-5), '')).rejects.toThrow('INVALID_REQUEST_ID');
  });

  it('waits for those of the same chat only', async () => {
    const { telegram } = page;
    const first = laterAnswer();
    telegram.answers.getChat = ({ chat_id }) => madeChat(Number(chat_id));
    // Only the first rename is held open, so whatever else is sent meanwhile did not have to wait
    // for it.
    telegram.answers.setChatTitle = ({ title }) => (title === 'first' ? first.promise : { _: 'ok' });
    const titles = () => telegram.sent('setChatTitle').map(({ title }) => title);
    const all = [run(rename(1, 'first')), run(rename(1, 'second')), run(rename(2, 'elsewhere'))];
    await settled();
    // The second rename of chat 1 is still queued, while the one of chat 2 has overtaken it.
    expect(titles()).toEqual(['first', 'elsewhere']);
    // A refused command must not block its queue: it resolves with the error in its result, and
    // the second rename still goes out.
    first.refuse(telegramError(400, 'CHAT_ADMIN_REQUIRED'));
    expect((await Promise.all(all)).map(({ error }) => error)).toEqual(['CHAT_ADMIN_REQUIRED', null, null]);
    expect(titles()).toEqual(['first', 'elsewhere', 'second']);
  });

  it('ends with the session that asked for it', async () => {
    const answer = laterAnswer();
    page.telegram.answers.getChat = () => answer.promise;
    const before = run(rename(1), 'one');
    await settled();
    // The session changes while getChat is under way, so the command is between two steps when its
    // account goes away.
    page.account.accountLifecycle.markIdentityPending();
    page.activate();
    answer.give(madeChat(1));
    // The late answer must not let the old command go on: it rejects, and no title is sent under
    // the new session.
    await expect(before).rejects.toThrow('ACCOUNT_CHANGED');
    expect(page.telegram.sent('setChatTitle')).toEqual([]);
    // The id 'one' is free again in the new session; the old outcome is not handed out for it.
    expect((await run(rename(1), 'one')).error).toBeNull();
  });

  // Plain objects inherit a property called 'constructor', so looking up the kind without checking
  // for own keys would find a function and run it.
  it.each(['constructor', 'nothing', undefined])('of an unknown kind does nothing: %s', async (kind) => {
    const before = page.telegram.requests.length;
    expect(await run({ kind } as never)).toEqual({ completed: [], error: 'UNKNOWN_WORKFLOW' });
    expect(page.telegram.requests).toHaveLength(before);
  });
});

describe('settings', () => {
  it('for downloads go to every kind of network, up to the first refusal', async () => {
    const settings = { _: 'autoDownloadSettings' } as const;
    // WiFi comes first and succeeds, Mobile is refused: two requests are sent, one is listed as
    // completed, and the remaining networks are not tried.
    page.telegram.answers.setAutoDownloadSettings = ({ type }) => {
      if ((type as { _: string })._ === 'networkTypeMobile') throw telegramError(400, 'FAILED');
    };
    expect(await run({ kind: 'autoDownloadSettings', settings })).toEqual({
      completed: ['setAutoDownloadSettings'],
      error: 'FAILED',
    });
    expect(page.telegram.sent('setAutoDownloadSettings')).toHaveLength(2);
  });

  it("for strangers' messages come with the exceptions", async () => {
    const settings = { _: 'newChatPrivacySettings' } as const;
    const rules = { _: 'userPrivacySettingRules', rules: [] } as const;
    await run({ kind: 'messagePrivacy', settings });
    // With rules the second request follows the first; the run before left them out, which leaves
    // the exceptions alone.
    expect((await run({ kind: 'messagePrivacy', settings, rules })).completed).toEqual([
      'setNewChatPrivacySettings',
      'setUserPrivacySettingRules',
    ]);
  });

  it('take a profile photo from bytes, whatever the file was called', async () => {
    const { guard, telegram } = page;
    const image = sharp({ create: { width: 200, height: 200, channels: 3, background: 'red' } });
    let sent: unknown;
    // Examines the file while the request is being answered, since the path is what Telegram would
    // read from.
    telegram.answers.setProfilePhoto = async ({ photo }) => {
      const { path } = (photo as { photo: { path: string } }).photo;
      sent = { ...(await sharp(path).metadata()), path };
    };
    telegram.answers.getMe = () => ({ _: 'user', id: 1000 });
    const bytes = new Uint8Array(await image.png().toBuffer());
    expect(await run({ kind: 'profilePhoto', bytes, fileName: '../../me.png' })).toEqual({
      completed: ['persistPhoto', 'setProfilePhoto', 'getMe'],
      error: null,
      user: { _: 'user', id: 1000 },
    });
    // A PNG went in, yet what is sent is a JPEG with a fixed name, so neither format nor name
    // depends on the upload.
    expect(sent).toMatchObject({ format: 'jpeg', path: expect.stringMatching(/photo\.jpg$/) });
    // The stored original keeps only the last part of its name: '../../me.png' becomes me.png
    // behind a 36-character prefix, and so stays inside the media directory.
    expect(readdirSync(guard.pastedMediaDir)).toEqual([expect.stringMatching(/^[-\w]{36}-me\.png$/)]);

    // The first 50 bytes are stored like any others; making the photo from them fails, so
    // persistPhoto is the only completed step and nothing is sent.
    const broken = await run({ kind: 'profilePhoto', bytes: bytes.subarray(0, 50), fileName: '' });
    expect(broken).toEqual({ completed: ['persistPhoto'], error: 'This image is corrupt or unreadable.' });
  });
});

describe('a folder', () => {
  const folder = (fields: object) => ({
    _: 'chatFolder',
    pinned_chat_ids: [],
    included_chat_ids: [],
    excluded_chat_ids: [],
    include_groups: false,
    ...fields,
  });
  // Marks the cases in which no editChatFolder may be sent, as opposed to a set of changed fields.
  const unchanged = null;

  // Each row gives a name, whether the chat shall be in the folder, the fields before and the
  // fields that change. A chat that is there by type alone can leave only by being excluded, as
  // with include_groups; the last row has flags that do not cover a basic group, so there is
  // nothing to do.
  it.each([
    ['takes a chat', true, {}, { included_chat_ids: [-5] }],
    [
      'takes back a chat',
      true,
      { included_chat_ids: [-5], excluded_chat_ids: [-5, 1] },
      { excluded_chat_ids: [1] },
    ],
    ['keeps a chat', true, { included_chat_ids: [-5] }, unchanged],
    ['gives up a chat', false, { included_chat_ids: [1, -5] }, { included_chat_ids: [1] }],
    ['gives up a pinned chat', false, { pinned_chat_ids: [-5, 1] }, { pinned_chat_ids: [1] }],
    ['gives up one of all groups', false, { include_groups: true }, { excluded_chat_ids: [-5] }],
    ['does not have a chat', false, { include_channels: true, include_contacts: true }, unchanged],
  ])('%s', async (_case, included, before, changes) => {
    const { telegram } = page;
    telegram.answers.getChat = () => basicGroup;
    telegram.answers.getChatFolder = () => folder(before);
    const { changed, error } = await run({ kind: 'folderMembership', folderId: 3, chatId: -5, included });
    expect([changed, error]).toEqual([changes !== unchanged, null]);
    // The request carries the whole folder, so fields that the command does not touch are compared
    // too.
    const edited = changes ? [folder({ ...before, ...changes })] : [];
    expect(telegram.sent('editChatFolder').map(({ folder }) => folder)).toEqual(edited);
  });

  it('of all bots gives up a bot', async () => {
    // This chat is private and nothing in it says that it is a bot; include_bots alone is enough
    // to have it excluded.
    page.telegram.answers.getChat = () => madeChat(7);
    page.telegram.answers.getChatFolder = () => folder({ include_bots: true });
    await run({ kind: 'folderMembership', folderId: 3, chatId: 7, included: false });
    expect(page.telegram.sent('editChatFolder')).toMatchObject([{ folder: { excluded_chat_ids: [7] } }]);
  });

  it('is gone from the mirror once Telegram has deleted it', async () => {
    const { db, telegram } = page;
    const folders = createFoldersRepository(db);
    const name = { _: 'chatFolderName', text: { _: 'formattedText', text: 'Work', entities: [] } } as const;
    folders.upsertFolders([{ id: 3, name: name as never }], 1);
    // While Telegram refuses, the mirror has to keep the folder, or the windows would lose one
    // that still exists.
    telegram.answers.deleteChatFolder = () => {
      throw telegramError(400, 'FAILED');
    };
    const input: TelegramWorkflowInput = { kind: 'deleteFolder', folderId: 3, leaveChatIds: [] };
    expect(await run(input)).toEqual({ completed: [], error: 'FAILED' });
    expect(folders.listFolders()).toHaveLength(1);

    delete telegram.answers.deleteChatFolder;
    expect((await run(input)).completed).toEqual(['deleteChatFolder', 'projection']);
    expect(folders.listFolders()).toEqual([]);
    // One single event for both runs: the failed attempt has announced nothing.
    expect(page.page.received('td:changed')).toEqual([expect.objectContaining({ foldersChanged: true })]);
  });
});

describe('a private chat', () => {
  // Blocking comes before the deletion and is left out entirely when it was not asked for; the
  // history is deleted either way.
  it.each([
    [true, ['getChat', 'setMessageSenderBlockList', 'deleteChatHistory']],
    [false, ['getChat', 'deleteChatHistory']],
  ])('is deleted, its bot blocked: %s', async (blockBot, completed) => {
    page.telegram.answers.getChat = () => madeChat(7);
    expect((await run({ kind: 'deletePrivateChat', chatId: 7, blockBot, revoke: true })).completed).toEqual(
      completed,
    );
    expect(page.telegram.sent('deleteChatHistory')).toMatchObject([
      { remove_from_chat_list: true, revoke: true },
    ]);
  });
});

describe('a group', () => {
  const type = {
    kind: 'groupType',
    chatId: -5,
    isPublic: true,
    username: 'team',
    approveNewMembers: true,
    protectedContent: false,
  } as const;
  const permissions = { _: 'chatPermissions' } as const;
  // The requests that follow a command on a supergroup; they are not listed among its completed
  // steps.
  const refreshed = ['getSupergroup', 'getSupergroupFullInfo'];

  // Each row gives a name, the chat that getChat answers with, the input and the steps expected in
  // order. A missing step matters as much as a present one: basic groups get no slow mode,
  // channels no join requests, and fields left out of the input cause no request.
  it.each<[string, object, TelegramWorkflowInput, string[]]>([
    [
      'is upgraded before it is made public',
      basicGroup,
      type,
      [
        'getChat',
        'upgradeBasicGroupChatToSupergroupChat',
        'setSupergroupUsername',
        'toggleSupergroupJoinByRequest',
        'toggleChatHasProtectedContent',
      ],
    ],
    [
      'stays basic while it is private',
      basicGroup,
      { ...type, isPublic: false, username: '' },
      ['getChat', 'toggleChatHasProtectedContent'],
    ],
    [
      'that is a channel asks nobody to approve members',
      supergroup(true),
      type,
      ['getChat', 'setSupergroupUsername', 'toggleChatHasProtectedContent'],
    ],
    [
      'keeps what the command does not name',
      supergroup(false),
      { kind: 'groupType', chatId: -5, isPublic: true, protectedContent: true },
      ['getChat', 'toggleChatHasProtectedContent'],
    ],
    [
      'keeps its permissions when only the slow mode changes',
      supergroup(false),
      { kind: 'groupPermissions', chatId: -5, slowMode: 10 },
      ['getChat', 'setChatSlowModeDelay'],
    ],
    [
      'that is basic has no slow mode',
      basicGroup,
      { kind: 'groupPermissions', chatId: -5, permissions, slowMode: 10 },
      ['getChat', 'setChatPermissions'],
    ],
    [
      'has a slow mode',
      supergroup(),
      { kind: 'groupPermissions', chatId: -100, permissions, slowMode: 10 },
      ['getChat', 'setChatPermissions', 'setChatSlowModeDelay'],
    ],
    [
      'is upgraded for topics',
      basicGroup,
      { kind: 'groupTopics', chatId: -5, enabled: true, tabs: false },
      ['getChat', 'upgradeBasicGroupChatToSupergroupChat', 'toggleSupergroupIsForum'],
    ],
    [
      'that is basic has no topics to lose',
      basicGroup,
      { kind: 'groupTopics', chatId: -5, enabled: false, tabs: false },
      ['getChat'],
    ],
  ])('%s', async (_case, chat, input, completed) => {
    const { telegram } = page;
    // After an upgrade the group has the new id -100, so reading it again must give the supergroup
    // and not the basic group of the row.
    telegram.answers.getChat = ({ chat_id }) => (chat_id === -100 ? supergroup() : chat);
    telegram.answers.upgradeBasicGroupChatToSupergroupChat = () => supergroup();
    const result = await run(input);
    const isUpgraded = completed.includes('upgradeBasicGroupChatToSupergroupChat');
    expect(result).toEqual({ completed, error: null, chat: isUpgraded ? supergroup() : chat });
    const isSupergroup = result.chat?.type._ === 'chatTypeSupergroup';
    // A supergroup ends with the two refreshing requests, a basic group with another getChat after
    // its last step. Where that last step was itself getChat, two of them follow each other.
    expect(telegram.requests.slice(-2).map(({ _ }) => _)).toEqual(
      isSupergroup ? refreshed : [completed.at(-1), 'getChat'],
    );
  });

  it('that cannot be upgraded keeps its type', async () => {
    page.telegram.answers.getChat = () => basicGroup;
    // Telegram answers without an error, but the chat is still basic; the command has to notice
    // this itself and stop before it sets a username.
    page.telegram.answers.upgradeBasicGroupChatToSupergroupChat = () => basicGroup;
    expect(await run(type)).toMatchObject({ error: 'GROUP_UPGRADE_FAILED' });
    expect(page.telegram.sent('setSupergroupUsername')).toEqual([]);
  });
});
