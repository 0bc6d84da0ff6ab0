/*
 * Drives the conversation pane with keys, mouse, clipboard and dropped files, and checks both the
 * page and the requests that reach a simulated Telegram. Other people's actions are played from
 * outside through `app.telegram.as`. The tests share one app and one world and run in order: many
 * go on in the chat or topic that the test before left open, and leave the message field empty for
 * the next. `launch` can run again on the same profile, which is how the last test shows that
 * drafts outlast a restart. After each test the faults gathered from the current app must be
 * empty.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import sharp from 'sharp';
import type * as Td from 'tdlib-types';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { MESSAGE_ID_STEP } from '../sandbox/telegram/account/history';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';
import { useScreenReader } from './screenReader';

/**
 * Everything the tests write, the profile included, lies under this folder, so one removal at the
 * end clears it all.
 */
const folder = mkdtempSync(join(tmpdir(), 'zulvo-conversation-'));
/**
 * Made once for all launches, so that a relaunched app finds what the previous one stored.
 */
const profile = mkdtempSync(join(folder, 'profile-'));
/**
 * `spawnSync` does not throw when the program is missing; its status is then null, which makes
 * this false.
 */
const hasFfprobe = spawnSync('ffprobe', ['-version']).status === 0;
let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

async function launch(): Promise<void> {
  // The browser flag supplies an artificial microphone, so the voice note test needs no hardware.
  app = await launchApp({ profile, world: outside, browserFlags: ['--use-fake-device-for-media-stream'] });
  await app.signIn();
  await app.page.setViewportSize({ width: 1200, height: 800 });
  await app.page.locator('[data-chat-id]').first().waitFor();
  // Bound to the app just launched. After a relaunch the old watcher would still look at the app
  // that has ended, so it is replaced here.
  faults = watchFaults(app);
}

beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40] } });
  await launch();
});
afterEach(async () => expect(await faults()).toEqual([]));
afterAll(async () => {
  await app.kill();
  await outside.close();
  rmSync(folder, { recursive: true, force: true });
});

const pane = () => app.page.getByRole('region', { name: 'Conversation' });
const editor = () => pane().locator('.ProseMirror');
const button = (name: string) => pane().getByRole('button', { name, exact: true });
const menuItem = (name: string) => app.page.getByRole('menuitem', { name, exact: true });
/**
 * Matches part of a text and may find several messages, so callers take `.last()` where the same
 * words occur more than once.
 */
const message = (text: string) => pane().getByLabel('Messages', { exact: true }).getByText(text);
/**
 * Returns a polling assertion, so the matcher added by the caller is retried until the newest
 * request fits. Before the first request the value is undefined, which is simply tried again.
 */
const lastRequest = (method: string) => expect.poll(() => app.telegram.requests(method).at(-1));
/**
 * Trimmed because an empty rich text field can still report a line break. Spaces at either end of
 * a draft are therefore not compared.
 */
const draft = () => expect.poll(async () => (await editor().innerText()).trim());

async function open(chatId: string): Promise<void> {
  // The title comes from the app itself, and the header is awaited below, because keys typed
  // before the switch is complete would land in the previous chat.
  const title = await app.page.evaluate(async (id) => {
    location.hash = `/?chatId=${id}`;
    return (await window.zulvo.chats.lookup.getChat({ chatId: id })).title;
  }, Number(chatId));
  await pane().locator('header').first().getByText(title, { exact: true }).waitFor();
}

async function choose(entry: string): Promise<void> {
  await button('More options').first().click();
  await menuItem(entry).click();
}

const confirm = (name: string | RegExp) =>
  app.page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
/**
 * Goes through the app's own channel to TDLib, past the interface. The answer's type is taken on
 * the caller's word and not checked.
 */
const ask = <Answer>(method: string, params: Record<string, unknown>) =>
  app.invoke('tdlib-invoke', { method, params }) as Promise<Answer>;

/** Whether the browser has written these words among what the page stores, in either of its encodings. */
function isOnDisk(words: string): boolean {
  const storage = join(app.profile, 'browser/Default/Local Storage/leveldb');
  // LevelDB appends new writes to its log file first, so fresh words are found there before they
  // reach its sorted tables.
  const files = readdirSync(storage).filter((name) => name.endsWith('.log'));
  return files.some((name) => {
    const bytes = readFileSync(join(storage, name));
    return bytes.includes(words) || bytes.includes(words, 0, 'utf16le');
  });
}

/**
 * Returns as soon as Enter is pressed. Callers wait for the request or the message themselves.
 */
async function send(text: string): Promise<void> {
  await editor().click();
  await app.page.keyboard.type(text);
  await app.page.keyboard.press('Enter');
}

it('sends formatted text with entities counted in UTF-16 units', async () => {
  const { keyboard } = app.page;
  await open(outside.world.landmarks.showcase);
  await editor().click();
  await keyboard.type('Hi 😀 ');
  await keyboard.press('Control+b');
  await keyboard.type('loud');
  await keyboard.press('Enter');
  // “Hi ” takes 3 units, the emoji 2, being a surrogate pair, and the space 1, so “loud” begins at
  // 6. Counted in characters it would begin at 5.
  await lastRequest('sendMessage').toMatchObject({
    chat_id: Number(outside.world.landmarks.showcase),
    input_message_content: {
      text: { text: 'Hi 😀 loud', entities: [{ offset: 6, length: 4, type: { _: 'textEntityTypeBold' } }] },
    },
  });
  await message('loud').waitFor();
});

