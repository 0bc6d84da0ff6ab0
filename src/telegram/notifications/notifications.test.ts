/*
 * Feeds TDLib updates and page messages to a notification service and checks what a scripted shell
 * recorded: notifications, tones, badge and opened addresses. Before each test a core, a manual
 * clock and a service are built anew and kept in shared variables, which some tests replace
 * midway. Facts reach the service by two ways: project writes them to the mirror's database, while
 * handleTdlibUpdate tells the service itself. Waiting periods pass only when a test advances the
 * clock, whereas clicks finish on the real event loop and need settled().
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createTestCore, type TestCore } from '../../core/testing';
import type { ScriptedShellOptions } from '../../platform/scripted';
import { ManualClock } from '../../shared/concurrency';
import { archiveList, mainList, privateChat, project, textMessage } from '../mirror/testing';
import { DesktopNotificationService, registerNotificationIpc } from '.';
import { describeMessageForNotification } from './describe-message';

const ada = 7;
let core: TestCore;
let service: DesktopNotificationService;
let clock: ManualClock;

/**
 * Builds everything a test uses; tests for one platform dispose of the default core and call it
 * again. The chat's title is padded with spaces so that the expected "Ada" also proves trimming.
 */
async function start(options: ScriptedShellOptions = {}) {
  core = await createTestCore(options);
  clock = new ManualClock(new Date(2026, 0, 1, 12).getTime()); // noon, local time
  service = createService();
  registerNotificationIpc({ registry: core.registry, messages: core.shell.messages, service });
  core.activate();
  project(core.db, [{ _: 'updateNewChat', chat: privateChat(ada, { title: ' Ada ' }) }]);
}

/**
 * Reads core and clock when called, so a test can put a second service on the same profile folder,
 * or on another clock, and see what survives.
 */
const createService = () =>
  new DesktopNotificationService({ ...core, getDb: () => core.db, profileFolder: core.shell.root, clock });

beforeEach(() => start());
afterEach(() => core.dispose());

/**
 * Runs on across tests; ids need to be new only within one test, since each gets its own service.
 */
let lastId = 0;
/**
 * Takes the next id and dates the message now, in seconds while the clock counts milliseconds. The
 * fields come last, so a test can override the date.
 */
const arrives = (text: string, fields: Record<string, unknown> = {}, chatId = ada) =>
  service.handleTdlibUpdate({
    _: 'updateNewMessage',
    message: textMessage(chatId, ++lastId, text, { date: clock.now() / 1_000, ...fields }),
  });
/** The same message once more. */
const comesAgain = () =>
  service.handleTdlibUpdate({
    _: 'updateNewMessage',
    message: textMessage(ada, lastId, 'Hello', { date: clock.now() / 1_000 }),
  });
/**
 * Stores the settings of topic 2 in Ada's chat in the mirror only; the service gets no update
 * about them.
 */
const inTopic = (notification_settings: object) =>
  project(core.db, [
    {
      _: 'updateForumTopic',
      chat_id: ada,
      forum_topic_id: 2,
      topic: { info: { chat_id: ada, forum_topic_id: 2 }, notification_settings },
    },
  ]);
const shown = () => core.shell.notifications.shown;
/**
 * Lets one real timer turn pass, so that the promises a click started are done; the manual clock
 * plays no part in this.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 0));

/**
 * The total is 10 above the unmuted count, so a badge that took the wrong field would show 17
 * instead of 7.
 */
const unread = (chat_list: object, unread_unmuted_count: number) => ({
  _: 'updateUnreadChatCount',
  chat_list,
  unread_count: unread_unmuted_count + 10,
  unread_unmuted_count,
  marked_as_unread_count: 0,
});

