/*
 * Plays a new user's day through the launched app's own window, from signing up to signing out.
 * The tests share one profile folder, one generated world and one `outside`, which plays Telegram
 * and the backend, so they have to run in order and none can run alone. Steps act on the screen
 * through the small locator helpers, while other people's actions go straight to `outside`. The
 * app is launched again after a kill and after signing out, and `launch` then replaces `app` and
 * `faults`, while `outside` and the folder stay.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { generateWorld, type World } from '../sandbox/world';
import { hasAccountData } from '../src/core/account';
import { accountFolders } from '../src/core/account/folders';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// One person's first day, from an empty profile to an empty profile. The test only clicks and types, and
// checks the result on the screen, in Telegram and at the backend. Each step builds on those before it.

const STEP_MS = 180_000;
/**
 * Shorter than `STEP_MS`, so that a single wait that hangs can fail with its own message before
 * the whole test times out.
 */
const WAIT_MS = 60_000;
/** Large enough for every card of the day to be laid out. */
const ROOMY = { width: 1280, height: 900 };

/**
 * The texts from here to `WRITTEN_OFFLINE` are searched for in the profile's raw files after
 * signing out. They have to be unusual enough that the app would not write them by itself, and a
 * text added for a new step belongs in the `words` list of the last test as well.
 */
const PASSWORD = 'First-Day-Pass-7';
const GROUP = 'Lantern walk';
const WORKSPACE = 'Lantern Society';
const SUBGROUP = 'Route stewards';
const QUESTION = 'Where do the lanterns gather';
const ANSWER = 'At the old boathouse';
const NOTE = 'Owns a very long ladder';
const WRITTEN_OFFLINE = 'Written in the tunnel';
/**
 * A piece of the setting as JSON text in web storage. It shows when the setting has reached the
 * disk, and later that it has outlived signing out.
 */
const BUBBLE_MODE_ON = '"bubbleMode":true';

/**
 * Has to come before `fourFriends()`, which reads `world`.
 */
const world = worldBeforeSignUp();
const [friend, neighbour, helper, latecomer] = fourFriends();
/**
 * One folder for all launches, so that what the app stored before it was killed is there when it
 * starts again.
 */
const folder = mkdtempSync(join(tmpdir(), 'zulvo-day-'));
let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

/** The user has used Telegram for years, and never Zulvo. */
function worldBeforeSignUp(): World {
  const generated = generateWorld({ workspaceSizes: [12] });
  // Without the user's own account the backend does not know them, so the app has to lead through
  // signing up. The other people keep their accounts.
  const accounts = generated.accounts.filter(({ telegramUserId }) => telegramUserId !== generated.userId);
  return { ...generated, accounts, workspaces: [] };
}

/** Contacts who can get messages and be added to groups, and whose names are unique. */
function fourFriends() {
  // Somebody without a last name gets a name that ends in a space, which the filter below uses to
  // leave them out.
  const people = world.people.map(({ id, firstName, lastName }) => ({
    id,
    name: `${firstName} ${lastName}`,
  }));
  const { reluctantIds, archivedChatIds, privateChatIds } = world.telegram;
  const unfit = [...reluctantIds, ...archivedChatIds, ...Object.values(world.landmarks).flat()];
  // A name must not be part of another person's name, since many locators match parts of a text.
  // With an `Ann Lee` and an `Ann Leeson`, the first is found twice and dropped, while the second
  // is found once and may stay. The count of 1 is the person themselves.
  const [first, second, third, fourth] = people.filter(
    ({ id, name }) =>
      world.contactIds.includes(id) &&
      privateChatIds.includes(id) &&
      !unfit.includes(id) &&
      !name.endsWith(' ') &&
      people.filter((other) => other.name.includes(name)).length === 1,
  );
  // The generated world has to hold at least four such people; the assertions only satisfy the
  // type checker.
  return [first!, second!, third!, fourth!] as const;
}