it('offers the first member first, though the list opens under the resting mouse', async () => {
  const { keyboard, mouse } = app.page;
  const options = pane().getByRole('option');
  const isSelected = (index: number) => expect.poll(() => options.nth(index).getAttribute('aria-selected'));
  await editor().click();
  await keyboard.type('@');
  // A moved mouse does select the option beneath it. This first half proves that, and leaves the
  // mouse where the second option will appear when the list opens again.
  const { x, y } = (await options.nth(1).boundingBox())!;
  await mouse.move(x + 20, y + 10);
  await isSelected(1).toBe('true');

  await keyboard.press('Escape');
  await options.first().waitFor({ state: 'detached' });
  await keyboard.press('Backspace');
  await keyboard.type('@');
  // Waits until the browser itself regards the second option as hovered, though the mouse has not
  // moved. Checked earlier, the first option could be selected merely because the hover had not
  // arrived yet.
  await app.page.waitForFunction(() => document.querySelector('[role="option"]:nth-child(2):hover'));
  await isSelected(0).toBe('true');
  await keyboard.press('Backspace');
});

it('sends a mention of a member and a link under its own words', async () => {
  const { keyboard } = app.page;
  await editor().click();
  await keyboard.type('@');
  await pane()
    .getByRole('option')
    .filter({ hasText: /@\w+_\d+$/ })
    .first()
    .click();
  await draft().toMatch(/^@\w+$/);
  // The name depends on the generated world, so it is read from the field and its length is used
  // for the entity below.
  const mention = (await editor().innerText()).trim();
  await keyboard.press('Control+k');
  await pane().getByLabel('Link text').fill('the plan');
  // Words that are no address must be refused with a message while the form stays open, so that
  // the address can be corrected in place.
  await pane().getByLabel('Link URL').fill('the plan');
  await button('Add').click();
  await pane().getByText('Enter a web address').waitFor();
  await pane().getByLabel('Link URL').fill('https://plan.invalid/a');
  await button('Add').click();
  await editor().locator('a').hover();
  await app.page.getByRole('tooltip', { name: 'https://plan.invalid/a' }).waitFor();
  await button('Send message').click();
  const type = { _: 'textEntityTypeTextUrl', url: 'https://plan.invalid/a' };
  // The link begins after the mention and one space: a mention of 6 units puts it at 7. The length
  // 8 is that of “the plan”.
  await lastRequest('sendMessage').toMatchObject({
    input_message_content: {
      text: { text: `${mention} the plan`, entities: [{ offset: mention.length + 1, length: 8, type }] },
    },
  });
});

it('makes a link of the selected words, though the form was left open for others', async () => {
  const { keyboard } = app.page;
  const label = pane().getByLabel('Link text');
  await editor().click();
  await keyboard.type('Bring the map');
  await keyboard.press('Control+k');
  await label.fill('the plan');
  await editor().click();
  // Selects the last word, “map”. Pressing Control+k again must then put it in place of the “the
  // plan” left in the open form.
  await keyboard.press('Control+Shift+ArrowLeft');
  await keyboard.press('Control+k');
  await expect.poll(() => label.inputValue()).toBe('map');
  await keyboard.press('Escape');
  await editor().fill('');
});

it('goes on writing whatever was pressed', async () => {
  const { keyboard } = app.page;
  const { landmarks, userId } = outside.world;
  // The message has to come from another member, so the user is passed over in the member list.
  const someone = outside.world.chats
    .find(({ id }) => id === landmarks.showcase)!
    .memberIds.find((id) => id !== userId)!;
  app.telegram.as(someone).send(landmarks.showcase, 'Who comes?');
  await message('Who comes?').click({ button: 'right' });
  await menuItem('👍').click();
  // From here on the pieces of one sentence are typed without clicking the field. A piece is
  // missing from the draft if the action before it failed to give the focus back.
  await keyboard.type('I');
  await pane().getByRole('button', { name: /^👍 1/ }).click();
  await keyboard.type(' do,');
  await button('Search').click();
  // Belongs to the search field. The draft compared below would contain the word too early if
  // these keys had reached the message field.
  await keyboard.type('projector');
  await button('Close search').click();
  await keyboard.type(' with');
  await button('More options').first().click();
  await keyboard.press('Escape');
  await keyboard.type(' the');
  await message('Who comes?').click();
  await keyboard.type(' projector');
  await draft().toBe('I do, with the projector');

  // On Linux, the middle button pastes what was selected.
  await keyboard.press('Control+a');
  // Drops the selection and puts the caret at the end. If the middle click pasted, a second copy
  // of the sentence would stand before the question mark.
  await keyboard.press('End');
  await message('Who comes?').click({ button: 'middle' });
  await keyboard.type('?');
  await draft().toBe('I do, with the projector?');

  await message('Who comes?').click({ button: 'right' });
  await menuItem('Select').click();
  // In selection mode a plain click adds this message to the first, which makes the two counted
  // below, and typing must still reach the draft.
  await message('The hall is free').last().click();
  await keyboard.type(' And you?');
  await draft().toBe('I do, with the projector? And you?');
  await pane().getByText('2 messages selected').waitFor();
  await button('Cancel selection').click();
  await editor().fill('');
});

it('goes on at the caret when a busy page gets the focus back', async () => {
  await editor().fill('Bring the');
  await app.page.getByLabel('Search chats').focus();
  await editor().evaluate((element: HTMLElement) => {
    element.focus();
    // Keeps the page's thread busy for 300 ms straight after the focus call, so that anything the
    // page puts off until later runs late, close to the first keys. The words must still follow
    // “Bring the” and not land in front of it.
    const end = performance.now() + 300;
    while (performance.now() < end);
  });
  await app.page.keyboard.type(' projector');
  await draft().toBe('Bring the projector');
  await editor().fill('');
});