describe('a new message', () => {
  it('is told once, with the chat and its text, and a click opens it there', async () => {
    // Without this the click would leave its target waiting in the window's state instead of
    // sending it to the page.
    core.page.emit('notifications:setRouterReady', true);
    arrives(' Hello ');
    comesAgain();
    expect(shown()).toEqual([{ title: 'Ada', body: 'Hello', silent: false, closed: false }]);

    core.window.minimize();
    core.shell.notifications.click(0);
    await settled();
    expect(core.window.isFocused()).toBe(true);
    expect(core.page.received('notifications:openChat')).toEqual([{ chatId: ada, messageId: lastId }]);
  });

  // Each case ends with the same id arriving again as a plain message. That repeat would be told
  // if the service had not remembered the id when it first held the message back.
  it.each<[string, () => void]>([
    ['is the user’s own', () => arrives('Hi', { is_outgoing: true })],
    ['tells only that somebody joined', () => arrives('', { content: { _: 'messageChatJoinByLink' } })],
    [
      'was read on another device before it came',
      () => {
        // The id one above lastId is the one the next message takes, so the read mark covers
        // exactly that message.
        project(core.db, [
          { _: 'updateChatReadInbox', chat_id: ada, last_read_inbox_message_id: lastId + 1, unread_count: 0 },
        ]);
        arrives('Hi');
      },
    ],
    [
      'comes into a muted topic',
      () => {
        // The topic's own mute time counts only because use_default_mute_for is false; otherwise
        // the chat's would apply.
        inTopic({ use_default_mute_for: false, mute_for: 60 });
        arrives('Hi', { topic_id: { _: 'messageTopicForum', forum_topic_id: 2 } });
      },
    ],
    [
      'comes from a muted chat',
      () => {
        project(core.db, [
          { _: 'updateChatNotificationSettings', chat_id: ada, notification_settings: { mute_for: 60 } },
        ]);
        arrives('Hi');
      },
    ],
    [
      'is on screen already',
      () => {
        core.page.emit('notifications:setActiveChat', { chatId: ada, visible: true, focused: true });
        arrives('Hi');
      },
    ],
    [
      'comes while notifications are off',
      () => {
        // Notifications are on again before the repeat comes, so only the remembered id can keep
        // it quiet.
        service.setPreferences({ enabled: false });
        arrives('Hi');
        service.setPreferences({ enabled: true });
      },
    ],
  ])('is not told when it %s, and not later either', (_case, arrive) => {
    arrive();
    comesAgain();
    expect(shown()).toEqual([]);
  });

  it('is no longer told once it was read on another device, in its own chat or topic', () => {
    // The topic fields are spread last and replace the empty type, so one helper makes both the
    // chat's and the topic's read update.
    const read = (last_read_inbox_message_id: number, topic: object = { _: 'updateChatReadInbox' }) =>
      service.handleTdlibUpdate({ _: '', chat_id: ada, last_read_inbox_message_id, ...topic });
    const isClosed = () => shown().map(({ closed }) => closed);
    arrives('Hello');
    arrives('Are you there?');
    arrives('In the kitchen', { topic_id: { _: 'messageTopicForum', forum_topic_id: 2 } });
    // The three messages have the ids lastId - 2, lastId - 1 and lastId, so this mark reaches only
    // the first.
    read(lastId - 2);
    expect(isClosed()).toEqual([true, false, false]);
    // The mark now covers all three ids, yet the topic's notification stays: a topic is read by
    // its own mark, not by the chat's.
    read(lastId);
    expect(isClosed()).toEqual([true, true, false]);
    read(lastId, { _: 'updateForumTopic', forum_topic_id: 2 });
    expect(isClosed()).toEqual([true, true, true]);
  });

  it('is told when its chat is open behind another window', () => {
    // The id comes as text and must still match the numeric one. The missing focused field counts
    // as false, so the chat is not taken as being looked at.
    core.page.emit('notifications:setActiveChat', { chatId: String(ada), visible: true });
    arrives('Hi');
    expect(shown()).toHaveLength(1);
  });

  it.each(['reload', 'crash'] as const)('is told when its chat was on screen before a %s', (loss) => {
    core.page.emit('notifications:setActiveChat', { chatId: ada, visible: true, focused: true });
    // Both losses must clear the chat the page had reported; otherwise the message would be held
    // back for a page that no longer shows it.
    core.page[loss]();
    arrives('Hi');
    expect(shown()).toHaveLength(1);
  });

  it('is forgotten after 500 newer ones', () => {
    // While notifications are off the messages are remembered but not shown, so the one
    // notification at the end can only come from the repeat.
    service.setPreferences({ enabled: false });
    arrives('First');
    const first = lastId;
    for (let count = 0; count < 500; count++) arrives('Later');
    service.setPreferences({ enabled: true });
    // Setting the counter back makes comesAgain repeat the first id. After 500 newer ids it is no
    // longer known and is told as new.
    lastId = first;
    comesAgain();
    expect(shown()).toHaveLength(1);
  });

  // Each row gives the chat's settings, the topic's settings and the result; an empty topic means
  // a message outside any topic. In the third row the topic defers to the chat's silent sound, in
  // the fourth its own mute time of 0 overrides the muted chat.
  it.each([
    [{ sound_id: '0' }, {}, { body: 'Hi', silent: true }],
    [{ show_preview: false }, {}, { body: 'New message', silent: false }],
    [{ sound_id: '0' }, { use_default_mute_for: true, use_default_sound: true }, { silent: true }],
    [{ mute_for: 60 }, { use_default_mute_for: false, mute_for: 0 }, { body: 'Hi' }],
  ])('is told as the chat’s settings %j and the topic’s settings %j want it', (ofChat, ofTopic, told) => {
    project(core.db, [{ _: 'updateChatNotificationSettings', chat_id: ada, notification_settings: ofChat }]);
    inTopic(ofTopic);
    const topic_id = { _: 'messageTopicForum', forum_topic_id: 2 };
    arrives('Hi', Object.keys(ofTopic).length > 0 ? { topic_id } : {});
    expect(shown()).toMatchObject([told]);
  });

  it('from a new chat waits for the chat’s name and settings', async () => {
    // None of these chats is in the mirror yet, so nothing may be shown. Later chat 8 gets a name,
    // chat 9 turns out to be muted, and chat 10 stays unknown and is told under the fallback
    // title.
    for (const id of [8, 9, 10]) arrives('Secret', {}, id);
    expect(shown()).toEqual([]);
    const muted = privateChat(9, { notification_settings: { mute_for: 60 } });
    project(
      core.db,
      [privateChat(8, { title: 'Ben' }), muted].map((chat) => ({ _: 'updateNewChat', chat })),
    );
    // The preview is switched off after the messages came but before they are told, and the later
    // choice holds.
    service.setPreferences({ showPreview: false });
    await clock.advance(300);
    expect(shown()).toMatchObject([
      { title: 'Ben', body: 'New message' },
      { title: 'Zulvo', body: 'New message' },
    ]);
  });

  it('leaves at most a hundred notifications on screen, and none when the account is locked', () => {
    for (let count = 0; count < 101; count++) arrives('Hi');
    const closed = () => shown().map((notification) => notification.closed);
    // The 101st notification pushes out the oldest, so only the first is closed.
    expect(closed()).toEqual([true, ...Array(100).fill(false)]);
    core.account.accountLifecycle.markIdentityPending();
    expect(closed()).toEqual(Array(101).fill(true));
  });

  // The start belongs to the quiet hours and the end does not. From 22:00 to 07:00 is minute 1320
  // to 420, crossing midnight: 23:30 is 1410 and quiet, 06:59 is 419 and quiet, 07:00 is 420 and
  // told. Equal times, a time without its leading zero and a missing time all mean no quiet hours.
  it.each([
    ['22:00', '07:00', [21, 59], true],
    ['22:00', '07:00', [23, 30], false],
    ['22:00', '07:00', [6, 59], false],
    ['22:00', '07:00', [7, 0], true],
    ['09:00', '17:00', [9, 0], false],
    ['09:00', '17:00', [17, 0], true],
    ['09:00', '09:00', [9, 0], true],
    ['9:00', '17:00', [12, 0], true],
    [null, '17:00', [12, 0], true],
  ])('with quiet hours from %s to %s at %s: told %s', (quietHoursStart, quietHoursEnd, time, told) => {
    service.setPreferences({ quietHoursEnabled: true, quietHoursStart, quietHoursEnd });
    // The new service gets its clock at the time under test and finds the quiet hours in the
    // profile, where the earlier service stored them. arrives uses the replaced clock and service
    // too.
    clock = new ManualClock(new Date(2026, 0, 2, ...time).getTime());
    service = createService();
    arrives('Hi');
    expect(shown()).toHaveLength(told ? 1 : 0);
  });
});

