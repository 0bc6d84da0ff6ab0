/*
 * Drives one signed-in app through its chat list, folders, menus and keyboard focus. The tests run
 * in order on the same app, so the pins and folders left by one are what the next one meets.
 * Locators act on the page, `listed` asks the app for its chats, and `app.telegram.requests` shows
 * what reached Telegram, so a test can compare the screen with the data behind it. After each test
 * the collected faults have to be empty.
 */
import type { Locator } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { launchApp, type SandboxApp } from './launch';

const PATIENCE = { timeout: 20_000 };
const ROOMY = { width: 1440, height: 900 };

let app: SandboxApp;
let faults: () => Promise<string[]>;

beforeAll(async () => {
  app = await launchApp();
  faults = watchFaults(app);
  // Before the screen appears: a narrow window would collapse the folders.
  await app.page.setViewportSize(ROOMY);
  await app.signIn();
  await rows().first().waitFor();
});
afterEach(async () => expect(await faults()).toEqual([]));
afterAll(() => app.quit());

const rows = () => app.page.locator('#main-chat-view [data-list-row][data-chat-id]');
/**
 * Not bound to the main view, so it also finds a row inside the search results. A missing id
 * becomes the text "undefined", and the step then fails by its timeout.
 */
const row = (chatId: string | undefined) => app.page.locator(`[data-list-row][data-chat-id="${chatId}"]`);
const shownIds = () =>
  rows().evaluateAll((all) => all.map((each) => each.getAttribute('data-chat-id') ?? ''));
/**
 * Exact names also respect case, which keeps 'Create folder', which opens the dialog, apart from
 * 'Create Folder', which ends it.
 */
const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
/**
 * Without `exact`, 'Pin' would match 'Unpin' as well.
 */
const menuItem = (name: string) => app.page.getByRole('menuitem', { name, exact: true });
const railEntry = (name: RegExp) =>
  app.page.getByRole('navigation', { name: 'Folders' }).getByRole('button', { name });
const viewPill = () => app.page.locator('#main-chat-view button[aria-haspopup="dialog"]').first();

/**
 * Waits until the very element matched by `target` has the focus, so a late focus passes and one
 * that goes elsewhere times out.
 */
const untilFocused = (target: Locator) => target.and(app.page.locator(':focus')).waitFor();

async function chooseView(name: string): Promise<void> {
  await viewPill().click();
  await app.page.getByRole('dialog', { name: 'View' }).getByRole('button', { name }).click();
}

/**
 * Reads up to 50 chats of the main list from the app, not from the screen. `pinned` holds bare ids
 * in the order received, `others` whole chats. A chat pinned only in another list counts among the
 * others.
 */
async function listed(category: 'all' | 'group_chats' | 'direct_messages' | 'channels' = 'all') {
  const { items } = await app.invoke('td:listChats', { listKey: 'main', filters: { category }, limit: 50 });
  const isPinned = (chat: (typeof items)[number]) =>
    chat.positions.some((at) => at.listKey === 'main' && at.isPinned);
  return {
    pinned: items.filter(isPinned).map(({ chatId }) => chatId),
    others: items.filter((chat) => !isPinned(chat)),
  };
}

it('begins in the chat list, which is one stop for Tab', async () => {
  const focusedId = () => rows().and(app.page.locator(':focus')).getAttribute('data-chat-id');
  const first = await focusedId();
  await app.page.keyboard.press('ArrowDown');
  await expect.poll(focusedId, PATIENCE).not.toBe(first);
  // After ArrowDown there is a row above, where Shift+Tab would land if each row were a stop of
  // its own. `left` is read anew at each try, so a replaced row spoils one try and not the whole
  // poll.
  const returnsToItsRow = async () => {
    const left = await focusedId();
    await app.page.keyboard.press('Shift+Tab');
    await untilFocused(button('Comfortable'));
    await app.page.keyboard.press('Tab');
    return (await focusedId()) === left;
  };
  // Chats that Telegram still brings at the start may replace the row that was left.
  await expect.poll(returnsToItsRow, PATIENCE).toBe(true);
  await app.page.keyboard.press('Tab');
  await untilFocused(app.page.getByRole('separator', { name: 'Resize chat list' }));
});