it('selects with the mouse beyond the edges of the message field', async () => {
  const { keyboard, mouse } = app.page;
  const selected = () => app.page.evaluate(() => String(getSelection()));
  await editor().click();
  for (let line = 1; line <= 15; line++) {
    await keyboard.type(`line ${line}`);
    await keyboard.press('Shift+Enter');
  }
  const { x, y, width, height } = (await editor().boundingBox())!;
  await mouse.move(x + width / 2, y + height - 10);
  await mouse.down();
  // The drag ends 50 pixels beyond the left and the upper edge, outside the field, and the
  // selection still has to reach the first line.
  await mouse.move(x - 50, y - 50, { steps: 10 }); // the browser scrolls what the mouse first moves in
  await expect.poll(selected).toMatch(/^line 1\n/);
  await mouse.up();
  // Typing replaces what is selected, so a draft of just “All” proves that the drag covered the
  // whole text.
  await keyboard.type('All');
  await draft().toBe('All');

  await editor().click({ button: 'right' });
  await menuItem('Undo').click();
  await draft().toMatch(/^line 1\n/);
  await editor().click({ button: 'right' });
  await menuItem('Redo').click();
  await draft().toBe('All');

  await editor().press('Control+a');
  await app.page.getByLabel('Search chats').click();
  // The whole text was selected when the field lost the focus. A click at its left edge must place
  // the caret there; if the old selection came back, “Not ” would replace “All”.
  await editor().click({ position: { x: 2, y: 18 } });
  await keyboard.type('Not ');
  await draft().toBe('Not All');
  await editor().fill('');
});

it('takes custom emoji along with the copied text, and lets the user write between them', async () => {
  const { keyboard } = app.page;
  const text = 'Bring 🎉👍 home';
  const { stickers } = await ask<Td.stickers>('getStickers', {
    sticker_type: { _: 'stickerTypeCustomEmoji' },
    query: '🎉',
    limit: 1,
  });
  const { custom_emoji_id } = stickers[0]!.full_type as Td.stickerFullTypeCustomEmoji;
  const type = { _: 'textEntityTypeCustomEmoji', custom_emoji_id };
  // “Bring ” takes 6 units, so the first emoji fills 6 and 7 and the second begins at 8. Each is a
  // surrogate pair, hence the length 2.
  const entities = [6, 8].map((offset) => ({ _: 'textEntity', offset, length: 2, type }));
  const input_message_content = { _: 'inputMessageText', text: { _: 'formattedText', text, entities } };
  // Sent past the editor, so that copying and editing start from a message whose entities are
  // known exactly.
  await ask('sendMessage', { chat_id: Number(outside.world.landmarks.showcase), input_message_content });

  const sent = message('Bring').last();
  await expect.poll(() => sent.locator('svg, img, video').count()).toBe(2);
  // Three clicks select the whole line. The point near the corner hits the text and not an emoji.
  await sent.click({ clickCount: 3, position: { x: 10, y: 10 } });
  await keyboard.press('Control+c');
  await editor().click();
  await keyboard.press('Control+v');
  await draft().toBe(text);
  await editor().fill('');

  await sent.click({ button: 'right' });
  await menuItem('Edit').click();
  const emoji = editor().getByAltText('🎉');
  // An image has no natural width until it has loaded. The place clicked next is measured from its
  // box, so the loading is awaited first.
  await expect.poll(() => emoji.evaluate((image: HTMLImageElement) => image.naturalWidth)).not.toBe(0);
  const { x, y, width, height } = (await emoji.boundingBox())!;
  // Three pixels inside the right edge of the first emoji, so the caret has to settle between two
  // images with no text there. The edited text shows “two” in exactly that place.
  await app.page.mouse.click(x + width - 3, y + height / 2);
  await keyboard.type('two');
  await keyboard.press('Enter');
  await lastRequest('editMessageText').toMatchObject({
    input_message_content: { text: { text: 'Bring 🎉two👍 home' } },
  });
});

it('keeps the rings and the lines of what is pasted or dictated', async () => {
  const { keyboard } = app.page;
  const search = app.page.getByLabel('Search chats');
  // Here the ring is a separate combining character after the letter. Both fields must turn the
  // pair into one character, so the 6 units of this word become the 5 of “Målet”.
  await app.page.evaluate((name) => navigator.clipboard.writeText(name), 'Ma\u030alet');
  for (const [field, read] of [
    [editor(), () => editor().innerText()],
    [search, () => search.inputValue()],
  ] as const) {
    await field.click();
    await keyboard.press('Control+v');
    // `insertText` delivers text without key presses, as dictation does, and so takes another way
    // into the field than pasting.
    await keyboard.insertText(' u\u030a');
    await expect.poll(read).toBe('M\u00e5let \u016f');
    await field.fill('');
  }

  await editor().click();
  await keyboard.insertText('u\u030a\nand more');
  await draft().toBe('\u016f\nand more');
  await editor().fill('');
});