describe('what was missed while the computer slept', () => {
  const connection = (state: string) =>
    service.handleTdlibUpdate({ _: 'updateConnectionState', state: { _: `connectionState${state}` } });
  // Writes the read mark to the mirror alone, so the service has to look it up when it tells what
  // was missed.
  const read = (last_read_inbox_message_id: number) =>
    project(core.db, [
      { _: 'updateChatReadInbox', chat_id: ada, last_read_inbox_message_id, unread_count: 0 },
    ]);

  it('is told in one notification, without what was read elsewhere meanwhile', async () => {
    connection('Updating');
    for (let count = 0; count < 40; count++) arrives('Missed');
    // Of the 40 messages 30 stay unread; with the one from chat 8 that makes 31 in 2 chats.
    const lastRead = lastId - 30;
    arrives('Elsewhere', {}, 8);
    // However long the connection is still updating, nothing may be told.
    await clock.advance(10_000);
    expect(shown()).toEqual([]);
    read(lastRead);
    connection('Ready');
    // A message dated now that comes after the connection is ready is told at once, ahead of the
    // summary, and is not counted in it.
    arrives('Live');
    await clock.advance(10_000);
    expect(shown()).toMatchObject([{ body: 'Live' }, { title: 'Zulvo', body: '31 new messages in 2 chats' }]);
  });

  it('counts as missed by its age too, since groups follow once the connection is ready', async () => {
    // Eight hours old: the age alone makes these messages count as missed, as no connection state
    // is sent in this test.
    const date = clock.now() / 1_000 - 8 * 3_600;
    arrives('First', { date });
    arrives('Second', { date });
    await clock.advance(2_000);
    arrives('Alone', { date });
    await clock.advance(2_000);
    arrives('Read', { date });
    // The message is read while it still waits to be gathered, so its round tells nothing.
    read(lastId);
    await clock.advance(2_000);
    expect(shown()).toMatchObject([
      { title: 'Ada', body: '2 new messages' },
      { title: 'Ada', body: 'Alone' },
    ]);
  });

  it('is told by Telegram’s clock, of which the computer’s may be hours ahead', () => {
    // Telegram's time lies two hours behind the computer's. Measured by the computer's clock a
    // message sent now would look 7200 seconds old and be taken for a missed one.
    const now = clock.now() / 1_000 - 7_200;
    const value = { _: 'optionValueInteger', value: String(now) };
    service.handleTdlibUpdate({ _: 'updateOption', name: 'unix_time', value });
    arrives('Live', { date: now });
    expect(shown()).toMatchObject([{ body: 'Live' }]);
  });

  it('is not told to the next account', async () => {
    arrives('Old', { date: 1 });
    // The old message is still waiting when the session ends, and must be dropped with it.
    core.account.accountLifecycle.markIdentityPending();
    await clock.advance(2_000);
    expect(shown()).toEqual([]);
  });
});