/**
 * Used for the first start and for each later one. The profile and `outside` are passed in again,
 * so the app meets its own earlier files and the same Telegram and backend.
 */
async function launch(): Promise<void> {
  app = await launchApp({ profile: folder, world: outside });
  faults = watchFaults(app);
  app.page.setDefaultTimeout(WAIT_MS);
  await app.page.setViewportSize(ROOMY);
}

beforeAll(async () => {
  outside = await createOutside({ world });
  await launch();
}, STEP_MS);
// Checked after each test, so that a fault is blamed on the step in which it came up.
afterEach(async () => expect(await faults()).toEqual([]));
// The app ends first, because it still uses both the connections of `outside` and the files in the
// folder.
afterAll(async () => {
  await app.kill();
  await outside.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Takes a function, since the value is read again and again until the matcher holds or the time is
 * up. `read` must therefore have no side effects.
 */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: WAIT_MS });
/**
 * This and the following locators are functions rather than constants because `app` is another
 * object after each launch. `exact` has no effect when the name is a regular expression.
 */
const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
const field = (placeholder: string) => app.page.getByPlaceholder(placeholder, { exact: true });
const dialog = (name: string) => app.page.getByRole('dialog', { name });
const card = (name: string) => app.page.getByRole('article', { name, exact: true });
/**
 * Compares whole texts, so a row whose last message merely mentions the name does not count.
 */
const chatRow = (name: string) =>
  app.page
    .locator('[data-list-row][data-chat-id]')
    .filter({ has: app.page.getByText(name, { exact: true }) });
const pane = () => app.page.getByRole('region', { name: 'Conversation' });
/**
 * Looks only in the open conversation's log, because the chat list can show the same text as a
 * preview.
 */
const message = (text: string) => pane().getByRole('log', { name: 'Messages' }).getByText(text);
const goTo = (name: string | RegExp) =>
  app.page.getByRole('navigation', { name: 'Main' }).getByRole('button', { name }).click();
const choose = (name: string) => app.page.getByRole('menuitem', { name, exact: true }).click();
const jobReports = () => card('Add members to chats');
const bubbleMode = () => app.page.getByRole('switch', { name: 'Bubble Mode' });

/**
 * Works once the workspace has been created. The world starts without workspaces, so the first
 * active one is the one made that day.
 */
const workspaceId = () => outside.backend.world.activeWorkspaces()[0]!.id;
const records = () => outside.backend.world.workspace(workspaceId())!;

async function submit(placeholder: string, text: string): Promise<void> {
  await field(placeholder).fill(text);
  await field(placeholder).press('Enter');
}

async function openChat(name: string): Promise<void> {
  await goTo('All Chats');
  await chatRow(name).first().click();
  // The click returns before the conversation has changed. Without this wait, `send` could type
  // into the chat that was open before.
  await pane().locator('header').first().getByText(name, { exact: true }).waitFor();
}

async function send(text: string): Promise<void> {
  // Typed key by key, so that the editor handles key events as it would from a person. The typing
  // also leaves the focus there, which the Enter below needs.
  await pane().locator('.ProseMirror').pressSequentially(text);
  await app.page.keyboard.press('Enter');
}

async function openTab(name: string): Promise<void> {
  await goTo(/^Organization dashboard/);
  await app.page.getByRole('tab', { name }).click();
}

/** Finds an entry in the left column of the open picker, and moves it to the right one. */
async function pick(name: string): Promise<void> {
  // Expects exactly one open dialog, as an action on a locator that matches two elements fails.
  const picker = app.page.getByRole('dialog');
  await picker.getByRole('textbox', { name: /^Search/ }).fill(name);
  await picker.getByRole('button', { name }).click();
}

async function finishDialog(buttonName: string | RegExp): Promise<void> {
  await app.page.getByRole('dialog').getByRole('button', { name: buttonName, exact: true }).click();
  // A dialog that is still closing would cover what the next step clicks, and would be a second
  // match for `pick`.
  await app.page.getByRole('dialog').waitFor({ state: 'detached' });
}