it('is heard, answered and tidied up by keys alone', async () => {
  const { keyboard } = app.page;
  const { landmarks, userId, people, chats } = outside.world;
  const { memberIds } = chats.find(({ id }) => id === landmarks.showcase)!;
  // Taken from `people`, because the name is needed to check what is announced, and limited to
  // members of the chat, because this person writes in it.
  const friend = people.find(({ id }) => id !== userId && memberIds.includes(id))!;
  const { hears, move, moveUntil } = await useScreenReader(app.page);
  // Stands in for the outer `choose` within this test, using the menu key on whatever has the
  // focus instead of the mouse.
  const choose = async (entry: string) => {
    await move('ContextMenu');
    await moveUntil('ArrowDown', ({ focus }) => focus === entry);
    await keyboard.press('Enter');
  };

  await open(landmarks.showcase);
  await editor().focus();
  const write = app.telegram.as(friend.id).send;
  for (const text of ['Who has the key?', 'I am at the door', 'It rains']) write(landmarks.showcase, text);
  await hears(({ said }) =>
    said.includes(`${`${friend.firstName} ${friend.lastName}`.trim()}: Who has the key?`),
  );

  // `moveUntil` gives the number of presses it took. With 4 presses to reach the log, 1 for PageUp
  // and 12 down to the message, the sum checked below is 4 + 1 + 12 / 2 = 11, under the limit of
  // 15.
  const wayIn = await moveUntil('Shift+Tab', ({ roles }) => roles.includes('log'));
  await move('PageUp');
  const wayDown = await moveUntil('ArrowDown', ({ focus }) => focus.includes('Who has the key?'));
  // Both ends of the screen are near, so the farthest message is in its middle.
  expect(wayIn + 1 + wayDown / 2).toBeLessThan(15);
  await hears(({ focus }) => focus.startsWith(friend.firstName));
  await choose('Reply');
  // `roles[0]` is compared where the focused element itself matters, and `includes` where it is
  // enough to be somewhere inside.
  await hears(({ roles, said }) => roles[0] === 'textbox' && said.includes(': “Who has the key?”'));
  await keyboard.type('I have');
  await keyboard.press('Enter');
  await message('I have').waitFor();
  expect(app.telegram.requests('sendMessage').at(-1)?.reply_to).toBeTruthy();

  await moveUntil('Shift+Tab', ({ focus }) => focus.startsWith('You'));
  await choose('Select');
  await hears(({ focus }) => focus.startsWith('Selected'));
  // The same entry takes the selection back, and the screen reader must say that nothing is
  // selected any more.
  await choose('Select');
  await hears(({ focus, said }) => focus.startsWith('You') && said.includes('No messages selected'));
  await choose('Select');
  await move('ArrowUp');
  // Once a message is selected, Space adds the focused one without the menu.
  await keyboard.press('Space');
  await hears(({ focus, said }) => focus.startsWith('Selected') && said.includes('2 messages selected'));
  await moveUntil('Tab', ({ focus }) => focus === 'Delete');
  await move('Enter');
  // The first Delete asks for confirmation, so a second button of the same name has to be reached
  // and pressed.
  await moveUntil('Tab', ({ focus }) => focus === 'Delete');
  await keyboard.press('Enter');
  // The message that had the focus is gone, so the focus must return to the message field and not
  // be lost.
  await hears(({ roles, said }) => said.includes('2 messages deleted') && roles[0] === 'textbox');

  // Each kind of message is heard with its writer and what it is, and none with only its time.
  const writers = ['You', ...people.map((person) => `${person.firstName} ${person.lastName}`.trim())];
  await moveUntil('Shift+Tab', ({ roles }) => roles.includes('log'));
  // The search goes upwards and each pattern starts where the last one stopped, so the patterns
  // have to stand in the order of the messages from the newest to the oldest.
  for (const words of [
    /: “The hall is free from six\.” Then let us start at seven\. .*Read/,
    /When shall we meet\? Friday evening, Saturday morning, Sunday/,
    /🎉/,
    /🌸 Sticker/,
    /Voice message, 0:07/,
    /Video message, 0:05/,
    /GIF/,
    /Video.* What do you think\?/,
  ]) {
    await moveUntil('ArrowUp', ({ focus }) => {
      const writer = writers.find((name) => focus.startsWith(`${name} `));
      // Cuts off the writer's name and the premium badge, so that the rest is what the message
      // says. “Ann Lee 10:42 AM” would leave “10:42 AM”, a bare time, which the next line refuses.
      // The check also covers messages passed on the way to a match.
      const content = focus.slice(writer?.length).replace('Telegram Premium', '').trim();
      expect(content).not.toMatch(/^\d\d:\d\d [AP]M/);
      return writer !== undefined && words.test(content);
    });
  }

  // A comment under a post is reached like any message.
  await open(outside.world.telegram.discussions[0]!.channelId);
  await editor().focus();
  // The log also contains buttons, so the walk goes on until the focus is in it but not on a
  // button. Tab from there leads to the number of comments.
  await moveUntil('Shift+Tab', ({ roles }) => roles.includes('log') && roles[0] !== 'button');
  await moveUntil('Tab', ({ focus }) => /^\d+ Comments$/.test(focus));
  await keyboard.press('Enter');
  await hears(({ focus }) => focus === 'Comment');
  await keyboard.type('I can bring it');
  await keyboard.press('Enter');
  await moveUntil('Shift+Tab', ({ focus }) => /^You .*I can bring it/.test(focus));
  await choose('Delete');
  // After the deletion the focus must stay among the comments, on one that is not the user's.
  await hears(({ focus, roles }) => roles.includes('log') && !focus.startsWith('You'));
  await moveUntil('ArrowUp', ({ focus }) => focus.includes('In reply to'));
  await keyboard.press('Escape');
  // The next tests type without opening a chat and count on this one.
  await open(landmarks.showcase);
});

it('leads past the messages by Tab, to the list of chats and back', async () => {
  await editor().focus();
  // Counts the presses until the focus is on or inside the place, and gives 0 if it is there
  // already. It has no limit of its own, so a place out of reach ends in the test's timeout.
  const pressUntil = async (key: string, place: Locator) => {
    let presses = 0;
    for (; !(await place.evaluate((element) => element.matches(':focus-within'))); presses++)
      await app.page.keyboard.press(key);
    return presses;
  };
  // The way from the message field to the open chat in the list leads past the messages. The limit
  // would soon be exceeded if each message were a stop for Tab.
  expect(await pressUntil('Shift+Tab', app.page.locator('[data-chat-id][aria-current]'))).toBeLessThan(15);
  expect(await pressUntil('Tab', editor())).toBeLessThan(15);
});