// Blank text falls through to the next best description, and the type may stand under either key.
// The toString row guards against a plain lookup by type name, which would find the function every
// object inherits.
it.each([
  [{ _: 'messageText', text: { text: '  ' } }, 'New message'],
  [{ '@type': 'messagePhoto', caption: { text: ' A view\n' } }, 'A view'],
  [{ _: 'messagePhoto', caption: { text: ' ' } }, 'Photo'],
  [{ _: 'messageDocument', caption: { text: '' }, document: { file_name: 'plan.pdf' } }, 'plan.pdf'],
  [{ _: 'messageAudio', audio: { title: '' } }, 'Audio'],
  [{ _: 'messageSticker', sticker: { emoji: '🎉' } }, '🎉 Sticker'],
  [{ _: 'messageSticker', sticker: {} }, 'Sticker'],
  [{ _: 'messagePoll', poll: { question: { text: 'Lunch?' } } }, 'Lunch?'],
  [{ _: 'toString' }, 'New message'],
  [undefined, 'New message'],
])('the content %j reads "%s"', (content, body) => {
  expect(describeMessageForNotification({ content } as never)).toBe(body);
});

describe('a click', () => {
  it('waits for a page that cannot open chats yet, the last one winning', async () => {
    arrives('One');
    arrives('Two');
    core.shell.notifications.click(0);
    // Each click overwrites the target waiting in the window, so only the second message is left
    // to open.
    core.shell.notifications.click(1);
    await settled();
    expect(core.page.received('notifications:openChat')).toEqual([]);
    const target = { chatId: ada, messageId: lastId };
    expect(await core.page.invoke('notifications:consumePendingOpenChat')).toEqual(target);
    // Asking takes the target away; a page that asks twice must not open the chat again.
    expect(await core.page.invoke('notifications:consumePendingOpenChat')).toBeNull();

    core.shell.notifications.click(1); // by asking, the page has shown that it is ready
    await settled();
    expect(core.page.received('notifications:openChat')).toEqual([target]);
    core.page.reload();
    core.shell.notifications.click(0);
    await settled();
    expect(core.page.received('notifications:openChat')).toHaveLength(1);
    // Reporting ready does not send the target that waits since the reload; the page has to ask
    // for it. The crash then makes the page unready again, so the count stays at 1.
    core.page.emit('notifications:setRouterReady', true);
    core.page.crash();
    core.shell.notifications.click(0);
    await settled();
    expect(core.page.received('notifications:openChat')).toHaveLength(1);
  });

  it('opens a window when there is none, or else calls the program up', async () => {
    arrives('Hi');
    // With no window and no factory set, the click can only activate the program.
    core.window.close();
    core.shell.notifications.click(0);
    await settled();
    expect(core.shell.app.heard.at(-1)).toBe('activate');

    service.windows.setWindowFactory(() => core.shell.openPage());
    core.shell.notifications.click(0);
    await settled();
    const [window] = core.shell.windows.all();
    // The new page has not reported ready, so the target waits until the page asks for it.
    expect(await window?.contents.invoke('notifications:consumePendingOpenChat')).toMatchObject({
      chatId: ada,
    });
  });

  it('is not led by a foreign page', async () => {
    const foreign = core.page.from({ url: 'https://elsewhere.example/', parent: null });
    // The report comes from a frame of another origin and must not count, so the click's target is
    // not sent.
    foreign.emit('notifications:setRouterReady', true);
    arrives('Hi');
    core.shell.notifications.click(0);
    await settled();
    expect(core.page.received('notifications:openChat')).toEqual([]);
  });
});