async function chooseForSubgroup(item: string): Promise<void> {
  await openTab('Subgroups');
  await card(SUBGROUP).getByRole('button', { name: 'More options' }).click();
  await choose(item);
}

async function addToSubgroupAndItsChat(name: string): Promise<void> {
  await chooseForSubgroup('Add Users');
  await pick(name);
  await button('Add Members').click();
  // Both stages use a picker in a dialog. Without this wait, `pick` could search for the group in
  // the list of users.
  await app.page.getByText('Select Chats for New Members').waitFor();
  await pick(GROUP);
  await finishDialog('Add Members');
}

async function openNotes(): Promise<void> {
  await app.page.locator('tbody').getByText(neighbour.name).click();
  await button(/^Notes/).click();
}

async function closeNotes(): Promise<void> {
  await app.page.keyboard.press('Escape'); // leads back to the contact
  // The second Escape is meant for the contact, so it has to wait until the first has led back
  // there.
  await button(/^Notes/).waitFor();
  await app.page.keyboard.press('Escape');
  await app.page.getByRole('dialog').waitFor({ state: 'detached' });
}

async function openAppearance(): Promise<void> {
  await goTo('Settings');
  await button('Appearance').click();
}

/** Cuts the connections to the backend and to Telegram until the returned function is called. */
async function loseNetwork(): Promise<() => Promise<void>> {
  // The backend, Telegram and the browser each have their own idea of the connection, so all three
  // are switched together.
  const setOnline = (isOnline: boolean) => {
    outside.backend.setReachable(isOnline);
    const state = { _: isOnline ? 'connectionStateReady' : 'connectionStateWaitingForNetwork' };
    outside.telegram.emit({ _: 'updateConnectionState', state });
    return app.page.context().setOffline(!isOnline);
  };
  // Held before the connection goes, so that Telegram accepts no message until the returned
  // function runs.
  const releaseMessages = outside.telegram.sending.hold();
  await setOnline(false);
  return () => {
    releaseMessages();
    return setOnline(true);
  };
}

/** Throws for somebody whom Telegram does not count among the members of the day's group. */
function speakInGroup(personId: string, text: string): void {
  // The chat's id comes from the backend's record, so the group must have been brought into the
  // workspace first.
  outside.telegram.as(personId).send(String(records().active('group_chat')[0]!.telegramChatId), text);
}

function filesIn(path: string): string[] {
  // A folder that does not exist counts as empty, so a check for leftovers also holds when the
  // folder itself is gone.
  if (!existsSync(path)) return [];
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
}

/** Lists the profile's files that contain any of the words, in either encoding that the stores use. */
function tracesOf(words: string[]): string[] {
  return filesIn(app.profile).flatMap((file) => {
    // The raw bytes are searched, so text counts even where a store has only marked it as deleted.
    // In UTF-16 each plain letter is followed by a zero byte, which a search for the UTF-8 form
    // would miss. The file's path goes into the result, so that a failed check names the place.
    const bytes = readFileSync(file);
    return words
      .filter((word) => bytes.includes(word) || bytes.includes(word, 0, 'utf16le'))
      .map((word) => `${relative(app.profile, file)}: ${word}`);
  });
}

function databaseHoldsAccount(): boolean {
  // Opened read-only, so that the check cannot change what it examines.
  const db = new Database(join(app.profile, 'zulvo.sqlite'), { readonly: true });
  try {
    return hasAccountData(db);
  } finally {
    db.close();
  }
}