it('chooses an emoji by keys alone', async () => {
  const { keyboard } = app.page;
  const { hears, move, moveUntil } = await useScreenReader(app.page);
  // Emoji are compared by their place on the screen, because the arrow keys should follow the grid
  // as it is seen.
  const place = () =>
    app.page.evaluate(() => {
      const { left, top } = document.activeElement!.getBoundingClientRect();
      return { left, top };
    });
  await editor().focus();
  await moveUntil('Tab', ({ focus }) => focus === 'Toggle emoji picker');
  await keyboard.press('Enter');
  await hears(({ focus }) => focus === 'Search emoji');
  await move('ArrowDown');
  const first = await place();
  // Right, down and left must end directly below the start: the same left edge and a greater top.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowLeft']) await move(key);
  const below = await place();
  expect([below.left, below.top > first.top]).toEqual([first.left, true]);
  await move('End');
  await move('Home');
  await move('Tab');
  await hears(({ roles }) => roles.includes('toolbar'));
  // Going back must return to the emoji left before, because Enter then chooses it and closes the
  // way round through the toolbar.
  await move('Shift+Tab');
  await keyboard.press('Enter');
  await hears(({ roles }) => roles[0] === 'textbox');
  await draft().toMatch(/^\p{Emoji}/u);
  await keyboard.press('Escape');
  await editor().fill('');
});

it('sends a poll and a sticker', async () => {
  const { keyboard } = app.page;
  // Two buttons share this name. The chat menu uses the first, and the one for attachments and
  // polls is the last.
  await button('More options').last().click();
  await menuItem('Create poll').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByRole('textbox').first().click();
  await keyboard.type('Lunch?');
  for (const option of ['Soup', 'Salad']) {
    // Enter leads from the question to the first option, and from there to the next, so the mouse
    // is not needed in between.
    await keyboard.press('Enter');
    await keyboard.type(option);
  }
  await dialog.getByRole('button', { name: 'Create', exact: true }).click();
  await message('Lunch?').waitFor();

  await button('Toggle emoji picker').click();
  await app.page.getByRole('tab', { name: 'Stickers' }).waitFor();
  // With the focus on nothing, Escape goes to the page as a whole, where it could just as well be
  // taken as leaving the chat.
  await app.page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await keyboard.press('Escape'); // closes the picker, not the chat
  await app.page.getByRole('tab', { name: 'Stickers' }).waitFor({ state: 'hidden' });
  await button('Toggle emoji picker').click();
  await app.page.getByRole('tab', { name: 'Stickers' }).click();
  await app.page.getByRole('tabpanel').getByRole('button').first().click();
  await lastRequest('sendMessage').toMatchObject({ input_message_content: { _: 'inputMessageSticker' } });
});

it('sends dropped pictures as one album', async () => {
  const files = ['a.png', 'b.png'].map((name) => join(folder, name));
  const picture = sharp({ create: { width: 64, height: 48, channels: 3, background: 'teal' } });
  // Cloned, so that each file is written from a pipeline of its own.
  for (const file of files) await picture.clone().toFile(file);
  // The drop goes through the DevTools protocol, which lets the browser hand files from the disk
  // to the page, as a file manager would.
  const browser = await app.page.context().newCDPSession(app.page);
  const { x, y } = (await editor().boundingBox())!;
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await browser.send('Input.dispatchDragEvent', { type, x: x + 10, y: y + 10, data });
  }
  // The preview of the last picture is awaited, since sending earlier could leave it out of the
  // album.
  await button('Preview b.png').waitFor();
  await button('Send message').click();
  await lastRequest('sendMessageAlbum').toMatchObject({
    input_message_contents: [{ _: 'inputMessagePhoto' }, { _: 'inputMessagePhoto' }],
  });
});

it('sends a voice note as mono Opus in OGG', async () => {
  await button('Record voice message').click();
  // Waits until the recorder shows at least two seconds, 0:02 to 0:59. Times inside the message
  // list are excluded, because the 0:07 of an older voice message would match at once.
  await pane()
    .getByText(/^0?0:(0[2-9]|[1-5]\d)/)
    .and(pane().locator(':not([aria-label="Messages"] *)'))
    .first()
    .waitFor();
  await button('Send voice message').click();
  await lastRequest('sendMessage').toMatchObject({ input_message_content: { _: 'inputMessageVoiceNote' } });
  const sent = app.telegram.requests('sendMessage').at(-1)?.input_message_content;
  const { path } = (sent as { voice_note: { path: string } }).voice_note;
  const bytes = readFileSync(path);
  // In the Opus header the 8 letters of “OpusHead” are followed by one byte of version and then
  // the number of channels. If the word starts at byte 28, the number is at 28 + 8 + 1 = 37.
  const channelCount = bytes[bytes.indexOf('OpusHead') + 'OpusHead'.length + 1];
  expect([bytes.toString('latin1', 0, 4), channelCount]).toEqual(['OggS', 1]);

  // Checked with ffprobe too, where it is installed.
  if (!hasFfprobe) return;
  const entries = 'stream=codec_name,channels:format=format_name';
  // Throws if ffprobe cannot read the file, which fails the test before the report is compared.
  const report = execFileSync('ffprobe', ['-v', 'error', '-show_entries', entries, '-of', 'json', path]);
  expect(JSON.parse(report.toString())).toMatchObject({
    streams: [{ codec_name: 'opus', channels: 1 }],
    format: { format_name: 'ogg' },
  });
});

it('finds a message by its text, and shows what is pinned', async () => {
  const { showcase } = outside.world.landmarks;
  const me = app.telegram.as(outside.world.userId);
  // Sent from outside the page but in the user's name. The id is kept, because the same message is
  // pinned below.
  const needle = me.send(showcase, 'A quokka came by');
  await button('Search').click();
  await pane().getByPlaceholder('Search messages...').fill('quokka');
  await pane().getByText('1 of 1', { exact: true }).waitFor();
  await pane().getByRole('list', { name: 'Search results' }).getByRole('button').click();
  await message('A quokka came by').waitFor();
  await button('Close search').click();

  me.pins(showcase, needle.id);
  await pane().getByTitle('Pinned messages').getByText('A quokka came by').waitFor();
});