it('reorders the pins of a category by a drag and by the keyboard, and unpins nothing', async () => {
  const pin = async (chatId: string | undefined, isPinned: boolean) => {
    await row(chatId).click({ button: 'right' });
    await menuItem(isPinned ? 'Pin' : 'Unpin').click();
    await row(chatId)
      .getByLabel('Pinned')
      .waitFor({ state: isPinned ? 'visible' : 'detached' });
  };
  // Clears the existing pins, so that the exact order expected below consists of this test's three
  // pins alone.
  for (const chatId of (await listed()).pinned) await pin(chatId, false);
  const [person] = (await listed('direct_messages')).others.map(({ chatId }) => chatId);
  const [first, second] = (await listed('group_chats')).others.map(({ chatId }) => chatId);
  await chooseView('Direct Messages');
  await pin(person, true);
  await chooseView('Group Chats');
  await pin(second, true);
  await pin(first, true);
  await expect.poll(async () => (await shownIds()).slice(0, 2), PATIENCE).toEqual([first, second]);

  await row(first).dragTo(row(second), { force: true });
  await expect.poll(async () => (await shownIds()).slice(0, 2), PATIENCE).toEqual([second, first]);
  // A new pin goes on top: person, then second, then first gives [first, second, person], and the
  // drag turns it into [second, first, person]. The person isn't among the Group Chats on screen,
  // yet must stay pinned.
  await expect.poll(async () => (await listed()).pinned, PATIENCE).toEqual([second, first, person]);

  // Taken before a drag that Escape cancels. The count has to rise by exactly one in the end, for
  // Alt+ArrowUp, so a request from the cancelled drag would fail the test.
  const changes = app.telegram.requests('setPinnedChats').length;
  await row(second).hover();
  await app.page.mouse.down();
  await row(first).hover({ force: true });
  await row(first).and(app.page.locator('[data-shifted]')).waitFor();
  await app.page.keyboard.press('Escape');
  await row(first).and(app.page.locator('[data-shifted]')).waitFor({ state: 'detached' });
  await app.page.mouse.up();

  await row(first).press('Alt+ArrowUp');
  await expect.poll(async () => (await listed()).pinned, PATIENCE).toEqual([first, second, person]);
  expect(app.telegram.requests('setPinnedChats')).toHaveLength(changes + 1);
  await chooseView('All Chats');
});

/**
 * Returns when the new folder's entry is pressed, meaning that it is the chosen one; callers that
 * need the whole list go back to All Chats. The name goes into a pattern unescaped, so keep it to
 * plain letters.
 */
async function createFolderOfBots(name: string): Promise<void> {
  await button('Create folder').click();
  await app.page.getByLabel('Folder name').fill(name);
  await button('Add chats').click();
  await app.page
    .getByRole('dialog', { name: 'Include Chats' })
    .getByRole('button', { name: 'Bots', exact: true })
    .click();
  await button('Save').click();
  await button('Create Folder').click();
  await railEntry(new RegExp(`^${name}`))
    .and(app.page.locator('[aria-pressed="true"]'))
    .waitFor();
}

