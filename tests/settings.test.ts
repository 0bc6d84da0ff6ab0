/*
 * Changes settings through the real window and then looks for their effect in a chat, in the
 * requests to Telegram, in the dialogs and after a restart. `runIn` gives each `describe` block
 * one outside and one program, which its tests share and leave changed for the next, so their
 * order matters. The locators below it read `app` at each call and therefore follow a relaunch.
 * One block runs as the owner of a workspace, the other as somebody without any, because only the
 * latter can delete the account.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import type { WorldOptions } from '../sandbox/world';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// The settings in the real window: each is changed where the user changes it, and looked for where it takes effect.

const folder = mkdtempSync(join(tmpdir(), 'zulvo-settings-'));
let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

/**
 * Also used for the restart, with the old profile and the same `outside`. It returns only once a
 * chat is listed, and `faults` then belongs to the new program.
 */
async function launch(profile: string): Promise<void> {
  app = await launchApp({ profile, world: outside });
  await app.signIn();
  await app.page.setViewportSize({ width: 1200, height: 900 });
  await app.page.locator('[data-chat-id]').first().waitFor();
  faults = watchFaults(app);
}

/**
 * Registers its hooks in the block that calls it. The optional calls in the clean-up matter when
 * the setup failed before there was an app or an outside.
 */
function runIn(world: WorldOptions): void {
  beforeAll(async () => {
    outside = await createOutside({ world });
    await launch(mkdtempSync(join(folder, 'profile-')));
  });
  afterAll(async () => {
    await app?.kill();
    await outside?.close();
  });
}
// Belongs to the whole file and so runs after the blocks have ended their programs, which still
// use profiles in this folder.
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Matches only the beginning, because the name of a row goes on with more than its label. The text
 * becomes part of a regular expression, so special characters in it would count as such.
 */
const startingWith = (text: string) => ({ name: new RegExp(`^${text}`) });
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const row = (label: string) => app.page.getByRole('button', startingWith(label));
const toggle = (name: string) => app.page.getByRole('switch', { name, exact: true });
const text = (words: string) => app.page.getByText(words, { exact: true });
const pane = () => app.page.getByRole('region', { name: 'Conversation' });
/**
 * Waits until the row with this label contains the value, and fails if that never happens.
 */
const shows = (label: string, value: string) => row(label).filter({ hasText: value }).waitFor();

/**
 * Can be called from a chat or from another section: the row that opens the settings is clicked
 * only while their navigation is not visible.
 */
async function openSection(label: string): Promise<void> {
  const entries = app.page.getByRole('navigation', { name: 'Settings sections' });
  if (!(await entries.isVisible())) await row('Settings').click();
  await entries.getByRole('button', startingWith(label)).click();
}

/**
 * Waits until the dialog is gone, so that the next lookup by text or role cannot meet its remains.
 */
async function pick(label: string, option: string): Promise<void> {
  const dialog = app.page.getByRole('dialog');
  await row(label).click();
  await dialog.getByText(option, { exact: true }).click();
  await button('Save').click();
  await dialog.waitFor({ state: 'detached' });
}

/**
 * Changes only the hash, so the page is not loaded anew. The chat counts as open when its editor
 * is there.
 */
async function openChat(chatId: string): Promise<void> {
  await app.page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
  await pane().locator('.ProseMirror').waitFor();
}