it('ends the search by Escape in its field, and says so when a chosen day has no messages', async () => {
  const today = pane().locator('[aria-current="date"]');
  await button('Search').click();
  await button('Jump to date').click();
  // Escape in the calendar closes just the calendar, and the search stays open.
  await today.press('Escape');
  await today.waitFor({ state: 'detached' });
  await button('Jump to date').click();
  // In the search field the same key ends the whole search, even with the calendar open.
  await pane().getByLabel('Search messages').press('Escape');
  await button('Close search').waitFor({ state: 'detached' });
  await button('Search').click();
  await button('Jump to date').click();
  // Answers the next question for a day with “not found”, which the app has to explain in words.
  // The failure is expected and must not count as a fault.
  app.telegram.fail('getChatMessageByDate', { code: 404, message: 'Not Found' });
  await today.click();
  await app.page.getByText(/^No messages on /).waitFor();
  await button('Close search').click();
});

it('jumps to the day on which a group began', async () => {
  const { fewRightsGroup } = outside.world.landmarks;
  // Message ids from the server are multiples of this step, so the step itself is the id of the
  // group's first message.
  const first = await ask<Td.message>('getMessage', {
    chat_id: Number(fewRightsGroup),
    message_id: MESSAGE_ID_STEP,
  });
  // Telegram counts in seconds and `Date` in milliseconds.
  const day = new Date(first.date * 1000);
  await open(fewRightsGroup);
  await button('Search').click();
  await button('Jump to date').click();
  const month = pane()
    .locator('search')
    .getByText(day.toLocaleDateString('en-US', { month: 'long', year: 'numeric' }));
  // `isVisible` answers at once without waiting, so the calendar must be there before the loop
  // starts to turn its pages.
  await button('Previous month').waitFor();
  while (!(await month.isVisible())) await button('Previous month').press('Enter');
  // The day is matched exactly, because “1” would otherwise also find 10 to 19, 21 and 31.
  await pane()
    .locator('search')
    .getByRole('button', { name: String(day.getDate()), exact: true })
    .click();
  await pane().locator(`[data-message-id="${first.id}"]`).waitFor();
  await button('Close search').click();
});

it('answers a bot through its keyboard', async () => {
  const { keyboardBot } = outside.world.landmarks;
  await open(keyboardBot);
  await button('Plan a meetup').click();
  await lastRequest('sendMessage').toMatchObject({
    chat_id: Number(keyboardBot),
    input_message_content: { text: { text: 'Plan a meetup' } },
  });
});

it('creates a topic and writes into it, and keeps its draft there', async () => {
  const forumId = outside.world.telegram.forums[0]!.chatId;
  const topics = pane().getByRole('navigation', { name: 'Topics' });
  await open(forumId);
  await topics.waitFor();
  await choose('Create Topic');
  // The spaces around the name must be cut off: the topic is looked up below as plain “Regatta”.
  await app.page.getByPlaceholder('Enter topic name...').fill('  Regatta ');
  await app.page.keyboard.press('Enter');
  await topics
    .getByRole('button', { name: /Regatta/ })
    .first()
    .click();
  await button('Topic options').getByText('# Regatta').waitFor();

  await send('Who brings the sails?');
  await message('Who brings the sails?').waitFor();
  const { items } = await app.invoke('td:listForumTopics', { chatId: forumId });
  // The thread id comes from the app's list of topics, so the request can be checked for going to
  // this topic and not to the group in general.
  const threadId = Number(items.find(({ name }) => name === 'Regatta')?.messageThreadId);
  await lastRequest('sendMessage').toMatchObject({ topic_id: { forum_topic_id: threadId } });

  // Left unsent on purpose. It must be absent in General and present again on the way back.
  await app.page.keyboard.type('only here');
  await topics.getByRole('button', { name: /^General/ }).click();
  await draft().toBe('');
  await topics.getByRole('button', { name: /^Regatta/ }).click();
  await draft().toBe('only here');

  // Leaving a group whose topics are tabs takes its header along.
  const showAs = (has_forum_tabs: boolean) => {
    const supergroup_id = Number(outside.world.chats.find(({ id }) => id === forumId)!.groupId);
    return ask('toggleSupergroupIsForum', { supergroup_id, is_forum: true, has_forum_tabs });
  };
  const width = async () => (await topics.boundingBox())!.width;
  // The width of the side list, remembered to recognise both layouts: topics shown as tabs take up
  // more, and switching back must give exactly this width.
  const listWidth = await width();
  await showAs(true);
  await expect.poll(width).toBeGreaterThan(listWidth);
  await open(outside.world.landmarks.fewRightsGroup);
  // Two headers would mean that the one belonging to the tabs had stayed behind.
  expect(await pane().locator('header').count()).toBe(1);
  await open(forumId);
  await showAs(false);
  await expect.poll(width).toBe(listWidth);

  // A small window has room for the topics only in a row.
  await app.page.setViewportSize({ width: 900, height: 600 });
  // The wheel turns downwards, yet the row of topics must move sideways. Each poll turns it again,
  // since the effect may show only after the position was read.
  const scrollByWheel = async () => {
    await topics.hover();
    await app.page.mouse.wheel(0, 100);
    return topics.evaluate(({ scrollLeft }) => scrollLeft);
  };
  await expect.poll(scrollByWheel).toBeGreaterThan(0);
  // Back to the size set at launch, on which the later tests rely.
  await app.page.setViewportSize({ width: 1200, height: 800 });
});