it('creates a folder, takes a dropped chat, renames it and deletes it', async () => {
  await createFolderOfBots('Helpers');

  await railEntry(/^All Chats/).click();
  // Relies on a group that the reordering test left pinned.
  const [group] = (await listed('group_chats')).pinned;
  await row(group).dragTo(railEntry(/^Helpers/));
  await app.page.getByText(/moved to folder "Helpers"/).waitFor();

  await railEntry(/^Helpers/).click({ button: 'right' });
  await menuItem('Edit Folder').click();
  // The two are the type Bots and the dropped group.
  await app.page.getByText('2 selected').waitFor();
  await app.page.getByLabel('Folder name').fill('Crew');
  await app.page.getByLabel('Folder name').press('Enter');
  await railEntry(/^Crew/).click();
  await row(group).waitFor();

  // With room for the folders, the pill names the view, All Chats, although Crew is chosen. At 899
  // pixels it names the folder instead, and once the folders are expanded again it goes back to
  // the view.
  await viewPill().getByText('All Chats').waitFor();
  await app.page.setViewportSize({ ...ROOMY, width: 899 }); // where the folders have no room
  await viewPill().getByText('Crew').waitFor();
  await app.page.setViewportSize(ROOMY);
  await button('Expand folders').click();
  await viewPill().getByText('All Chats').waitFor();

  await railEntry(/^Crew/).click({ button: 'right' });
  await menuItem('Delete Folder').click();
  await button('Delete').click();
  await railEntry(/^All Chats/)
    .and(app.page.locator('[aria-pressed="true"]'))
    .waitFor();
  await railEntry(/^Crew/).waitFor({ state: 'detached' });
});

it('opens the first result by Enter, also before it is there, and nothing without a result', async () => {
  const { largeGroup } = app.world.world.landmarks;
  const search = app.page.getByLabel('Search chats');
  const openChat = app.page.locator('#chat-area[data-open-chat-id]');
  await search.fill('Town square');
  // Pressed without waiting for results, so the app has to remember the key until the first result
  // comes.
  await search.press('Enter');
  await expect.poll(() => openChat.getAttribute('data-open-chat-id')).toBe(largeGroup);

  await search.fill('No such chat');
  await search.press('Enter');
  await app.page.getByText('No results found.').waitFor();
  expect(await openChat.getAttribute('data-open-chat-id')).toBe(largeGroup);
  await search.press('Escape');
});

it('leaves the next word where one writes after a press on folders or on the menu of another chat, or a drag', async () => {
  await createFolderOfBots('Later');
  await railEntry(/^All Chats/).click();

  const [friend, other, archived] = (await listed('direct_messages')).others.map(({ chatId }) => chatId);
  const field = app.page.locator(`#chat-area[data-open-chat-id="${friend}"] .ProseMirror`);
  await row(friend).click();
  await untilFocused(field);
  await app.page.keyboard.type('My');
  // Each key is the word typed after its step, with no click back into the field, so a step that
  // keeps the focus loses its word. Objects keep the order of insertion except for integer-like
  // keys, which come first; the # keeps '#4711' at the end.
  const steps = {
    new: () => railEntry(/^All Chats/).click(),
    number: async () => {
      await row(other).click({ button: 'right' });
      await menuItem('Mute notifications').or(menuItem('Unmute notifications')).click();
      await app.page.getByRole('menu').waitFor({ state: 'detached' });
    },
    is: async () => {
      await row(archived).click({ button: 'right' });
      await menuItem('Archive').click();
      await row(archived).waitFor({ state: 'detached' });
    },
    '#4711': async () => {
      await row(other).dragTo(railEntry(/^Later/));
      await app.page.getByText(/moved to folder "Later"/).waitFor();
    },
  };
  for (const [word, step] of Object.entries(steps)) {
    await step();
    await app.page.keyboard.type(` ${word}`);
  }
  await expect.poll(() => field.textContent(), PATIENCE).toBe('My new number is #4711');

  // A hand that slips during a click opens the chat all the same.
  const { x, y } = (await row(other).boundingBox())!;
  await app.page.mouse.move(x + 90, y + 20);
  await app.page.mouse.down();
  // The pointer travels 10 pixels right and 6 down while pressed, about 12 in all, which must
  // still count as a click and not as a drag.
  await app.page.mouse.move(x + 100, y + 26, { steps: 5 });
  await app.page.mouse.up();
  await app.page.keyboard.type('Hello');
  const otherField = app.page.locator(`#chat-area[data-open-chat-id="${other}"] .ProseMirror`);
  await expect.poll(() => otherField.textContent(), PATIENCE).toBe('Hello');
});