it('plays its own tones in the window, and lets the system sound where no window can', async () => {
  service.setPreferences({ tone: 'bell' });
  arrives('One');
  core.page.emit('notifications:setRouterReady', true);
  arrives('Two');
  service.setPreferences({ sound: false });
  expect(await core.page.invoke('notifications:testDesktopNotification')).toBe(true);
  // The first message finds no ready page and leaves the sound to the system. The second is silent
  // because the page plays the bell, and the test notification is silent because sound is off.
  expect(shown().map(({ silent }) => silent)).toEqual([false, true, true]);
  expect(core.page.received('notifications:playTone')).toEqual([{ tone: 'bell' }]);

  core.shell.notifications.supported = false;
  expect(await core.page.invoke('notifications:testDesktopNotification')).toBe(false);
});

describe('the preferences', () => {
  it('are kept in the profile, a silenced tone included', async () => {
    const file = join(core.shell.root, 'desktop-notifications.json');
    const set = (patch: object) => core.page.invoke('notifications:setPreferences', patch);
    expect(await set({ tone: 'chime' })).toMatchObject({ tone: 'chime', sound: true });
    expect(await set({ sound: true })).toMatchObject({ tone: 'chime' });
    expect(await set({ sound: false })).toMatchObject({ tone: 'none', sound: false });
    // Switching the sound off replaced the chosen tone by none, so switching it on again gives the
    // default and not the chime.
    expect(await set({ sound: true })).toMatchObject({ tone: 'default', sound: true });
    expect(readFileSync(file, 'utf8')).toContain('{\n  "enabled": true,');
    expect(createService().getPreferences()).toEqual(service.getPreferences());
    // A file cut off in the middle must lead to the defaults, not to a failure at start.
    writeFileSync(file, '{"enabled":');
    expect(createService().getPreferences()).toMatchObject({ enabled: true, tone: 'default' });
  });

  it.each([
    ['darwin', true, ['x-apple.systempreferences:com.apple.preference.notifications']],
    ['win32', true, ['ms-settings:notifications']],
    ['linux', false, []],
  ] as const)('of the system open on %s: %s', async (platform, opened, addresses) => {
    // The default core has to go first: start replaces the variable, and afterEach disposes only
    // of the core it then holds.
    core.dispose();
    await start({ platform });
    expect(await core.page.invoke('notifications:openSystemSettings')).toBe(opened);
    expect(core.shell.opener.opened.map(({ target }) => target)).toEqual(addresses);
  });
});