it('keeps what is written in a topic that a colleague deletes, and sends it nowhere', async () => {
  const { chatId } = outside.world.telegram.forums[0]!;
  const topics = pane().getByRole('navigation', { name: 'Topics' });
  const { items } = await app.invoke('td:listForumTopics', { chatId });
  // General is passed over, and so is Regatta, which the next test still needs.
  const { messageThreadId, name } = items.find((topic) => !topic.isGeneral && topic.name !== 'Regatta')!;
  await topics.getByRole('button', { name: name! }).first().click();
  await button('Topic options').getByText(`# ${name}`).waitFor();
  const { creatorId } = outside.world.chats.find(({ id }) => id === chatId)!;
  // Counted before the deletion, so that any message sent afterwards shows as a longer list.
  const sent = app.telegram.requests('sendMessage').length;
  await app.page.keyboard.type('This is what we ');
  app.telegram.as(creatorId).deletesTopic(chatId, Number(messageThreadId));
  await pane().getByText('This topic was deleted.').waitFor();
  // Typed without a click: the deletion must take neither the focus nor the words already there,
  // and Enter must neither send nor clear them.
  await app.page.keyboard.type('can spend');
  await app.page.keyboard.press('Enter');
  await draft().toBe('This is what we can spend');
  expect(app.telegram.requests('sendMessage')).toHaveLength(sent);
  // Leaves Regatta open, which is the topic the next test renames and deletes.
  await topics
    .getByRole('button', { name: /Regatta/ })
    .first()
    .click();
});

it('renames the open topic, and deletes it', async () => {
  const topics = pane().getByRole('navigation', { name: 'Topics' });
  await button('Topic options').click();
  await menuItem('Manage').click();
  await app.page.getByLabel('Topic name').fill('Harbour day');
  await confirm('Save');
  await button('Topic options').getByText('# Harbour day').waitFor();

  await topics.getByRole('button', { name: /^Harbour day/ }).click({ button: 'right' });
  await menuItem('Delete').click();
  await confirm('Delete');
  await topics.getByText('Harbour day', { exact: true }).waitFor({ state: 'hidden' });
  await button('Topic options').waitFor({ state: 'hidden' });
});

it('mutes a chat without undoing its other settings, clears it and deletes it', async () => {
  const chat_id = Number(outside.world.landmarks.keyboardBot);
  await open(String(chat_id));
  await choose('Mute notifications');
  await menuItem('Disable sound').click();
  await lastRequest('setChatNotificationSettings').toMatchObject({
    notification_settings: { use_default_sound: false },
  });
  await choose('Mute notifications');
  // The request carries all settings of the chat at once, so muting must send along the sound that
  // was switched off just before. One hour is 60 × 60 = 3600 seconds.
  await menuItem('Mute for 1 hour').click();
  await lastRequest('setChatNotificationSettings').toMatchObject({
    chat_id,
    notification_settings: { mute_for: 3600, use_default_sound: false, use_default_show_preview: true },
  });

  await choose('Clear history');
  await confirm('Delete');
  await lastRequest('deleteChatHistory').toMatchObject({
    chat_id,
    remove_from_chat_list: false,
    revoke: false,
  });
  await message('Plan a meetup').waitFor({ state: 'hidden' });
  await choose('Delete chat');
  await confirm('Delete');
  await pane().waitFor({ state: 'hidden' });
  // The same method serves for clearing and for deleting. Only `remove_from_chat_list` tells them
  // apart: false above, true here.
  await lastRequest('deleteChatHistory').toMatchObject({ chat_id, remove_from_chat_list: true });
});

it('stays in a group until Telegram has let the user go', async () => {
  const { slowModeGroup } = outside.world.landmarks;
  await open(slowModeGroup);
  // Refuses one attempt. The dialog must stay open with the reason, so that the second
  // confirmation can succeed.
  app.telegram.fail('leaveChat', { code: 400, message: 'Not just now' });
  await choose('Leave group');
  await confirm(/^Leave/);
  await app.page.getByRole('dialog').getByText('Not just now').waitFor();
  await confirm(/^Leave/);
  await pane().waitFor({ state: 'hidden' });
  await lastRequest('leaveChat').toMatchObject({ chat_id: Number(slowModeGroup) });
});

it('comments under a channel post', async () => {
  const { channelId, groupId } = outside.world.telegram.discussions[0]!;
  app.telegram.as(outside.world.userId).send(channelId, 'News of the day');
  await open(channelId);
  await pane().getByRole('button', { name: 'Leave a Comment' }).last().click();
  const discussion = pane().getByRole('region', { name: 'Discussion' });
  await discussion.getByText('Discussion started').waitFor();
  await discussion.getByPlaceholder('Comment...').fill('Well said, truly');
  await app.page.keyboard.press('Enter');
  // Comments live in the group linked to the channel, so the request names the group and a thread,
  // though the user is looking at the channel.
  await lastRequest('sendMessage').toMatchObject({
    chat_id: Number(groupId),
    topic_id: { _: 'messageTopicThread' },
  });
  // The comment is shown once, not as a pending copy next to the one that was sent.
  await expect.poll(() => discussion.getByText('Well said, truly').count()).toBe(1);
  await discussion.getByText('1 Comment', { exact: true }).waitFor();
  app.telegram.fail('sendMessage', { code: 400, message: 'TOPIC_CLOSED' });
  await app.page.keyboard.type('Too late');
  await app.page.keyboard.press('Enter');
  await discussion.getByText('This topic is closed.').waitFor();
  // The refused words must still be in the field, so that the user does not have to write them
  // again.
  expect(await discussion.getByPlaceholder('Comment...').inputValue()).toBe('Too late');

  // After a long sleep, Telegram does not report what came meanwhile.
  const { message_id: replyTo } = app.telegram.requests('sendMessage').at(-1)!.reply_to as {
    message_id: number;
  };
  const findAgain = app.telegram.loseSightOf(groupId);
  // Sent between losing and regaining sight of the group, so no report of it arrives. The open
  // discussion has to fetch it by itself.
  app.telegram.as(outside.world.userId).send(groupId, 'Added in the night', { replyTo });
  findAgain();
  await discussion.getByText('Added in the night').waitFor();
});