it('archives a chat and finds it in the archive', async () => {
  await chooseView('Group Chats');
  // The title is kept because the archive is searched by it below.
  const { chatId, title } = (await listed('group_chats')).others[0]!;
  await row(chatId).click({ button: 'right' });
  await menuItem('Archive').click();
  await row(chatId).waitFor({ state: 'detached' });

  await chooseView('Archived');
  await app.page.getByLabel('Search chats').fill(title);
  await app.page.getByRole('region', { name: 'Search results' }).locator(row(chatId)).waitFor();
  await app.page.getByLabel('Search chats').press('Escape');
  await app.page.getByRole('region', { name: 'Search results' }).waitFor({ state: 'detached' });
  await chooseView('All Chats');
});

it('shows the workspace in sections that collapse', async () => {
  await viewPill().click();
  await app.page.getByRole('checkbox', { name: 'Group by Subgroup' }).click();
  // Grouping switches Workspace Only on by itself; switching that off further down ends the
  // grouping as well.
  expect(await app.page.getByRole('checkbox', { name: 'Workspace Only' }).isChecked()).toBe(true);
  await app.page.keyboard.press('Escape');
  const list = app.page.getByRole('region', { name: 'Chats', exact: true });
  // Rows with `aria-expanded` are the section headings, so this waits for a chat inside a section.
  await list.locator('[data-list-row]:not([aria-expanded])').first().waitFor();
  await list.getByRole('button', { expanded: true }).first().click();
  await list.getByRole('button', { expanded: false }).first().waitFor();

  await viewPill().click();
  await app.page.getByRole('checkbox', { name: 'Workspace Only' }).click();
  await app.page.keyboard.press('Escape');
  await list.getByRole('button', { expanded: false }).waitFor({ state: 'detached' });
});

it('chooses, edits and deletes a folder, and narrows the list to the workspace, by the keyboard', async () => {
  const folder = app.page.locator('[data-folder-id]').first();
  // Read at the start because `folder` is looked up anew at each use: after the deletion it stands
  // for whichever folder is first then.
  const folderId = await folder.getAttribute('data-folder-id');
  await folder.press('Enter');
  await folder.and(app.page.locator('[aria-pressed="true"]')).waitFor();
  await folder.press('ContextMenu');
  await menuItem('Edit Folder').press('Enter');
  // `press` doesn't wait for a button to become enabled, so the locator asks for it.
  await button('Add exclusions').and(app.page.locator(':enabled')).press('Enter');
  await button('Muted').press('Space');
  await button('Save').press('Enter');
  await untilFocused(button('Add exclusions'));

  for (const pressed of [app.page.getByLabel('Folder name'), button('Save Changes')]) {
    // Answers only once the busy button is on screen, so the refusal surely meets a save in
    // progress.
    const refuse = async () => {
      await app.page.locator('button[aria-busy="true"]').waitFor();
      return { _: 'error', code: 400, message: 'FOLDER_REFUSED' };
    };
    // Set up before the key press, for one request: each way of saving is refused once, and the
    // save after the loop goes through.
    app.telegram.answer('editChatFolder', refuse, 1);
    await pressed.press('Enter');
    await app.page.getByRole('alert').waitFor();
    await untilFocused(pressed);
  }
  await button('Save Changes').press('Enter');
  await untilFocused(folder);
  // The refused requests came earlier, so the last one is the save that passed.
  expect(app.telegram.requests('editChatFolder').at(-1)).toMatchObject({
    chat_folder_id: Number(folderId),
    folder: { exclude_muted: true },
  });

  await folder.press('ContextMenu');
  await menuItem('Delete Folder').press('Enter');
  await app.page.getByRole('menu').waitFor({ state: 'detached' });
  await button('Delete').press('Enter');
  await app.page.locator(`[data-folder-id="${folderId}"]`).waitFor({ state: 'detached' });
  await untilFocused(app.page.locator('[data-folder-id]').first());

  const workspaceOnly = app.page.getByRole('checkbox', { name: 'Workspace Only' });
  await viewPill().press('Enter');
  for (const isScoped of [true, false]) {
    await workspaceOnly.press('Space');
    await expect.poll(() => workspaceOnly.isChecked(), PATIENCE).toBe(isScoped);
  }
  await workspaceOnly.press('Escape');
  await workspaceOnly.waitFor({ state: 'detached' });
});