describe('a day', { timeout: STEP_MS }, () => {
  /** In the order in which Telegram accepted them. */
  const sent: Array<{ chat_id: number }> = [];
  // Searches the request as JSON, so the text must contain nothing that JSON escapes, such as a
  // quotation mark.
  const sentWith = (text: string) => sent.filter((each) => JSON.stringify(each).includes(text));

  it('begins with signing up', async () => {
    const { phone, code, telegramPassword } = outside.credentials;
    // Registered once on `outside`, so the list goes on across restarts of the app. This is how a
    // message that is sent twice would be noticed after the relaunch.
    outside.telegram.onSent((each) => sent.push(each));
    await submit('(917) 555-0123', phone.replace('+1', ''));
    await app.page.getByLabel('Code digit 1').click();
    // Only the first digit's box is clicked; the focus has to move on by itself as the code is
    // typed.
    await app.page.keyboard.type(code);
    await button('Submit').click();
    await submit('Telegram password', telegramPassword);
    await field('Zulvo password').fill(PASSWORD);
    await field('Confirm Zulvo password').fill(PASSWORD);
    await app.page.getByRole('link', { name: 'Terms of Service' }).waitFor();
    await button('Create account').click();
    await app.page.locator('[data-chat-id]').first().waitFor();
    expect(outside.backend.signIn.accounts.linkedTo(world.userId)).toBeDefined();
  });

  it('reads a message, answers it and forwards it', async () => {
    const chat_id = Number(friend.id);
    const { id } = outside.telegram.as(friend.id).send(friend.id, QUESTION);
    await chatRow(friend.name).getByText(QUESTION).waitFor();
    await openChat(friend.name);
    // The request may name other messages of the chat too, so it only has to contain this one.
    await eventually(() => app.telegram.requests('viewMessages')).toContainEqual(
      expect.objectContaining({ chat_id, message_ids: expect.arrayContaining([id]) }),
    );

    await message(QUESTION).click({ button: 'right' });
    await choose('Forward');
    await field('Search chats...').fill(neighbour.name);
    await dialog('Forward to...').getByRole('button', { name: neighbour.name }).click();
    await finishDialog('Send');
    await chatRow(neighbour.name).getByText(QUESTION).waitFor();

    await message(QUESTION).click({ button: 'right' });
    await choose('Reply');
    // While the menu is open it could take the keys that are meant for the editor.
    await app.page.getByRole('menu').waitFor({ state: 'detached' });
    await send(ANSWER);
    await message(ANSWER).waitFor();
    // The array has to match in length too: the answer was accepted exactly once, and as a reply
    // to the friend's message.
    await eventually(() => sentWith(ANSWER)).toMatchObject([{ chat_id, reply_to: { message_id: id } }]);
  });

  it('creates a group', async () => {
    await button('Create new chat').click();
    await choose('New Group');
    await app.page.getByLabel('Name', { exact: true }).fill(GROUP);
    await button('Next').click();
    await pick(friend.name);
    await finishDialog('Create');
    await openChat(GROUP);
    await send('Welcome, everybody');
    // Waits until Telegram has accepted the message, because the next line takes the new group's
    // id from it.
    await eventually(() => sentWith('Welcome, everybody')).toHaveLength(1);
    outside.telegram.as(friend.id).send(sentWith('Welcome, everybody')[0]!.chat_id, 'Glad to be here');
    await message('Glad to be here').waitFor();
  });

  it('creates a workspace and a subgroup', async () => {
    await goTo('Workspaces');
    await app.page.getByLabel('Workspace Name').fill(WORKSPACE);
    await button('Create Workspace').click();
    await button(`Organization dashboard (${WORKSPACE})`).waitFor();
    await openTab('Subgroups');
    await button('Add Subgroup').click();
    await app.page.getByLabel('Name', { exact: true }).fill(SUBGROUP);
    await finishDialog('Save');
    await card(SUBGROUP).waitFor();
    expect(records().active('subgroup')).toMatchObject([{ name: SUBGROUP }]);
  });

  it('brings the group into the workspace and into the subgroup', async () => {
    await openTab('Group Chats');
    await button('Import Chats').click();
    await pick(GROUP);
    await finishDialog(/^Import Selected Chats/);
    await card(GROUP).waitFor();

    await chooseForSubgroup('Add Chats');
    await pick(GROUP);
    await button('Next: Select Members').click();
    await finishDialog('Add Chats and Members');
    await card(SUBGROUP).getByText('1 group chat').waitFor();
    expect(records().active('group_chat')).toMatchObject([
      { subgroupId: records().active('subgroup')[0]!.id },
    ]);
  });

  it('invites two people, adds one to the chat and follows the job', async () => {
    await openTab('Team');
    await button('Invite Member').click();
    // Only the helper accepts in this step. The latecomer's invitation stays open for the step
    // without a network.
    for (const { name } of [helper, latecomer]) await pick(name);
    await finishDialog(/^Send Invitations/);
    await card(helper.name).getByText('Pending').waitFor();
    await outside.backend.act(helper.id, 'acceptWorkspaceInvitation', {
      input: { organizationId: workspaceId() },
    });
    await card(helper.name).getByText('Pending').waitFor({ state: 'detached' });

    // Holds Telegram's answer so that the job can be seen at `0/1 requests`; otherwise it might
    // finish before the report is open.
    const releaseAdding = outside.telegram.hold('addChatMembers');
    await addToSubgroupAndItsChat(helper.name);
    await button(/^Open operation reports: /).click();
    await jobReports().getByText('running · 0/1 requests').waitFor();
    releaseAdding();
    await jobReports().getByText('1 succeeded').waitFor();
    // Removed so that the report found after the later restart can only be that of the second job.
    await jobReports().getByRole('button', { name: 'Dismiss' }).click();
    await app.page.getByText('No operation reports yet.').waitFor();
    await finishDialog('Close reports');
    // Throws unless Telegram really added the helper, so it checks more than the report does. The
    // message is looked for in the step without a network.
    speakInGroup(helper.id, 'Reporting for duty');
  });

  it('imports a contact and writes a note', async () => {
    await openTab('Contacts');
    await button('Import Contacts').click();
    await pick(neighbour.name);
    await finishDialog(/^Import 1 Contact/);
    await openNotes();
    await field('Add a note…').fill(NOTE);
    await button('Post').click();
    await app.page.getByRole('article').getByText(NOTE).waitFor();
    expect(outside.backend.contacts.of(workspaceId()).visibleTo(world.userId)).toMatchObject([
      { name: neighbour.name },
    ]);
    await closeNotes();
  });

  it('changes a setting', async () => {
    await openAppearance();
    // Makes sure that the click below switches the mode on rather than off.
    expect(await bubbleMode().isChecked()).toBe(false);
    await bubbleMode().click();
    await eventually(() => bubbleMode().isChecked()).toBe(true);
  });

  it('goes on without the network, and catches up when it is back', async () => {
    const reconnect = await loseNetwork();
    // The group is still open, but onboarding has replaced its chat.
    await goTo('All Chats');
    await message('Reporting for duty').waitFor();
    // The backend takes the acceptance while the app cannot reach it, so the card must go on
    // saying `Pending` until the connection is back.
    await outside.backend.act(latecomer.id, 'acceptWorkspaceInvitation', {
      input: { organizationId: workspaceId() },
    });
    await send(WRITTEN_OFFLINE);
    await message(WRITTEN_OFFLINE).waitFor();
    await openTab('Team');
    await card(latecomer.name).getByText('Pending').waitFor();
    // The message is on the screen already, but Telegram must not have accepted it yet.
    expect(sentWith(WRITTEN_OFFLINE)).toEqual([]);

    await reconnect();
    await card(latecomer.name).getByText('Pending').waitFor({ state: 'detached' });
    await eventually(() => sentWith(WRITTEN_OFFLINE)).toHaveLength(1);
  });

  it('loses the power in the middle of a job, and finds everything again', async () => {
    // The helper's request was counted too, so the wait below is for one more than there were
    // before this job.
    const asked = outside.telegram.requests('addChatMembers').length;
    // This request is lost with the program: Telegram never acts on it.
    outside.telegram.answer('addChatMembers', () => new Promise(() => {}), 1);
    await addToSubgroupAndItsChat(latecomer.name);
    await outside.telegram.arrived('addChatMembers', asked + 1);
    // The browser saves web storage with a short delay.
    await eventually(() => tracesOf([BUBBLE_MODE_ON])).not.toEqual([]);
    // Asked before the kill, because `launch` replaces `faults` and the check after the test then
    // sees only the new app.
    expect(await faults()).toEqual([]);
    await app.kill();
    // Proves that the latecomer is not in the group yet, so the success reported after the restart
    // comes from work done then.
    expect(() => speakInGroup(latecomer.id, 'Am I in?')).toThrow('CHAT_WRITE_FORBIDDEN');

    await launch();
    await button(/^Open operation reports/).click();
    await jobReports().getByText('completed · 1/1 requests').waitFor();
    await jobReports().getByText('1 succeeded').waitFor();
    await finishDialog('Close reports');
    speakInGroup(latecomer.id, 'Better late than never');
    await openChat(GROUP);
    await message('Better late than never').waitFor();
    await openTab('Subgroups');
    // The helper and the latecomer; the second was added by the job that the kill had interrupted.
    await card(SUBGROUP).getByText('2 members').waitFor();
    await openTab('Contacts');
    await openNotes();
    await app.page.getByRole('article').getByText(NOTE).waitFor();
    await closeNotes();
    await openAppearance();
    expect(await bubbleMode().isChecked()).toBe(true);
    // Restarting must not send the message again.
    expect(sentWith(WRITTEN_OFFLINE)).toHaveLength(1);
  });

  it('ends with signing out, which leaves nothing behind', async () => {
    const words = [
      PASSWORD,
      GROUP,
      WORKSPACE,
      SUBGROUP,
      QUESTION,
      ANSWER,
      NOTE,
      WRITTEN_OFFLINE,
      neighbour.name,
      'chatId=-',
    ];
    // Shows that the search does find such a text while the user is signed in. Without this, the
    // empty result below would prove little.
    expect(tracesOf([SUBGROUP])).not.toEqual([]);
    await goTo('Sign Out');
    await button('Sign out').waitFor();
    await button('Sign out')
      .click()
      .catch(() => {}); // the window may close before the driver gets the click's result
    // Signing out has to end the program by itself and without an error; the kill that follows
    // comes after that.
    expect(await app.ended).toEqual({ exitCode: 0 });
    await app.kill();
    expect(await faults()).toEqual([]);
    expect(databaseHoldsAccount()).toBe(false);
    // Folders may remain, as only files are counted.
    expect(Object.values(accountFolders(app.profile)).flatMap(filesIn)).toEqual([]);
    expect(tracesOf(words)).toEqual([]);
    // The one file that may stay in the browser's folder; the check of the storage after the next
    // launch shows what has been kept.
    expect(readdirSync(join(app.profile, 'browser'))).toEqual(['carried-storage.json']);

    await launch();
    await app.page.getByText('Sign in with Telegram').waitFor();
    // Runs inside the page. Both storages are read with keys and values, databases only by name,
    // and `join` flattens it all into one string to search.
    const storage = await app.page.evaluate(async () => {
      const databases = (await indexedDB.databases()).map(({ name }) => name);
      return [Object.entries(localStorage), Object.entries(sessionStorage), databases].join();
    });
    // Filters instead of testing each word, so that a failure lists the words that were left
    // behind.
    expect(
      [...words, world.userId, workspaceId(), 'Cognito'].filter((word) => storage.includes(word)),
    ).toEqual([]);
    expect(storage, 'the look belongs to the device').toContain(BUBBLE_MODE_ON);
  });
});