it('lets the reader stay among older comments, and closes them before the chat', async () => {
  const { groupId } = outside.world.telegram.discussions[0]!;
  const discussion = pane().getByRole('region', { name: 'Discussion' });
  // The discussion was left open by the previous test, and the list of posts lies behind it.
  await discussion.getByRole('button', { name: 'Back' }).click();
  const comments = pane().getByRole('button', { name: /^\d+ comments$/i });
  await comments.first().click();
  const field = discussion.getByPlaceholder('Comment...');
  // The scrolling element is found by its build, as the parent of the box that directly holds the
  // comments.
  const scroller = discussion.locator('div:has(> div > article)');
  await scroller.waitFor();
  // Rounded, because `scrollTop` can be a fraction. With 2000 of content, 600 in view and scrolled
  // to 1400, the distance is 0.
  const distanceToEnd = () =>
    scroller.evaluate((list) => Math.round(list.scrollHeight - list.clientHeight - list.scrollTop));
  await expect.poll(distanceToEnd).toBe(0);

  await field.fill('A first word');
  await app.page.keyboard.press('Enter');
  await lastRequest('sendMessage').toMatchObject({
    input_message_content: { text: { text: 'A first word' } },
  });
  // The user's own comment is sent first because its request names the thread, which the other
  // writer's comment then has to reply to.
  const { message_id: replyTo } = app.telegram.requests('sendMessage').at(-1)!.reply_to as {
    message_id: number;
  };
  await scroller.evaluate((list) => list.scrollTo({ top: 0 }));
  const writerId = outside.world.chats
    .find(({ id }) => id === groupId)!
    .memberIds.find((id) => id !== outside.world.userId)!;
  const comment = app.telegram.as(writerId).send(groupId, 'Another view', { replyTo });
  // Waits for `attached` and not for visibility, since the comment arrives below the part the
  // reader is looking at.
  await discussion.getByText('Another view').waitFor({ state: 'attached' });
  const { hears } = await useScreenReader(app.page);
  await hears(({ said }) => said.includes(': Another view'));
  app.telegram.as(writerId).deletes(groupId, [comment.id]);
  await discussion.getByText('Another view').waitFor({ state: 'detached' });
  // Neither the arrival nor the deletion of the comment may have moved the reader from the top.
  expect(await scroller.evaluate((list) => list.scrollTop)).toBe(0);

  // Escape closes the discussion and leaves the chat behind it open.
  await field.press('Escape');
  await discussion.waitFor({ state: 'hidden' });
  await pane().getByLabel('Messages', { exact: true }).waitFor();
});

it('keeps a draft in its chat through a switch, a notification, an edit, a reload, a restart and a power cut', async () => {
  const { showcase, fewRightsGroup } = outside.world.landmarks;
  await open(showcase);
  await send('A tpyo');
  await lastRequest('sendMessage').toMatchObject({ input_message_content: { text: { text: 'A tpyo' } } });
  await app.page.keyboard.type('half a thought');

  await open(fewRightsGroup);
  await draft().toBe('');
  await open(showcase);
  await draft().toBe('half a thought');
  // A click on the chat that is already open must not reset its draft.
  await app.page.locator(`[data-chat-id="${showcase}"]`).first().click();
  await draft().toBe('half a thought');

  const { mutedChatIds, archivedChatIds, privateChatIds } = outside.world.telegram;
  const { draftChats, blockedPeople } = outside.world.landmarks;
  // The friend's chat has to raise a notification and open with an empty field, so muted and
  // archived chats, those with drafts and blocked people are left out.
  const unsuitable = [...mutedChatIds, ...archivedChatIds, ...draftChats, ...blockedPeople];
  const friendId = outside.world.contactIds.find(
    (id) => privateChatIds.includes(id) && !unsuitable.includes(id),
  )!;
  const notification = () => app.notifications.shown.findIndex(({ body }) => body === 'Are you there?');
  // A private chat has the id of the other person, so the friend's id stands for both the sender
  // and the chat.
  app.telegram.as(friendId).send(friendId, 'Are you there?');
  await expect.poll(notification).not.toBe(-1);
  app.notifications.click(notification());
  await message('Are you there?').waitFor();
  await draft().toBe('');
  await open(showcase);
  await draft().toBe('half a thought');

  await message('A tpyo').click({ button: 'right' });
  await menuItem('Edit').click();
  // While a message is edited, its text takes the place of the draft, which must come back once
  // the edit is saved.
  await draft().toBe('A tpyo');
  await editor().fill('A typo');
  await app.page.keyboard.press('Enter');
  await message('A typo').waitFor();
  await draft().toBe('half a thought');

  await app.page.reload();
  await app.page.locator('[data-chat-id]').first().waitFor();
  await open(showcase);
  await draft().toBe('half a thought');
  // An orderly end, unlike the kill further down, and the next launch uses the same profile.
  await app.quit();
  await launch();
  await app.page.locator(`[data-chat-id="${showcase}"]`).first().click();
  await draft().toBe('half a thought');
  // The field must have the focus after opening the chat from the list, because the next words are
  // typed without a click.
  await expect.poll(() => editor().evaluate((field) => field === document.activeElement)).toBe(true);
  await app.page.keyboard.type(', cut off in the');
  // The browser writes what the page stores once a second.
  await expect.poll(() => isOnDisk('cut off in the')).toBe(true);
  // These words may or may not reach the disk before the kill, so the last check asks just for the
  // part already seen there and leaves the end open.
  await app.page.keyboard.type(' middle of');
  await app.kill();
  await launch();
  await open(showcase);
  await draft().toMatch(/^half a thought, cut off in the/);
});