it("unmutes a chat with its other settings kept, and deletes it for the user's side only", async () => {
  await chooseView('Direct Messages');
  const { chatId } = (await listed('direct_messages')).others[0]!;
  const chat_id = Number(chatId);
  const own = { _: 'chatNotificationSettings', use_default_show_preview: false, show_preview: true };
  // The function runs in the page and can't see this scope, so the fields go in as an argument.
  // The mute of 3600 makes the menu offer to unmute, and the chat's own preview setting is what
  // unmuting must keep.
  await app.page.evaluate(
    (fields) => window.zulvo.chats.legacy.invoke('setChatNotificationSettings', fields),
    {
      chat_id,
      notification_settings: { ...own, use_default_mute_for: false, mute_for: 3600 },
    },
  );
  await row(chatId).click({ button: 'right' });
  await menuItem('Unmute notifications').click();
  // Polled because the last request is still the mute of 3600 until the one from the menu arrives.
  await expect
    .poll(() => app.telegram.requests('setChatNotificationSettings').at(-1), PATIENCE)
    .toMatchObject({ chat_id, notification_settings: { ...own, mute_for: 0 } });

  await row(chatId).click({ button: 'right' });
  await menuItem('Delete chat').click();
  await button('Delete').click();
  await row(chatId).waitFor({ state: 'detached' });
  // An array pattern also fixes the length, so exactly one deletion may have been sent.
  expect(app.telegram.requests('deleteChatHistory')).toMatchObject([{ chat_id, revoke: false }]);
  await chooseView('All Chats');
});

it('leaves a channel from its row by the keyboard, which stays in the list', async () => {
  await chooseView('Channels');
  const chatId = app.world.world.landmarks.readOnlyChannel;
  const before = (await listed('channels')).others.map((chat) => chat.chatId);
  await row(chatId).press('ContextMenu');
  await menuItem('Leave channel').press('Enter');
  await app.page
    .getByRole('dialog')
    .getByRole('button', { name: /^Leave/ })
    .press('Enter');
  await row(chatId).waitFor({ state: 'detached' });
  expect(app.telegram.requests('leaveChat')).toMatchObject([{ chat_id: Number(chatId) }]);
  // Focus goes to the row below the one left, or above it if that was the last. From [a, b, c],
  // leaving b gives c, while leaving c finds nothing at index 3 and takes b by `at(-2)`.
  await untilFocused(row(before[before.indexOf(chatId) + 1] ?? before.at(-2)));
  await chooseView('All Chats');
});

it('opens a chat by the keyboard, closes the topmost layer by Escape, and shows one pane when narrow', async () => {
  const chatArea = app.page.locator('#chat-area');
  // Needs two pins at the top of the list, which the reordering test left there.
  const [first, second] = (await listed()).pinned;
  await row(first).press('ArrowDown');
  await app.page.keyboard.press('Enter');
  await untilFocused(chatArea.getByRole('textbox'));
  await app.page.keyboard.press('Escape');
  await untilFocused(row(second));
  await app.page.keyboard.press('Enter');
  await row(second).and(app.page.locator('[aria-current="true"]')).waitFor();

  await row(second).click({ button: 'right' });
  await menuItem('Unpin').waitFor();
  await app.page.keyboard.press('Escape');
  await menuItem('Unpin').waitFor({ state: 'detached' });
  // The Escape closed only the menu; the chat under it has to stay open.
  expect(await chatArea.count()).toBe(1);

  // At this width an open chat takes the place of the list, so Escape has to close the chat to
  // bring the rows back.
  await app.page.setViewportSize({ width: 640, height: 600 });
  await row(first).waitFor({ state: 'hidden' });
  await app.page.keyboard.press('Escape');
  await row(first).waitFor();
  expect(await chatArea.count()).toBe(0);

  await row(first).press('Enter');
  await app.page.locator('#chat-area:focus-within').waitFor();
  await button('Back to chats').press('Enter');
  await untilFocused(row(first));
});