describe('the unread badge', () => {
  it('follows the main list on macOS, also when the count is not stored yet', async () => {
    core.dispose();
    await start({ platform: 'darwin' });
    const { attention } = core.shell;
    const update = unread(mainList, 7);
    // The count is not in the mirror yet, so the badge must come from the update itself.
    service.handleTdlibUpdate(update);
    expect(attention.badge).toBe(7);
    service.handleTdlibUpdate(unread(archiveList, 3));
    project(core.db, [update]);
    // Now the count is stored too, and a reread must give the main list's 7, not the archive's 3.
    core.broadcasts.broadcastTdChanged({ unreadCountsChanged: true } as never);
    expect(attention.badge).toBe(7);

    service.setPreferences({ badgeEnabled: false, bounceDockIcon: false });
    expect(attention.badge).toBe(0);
    service.handleTdlibUpdate(update);
    arrives('Hi');
    expect([attention.badge, attention.bounces]).toEqual([0, 0]);
    // The badge returns to 7 without a further count, so the last one was kept while the badge was
    // off.
    service.setPreferences({ badgeEnabled: true, bounceDockIcon: true });
    arrives('Hi');
    expect([attention.badge, attention.bounces]).toEqual([7, 1]);

    core.account.accountLifecycle.markIdentityPending();
    service.handleTdlibUpdate(unread(archiveList, 3));
    expect(attention.badge).toBe(7);
  });

  it('describes the taskbar button on Windows, which flashes behind other windows', async () => {
    core.dispose();
    await start({ platform: 'win32' });
    const { attention } = core.shell;
    service.handleTdlibUpdate(unread(mainList, 2));
    expect(attention.overlay).toBe('2 unread messages');
    // The window has the focus here, so its button must not flash; after the blur the same kind of
    // message makes it flash.
    arrives('Hi');
    expect([...attention.flashing]).toEqual([]);
    core.window.blur();
    arrives('Hi');
    expect([...attention.flashing]).toEqual([core.window]);
    expect(attention.badge).toBe(0);
  });
});