describe('the owner of a workspace', () => {
  runIn({ workspaceSizes: [40] });

  it('asks Telegram only for the section shown, and ends a session', async () => {
    const ofSections = /^get(ActiveSessions|UserPrivacySettingRules|AccountTtl|NetworkStatistics)$/;
    // Lists only the requests that belong to a section, in the order they were made; all other
    // traffic of the program is left out.
    const asked = () => app.telegram.requests().flatMap(({ _ }) => (ofSections.test(_) ? [_] : []));
    await openSection('Profile');
    await app.page.locator('textarea:enabled').waitFor();
    await app.page.getByText('Everybody can see your birthday.').waitFor();
    // Sent for the Profile section alone. A request for sessions, account lifetime or network
    // statistics at this point would show that hidden sections load too.
    expect(asked()).toEqual(['getUserPrivacySettingRules']);

    await openSection('Active Sessions');
    await row('Fairphone').click();
    // The first entry is the earlier one of the Profile section, so exactly one new request may
    // have followed.
    expect(asked().slice(1)).toEqual(['getActiveSessions']);
    await button('Terminate').click();
    await text('No other active sessions.').waitFor();
    // Asks Telegram again instead of believing the window. An array is matched with its length, so
    // the current session must be the only one left.
    expect(await app.invoke('tdlib-invoke', { method: 'getActiveSessions' })).toMatchObject({
      sessions: [{ is_current: true }],
    });
  });

  it('follows the phone, and keeps a bio that was refused', async () => {
    const field = (label: string) => app.page.getByLabel(label, { exact: true });
    await openSection('Profile');
    // Goes past the form, as a change from another device would; the open field has to take over
    // the new name.
    await app.invoke('tdlib-invoke', { method: 'setName', params: { first_name: 'Augusta', last_name: '' } });
    await expect.poll(() => field('First name').inputValue()).toBe('Augusta');
    await field('Last name').fill('King');
    await field('Last name').press('Enter');
    // Only the last name was typed, yet the request has to carry the first name that came from
    // outside, or saving would undo it.
    await expect
      .poll(() => app.telegram.requests('setName').at(-1))
      .toMatchObject({ first_name: 'Augusta', last_name: 'King' });

    // The bio is saved when the section is left, and that attempt fails. On return both the notice
    // and the typed words must be there.
    app.telegram.fail('setBio', { code: 429, message: 'Too Many Requests: retry after 5' });
    await field('Bio').fill('Sailor');
    await openSection('General');
    await openSection('Profile');
    await text('Failed to save. Try again.').waitFor();
    expect(await field('Bio').inputValue()).toBe('Sailor');
  });

  it('confirms a recovery address with the code that was mailed to it', async () => {
    const { signIn } = app.backend;
    const badge = app.page.getByRole('img', { name: 'Action needed' }).last();
    await openSection('Zulvo Account');
    await text('Verified').waitFor();
    await app.page.getByRole('textbox', { name: 'Recovery email' }).fill('New@Example.com');
    await button('Save').click();
    await badge.waitFor();
    const mail = signIn.mails.at(-1)!;
    expect(mail).toMatchObject({ to: 'new@example.com', purpose: 'verify-email' });
    await app.page.getByPlaceholder('Verification code').fill(mail.code);
    await button('Verify').click();
    await text('Recovery email verified.').waitFor();
    // The badge came when the new address was saved and must go when its code is accepted.
    await badge.waitFor({ state: 'detached' });
  });

  it('is told why the account cannot be deleted, and is led to the team', async () => {
    await openSection('Zulvo Account');
    await app.page.getByText('you must first transfer ownership of all workspaces').waitFor();
    expect(await button('Delete account').isDisabled()).toBe(true);
    await text('Manage ownership').click();
    await app.page.getByRole('tab', { ...startingWith('Team'), selected: true }).waitFor();
  });

  const downloads = join(folder, 'downloads');

  /** A private chat that ends with a GIF and a document; returns the document's name. */
  function fillChat(chatId: string): string {
    // In a private chat the chat's id is also that of the other person, so it can serve for the
    // sender and for the chat.
    const friend = app.telegram.as(chatId);
    friend.send(chatId, { kind: 'animation' });
    const { content } = friend.send(chatId, { kind: 'document' });
    // Narrows the type for the next line and stops with a clear message if something else was
    // sent.
    if (content._ !== 'messageDocument') throw new Error('No document was sent');
    return content.document.file_name;
  }

  // Runs once after the settings were changed and again after the restart. The words differ
  // between the two, so the second run cannot be satisfied by the message of the first.
  async function expectEffects(chatId: string, words: string): Promise<void> {
    const { keyboard } = app.page;
    await openChat(chatId);
    // A row of this class is the sign that Bubble Mode is on.
    await pane().locator('[class*="bubbleRow"]').last().waitFor();
    const fileName = fillChat(chatId);
    // A video has to appear before the loop is looked for; otherwise a count of zero would also
    // hold for a chat that has not shown the GIF yet.
    await expect.poll(() => pane().locator('video').count()).toBeGreaterThan(0);
    expect(await pane().locator('video[loop]').count()).toBe(0);

    // Goes from the file's title to its parent to find the button beside it. The last match is
    // taken because the chat keeps the document of the earlier run.
    await pane().getByTitle(fileName).last().locator('..').getByRole('button', { name: 'DOWNLOAD' }).click();
    await expect
      .poll(() => app.dialogs.shown.at(-1))
      .toMatchObject({ kind: 'saveFile', defaultPath: join(downloads, fileName) });

    await pane().locator('.ProseMirror').click();
    await keyboard.type(words);
    // With the changed setting Enter only begins a new line and Control+Enter sends, so both lines
    // must arrive as one message.
    await keyboard.press('Enter');
    await keyboard.type('below');
    await keyboard.press('Control+Enter');
    await expect
      .poll(() => app.telegram.requests('sendMessage').at(-1))
      .toMatchObject({ input_message_content: { text: { text: `${words}\nbelow` } } });

    await app.invoke('notifications:testDesktopNotification');
    await expect.poll(() => app.events('notifications:playTone').at(-1)).toEqual({ tone: 'bell' });
  }

  it('finds changed settings in effect', async () => {
    await openSection('General');
    await row('Send with ⌘').click();
    await openSection('Notifications');
    await pick('Notification Tone', 'Bell');
    await openSection('Privacy');
    await pick('Last Seen', 'Nobody');
    await openSection('Data and Storage');
    await toggle('GIFs').click();
    // The answer is laid ready before the click that opens the folder dialog.
    app.dialogs.next({ path: downloads });
    await row('Save Downloaded Files To').click();
    await row('Reset to Downloads').waitFor();
    await openSection('Appearance');
    await toggle('Bubble Mode').click();
    await expectEffects(outside.world.landmarks.keyboardBot, 'before');
    expect(await faults()).toEqual([]);
  });

  it('finds them so after a restart, and the bio as it was typed last', async () => {
    await openSection('Profile');
    await app.page.getByLabel('Bio', { exact: true }).fill('Ashore again');
    // Quits right after typing, without leaving the field or the section. The bio must still reach
    // Telegram before the program ends.
    await app.quit();
    expect(app.telegram.requests('setBio').at(-1)).toMatchObject({ bio: 'Ashore again' });
    await launch(app.profile);
    await expectEffects(outside.world.landmarks.keyboardBot, 'after');
    await openSection('Privacy');
    await shows('Last Seen', 'Nobody');
    await openSection('Zulvo Account');
    await text('Verified').waitFor();
    expect(await app.page.getByRole('textbox').inputValue()).toBe('new@example.com');
    expect(await faults()).toEqual([]);
  });
});

describe('somebody who owns no workspace', () => {
  runIn({ workspaceSizes: [] });

  it('deletes the account with the right password only, and the program closes', async () => {
    // Looks the account up anew at each call, so the same function shows it before the deletion
    // and its absence after.
    const account = () => app.backend.signIn.accounts.linkedTo(outside.world.userId);
    const dialog = app.page.getByRole('dialog');
    async function confirmWith(password: string): Promise<void> {
      await dialog.getByLabel('Password', { exact: true }).fill(password);
      await dialog.getByRole('button', { name: 'Delete account' }).click();
    }
    await openSection('Zulvo Account');
    await button('Delete account').click();
    await dialog.getByText('I understand that').click();
    await confirmWith('Wrong-Password-0');
    await text('Incorrect password. Please try again.').waitFor();
    expect(account()).toBeTruthy();

    await confirmWith(outside.credentials.password);
    // Nobody quits here: the program has to close by itself once the account is deleted, and to do
    // so without an error.
    expect(await app.ended).toEqual({ exitCode: 0 });
    expect(account()).toBeFalsy();
  });
});
