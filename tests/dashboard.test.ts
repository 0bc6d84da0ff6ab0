/*
 * Runs one app window through the organization dashboard and checks what it shows against a
 * generated world. The world goes into a simulated outside, whose backend and Telegram the tests
 * also drive directly, to act as a colleague, to force failures and to read the resulting records.
 * Most steps click in the window and then wait for the screen or poll the backend. The tests share
 * the window and the records, so their order matters: changes pile up in the first workspace until
 * its ownership is handed over, and after that the other two workspaces are opened.
 */
import type { Locator } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { generateWorld } from '../sandbox/world';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// One window for the whole file. The user owns the first workspace, administers the second, and in the third is a
// member who leads one subgroup and belongs to another.

const world = generateWorld({ workspaceSizes: [20, 12, 12] });
const { userId } = world;
const [owned, administered, joined] = [world.workspaces[0]!, world.workspaces[1]!, world.workspaces[2]!];
const [led, belongedTo] = [joined.subgroups[0]!, joined.subgroups[1]!];
const organizationId = owned.id;
// The user's generated entry is dropped before the wanted one is pushed, so neither list holds the
// user twice with two roles. This has to happen before the world is handed to `createOutside`.
for (const [subgroup, role] of [
  [led, 'team_lead'],
  [belongedTo, 'member'],
] as const) {
  subgroup.members = subgroup.members.filter(({ telegramUserId }) => telegramUserId !== userId);
  subgroup.members.push({ telegramUserId: userId, role, joinedAtMs: world.nowMs - 1000 });
}
const colleagueId = owned.members.find(({ role }) => role === 'admin')!.telegramUserId;
/** Large enough for every card of these workspaces to be laid out. */
const ROOMY = { width: 1280, height: 900 };
/**
 * Passed to `expect.poll`, which otherwise gives up after one second, too short for changes that
 * travel through the backend.
 */
const PATIENCE = { timeout: 30_000 };

let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

// The fault watch starts before sign-in, so that sign-in and loading the first workspace are
// covered too. The viewport is set before the workspace is opened, so its lists are laid out at
// the roomy size from the start.
beforeAll(async () => {
  outside = await createOutside({ world });
  app = await launchApp({ world: outside });
  faults = watchFaults(app);
  await app.signIn();
  await app.page.setViewportSize(ROOMY);
  await openWorkspace(owned);
});
// A non-empty list fails the test that has just run, even when its own expectations held.
afterEach(async () => expect(await faults()).toEqual([]));
// The app goes first, so that it isn't left running against an outside that has closed.
afterAll(async () => {
  await app.kill();
  await outside.close();
});

/**
 * `exact` makes a string match the whole name with its case. It has no effect on a regular
 * expression, which is why the patterns below carry their own anchors.
 */
const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
const card = (name: string) => app.page.getByRole('article', { name, exact: true });
const cards = () => app.page.getByRole('article');
/**
 * Matches part of a text, whatever its case. `first` is needed because `waitFor` throws when a
 * locator fits several elements.
 */
const sees = (text: string) => app.page.getByText(text).first().waitFor();
const openTab = (name: string) => app.page.getByRole('tab', { name }).click();
const closePanel = () =>
  app.page.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click();
/**
 * Goes straight to the backend as an admin of the first workspace. The window gets no click, so
 * whatever it shows afterwards it has learned by itself. `input` is spread last, so a field in it
 * would win over the organization given here.
 */
const colleagueDoes = (field: string, input: object) =>
  outside.backend.act(colleagueId, field, { input: { organizationId, ...input } });
/**
 * Looked up again on every call, so a polled callback that uses it reads the records of that
 * moment.
 */
const records = () => outside.backend.world.workspace(organizationId)!;

function nameOf(personId: string): string {
  const { firstName, lastName } = world.people.find(({ id }) => id === personId)!;
  // Dropping a missing or empty last name avoids a trailing space: "Ada" and no last name give
  // "Ada", not "Ada ".
  return [firstName, lastName].filter(Boolean).join(' ');
}

async function openWorkspace({ id }: { id: string }): Promise<void> {
  // An init script runs before the page's own scripts, so after the reload the app finds the
  // selection already stored. It stays registered for later loads of this page. The id is passed
  // as an argument because the function runs in the page, where variables of this scope don't
  // exist.
  await app.page.addInitScript(
    (orgId) => localStorage.setItem('selectedOrganization', JSON.stringify({ id: orgId, name: '' })),
    id,
  );
  await app.page.reload();
  await button(/Organization dashboard/).click();
  // The count must not start with a zero: "12 people" ends the wait, "0 people" doesn't. The
  // callers can then rely on the members having arrived.
  await button(/^[1-9]\d* people/).waitFor();
}

/**
 * The button is looked up inside `from`, but the entry in the whole page, so no other menu with
 * the same entry may be open.
 */
async function choose(from: Locator, item: string): Promise<void> {
  await from.getByRole('button', { name: 'More options' }).click();
  await app.page.getByRole('menuitem', { name: item, exact: true }).click();
}

async function expectMenu(of: Locator, items: string[]): Promise<void> {
  // An open menu keeps its entries, so it is opened again until the roles have arrived.
  const readMenu = async () => {
    // `allInnerTexts` doesn't wait and may return an empty list, which simply leads to another
    // round. The second click closes the menu again, and the wait for its removal matters:
    // otherwise the next round's first click could close the old menu instead of opening a new
    // one. The final comparison covers the order of the entries and rules out extra ones.
    await of.getByRole('button', { name: 'More options' }).click();
    const texts = await app.page.getByRole('menuitem').allInnerTexts();
    await of.getByRole('button', { name: 'More options' }).click();
    await app.page.getByRole('menu').waitFor({ state: 'detached' });
    return texts;
  };
  await expect.poll(readMenu, PATIENCE).toEqual(items);
}

/**
 * The role is a pattern anchored at the start, since an option's name may go on after the role
 * itself.
 */
async function chooseRole(name: string, role: RegExp): Promise<void> {
  await choose(card(name), 'Manage roles');
  await app.page.getByRole('dialog').getByRole('button', { name: role }).click();
}

/**
 * `fill` replaces what the field holds, so a second attempt after a refused password doesn't
 * append to the first.
 */
async function confirmWith(password: string): Promise<void> {
  await app.page.getByLabel('Password', { exact: true }).fill(password);
  await button('Confirm').click();
}

/** A member whom the user's Telegram knows, and who leads no subgroup. */
async function plainMember(): Promise<{ id: string; name: string }> {
  // `count` below answers at once, so the list has to be there first; otherwise everybody would
  // count as unlisted. The Team tab must be open when this is called.
  await card(nameOf(userId)).waitFor();
  const leads = owned.subgroups.flatMap(({ members }) => members.filter(({ role }) => role === 'team_lead'));
  for (const { telegramUserId: id, role, invitation } of owned.members) {
    const isPlain =
      role === 'member' && invitation === 'accepted' && !leads.some((lead) => lead.telegramUserId === id);
    // A count of exactly one rejects a person who isn't listed under this name, and also a name
    // that two members share, for which `card` would be ambiguous.
    if (isPlain && (await card(nameOf(id)).count()) === 1) return { id, name: nameOf(id) };
  }
  throw new Error('No plain member is listed');
}

it('saves a quick link with its own icon beside the one that a colleague adds while it is being typed', async () => {
  await button('Add quick link').click();
  await app.page.getByLabel('Display text').click();
  // The parts are typed into whatever has the focus, without clicking the field again. Should the
  // emoji picker fail to hand the focus back, "t" and "a" would be lost. The link is later found
  // as exactly "Open Rota", so the three picks must not break up the text.
  for (const part of ['Ro', 't', 'a']) {
    await app.page.keyboard.type(part);
    await button('Choose emoji').click();
    await button('grinning face').click();
    await button('grinning face').waitFor({ state: 'detached' });
  }
  await app.page.getByLabel('Link', { exact: true }).fill('rota.invalid');
  const buffer = await sharp({ create: { width: 128, height: 64, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  await app.page
    .getByLabel('Upload icon image')
    .setInputFiles({ name: 'wide.png', mimeType: 'image/png', buffer });
  await button('Use site logo').waitFor();
  // This replaces the whole list of links while the form is still open. Saving must therefore add
  // to the colleague's list; writing back the list from when the form was opened would drop Map.
  await colleagueDoes('updateOrganization', {
    quickLinks: [{ id: 'map', displayText: 'Map', url: 'https://map.invalid/' }],
  });
  await app.page.getByLabel('Open Map').waitFor();
  await button('Save').click();
  await button('Open Rota').waitFor();
  // `count` doesn't wait, which is fine here because the new link has already been waited for.
  expect(await button('Open Map').count()).toBe(1);
  // The icon is expected as a data URL, whose part after the comma is the base64 image. `trim`
  // cuts away the uniform border and reports it as a negative offset. The 128 by 64 upload,
  // halved, is 64 by 32; centred in a square of 64 it has (64 - 32) / 2 = 16 empty rows above it,
  // hence -16.
  const address = await button('Open Rota').locator('img').getAttribute('src');
  const drawn = await sharp(Buffer.from(address!.split(',')[1]!, 'base64'))
    .trim()
    .toBuffer({ resolveWithObject: true });
  expect(drawn.info).toMatchObject({ width: 64, height: 32, trimOffsetTop: -16 });
});

it("follows a health check to its list, where a colleague's subgroup appears by itself", async () => {
  await button(/Subgroups without a team lead/).click();
  await card(owned.subgroups.at(-1)!.name).waitFor();
  // Fewer cards than there are subgroups shows that the list is filtered. The colleague's subgroup
  // then has to turn up under that same filter, and clearing it must bring back the original
  // subgroups plus the new one.
  expect(await cards().count()).toBeLessThan(owned.subgroups.length);
  await colleagueDoes('createSubgroup', { name: 'Night shift' });
  await card('Night shift').waitFor();
  await button('Clear filter: Without a team lead').click();
  await expect.poll(() => cards().count(), PATIENCE).toBe(owned.subgroups.length + 1);
});

it('creates a subgroup, and deletes it from its panel with the password', async () => {
  await openTab('Subgroups');
  await button('Add Subgroup').click();
  await app.page.getByLabel('Name', { exact: true }).fill('Pop-up stall');
  await button('Save').click();
  await card('Pop-up stall').click();
  await button('Subgroup options').click();
  await app.page.getByRole('menuitem', { name: 'Delete Subgroup' }).click();
  await confirmWith(outside.credentials.password);
  await sees('Team "Pop-up stall" deleted successfully!');
  await card('Pop-up stall').waitFor({ state: 'detached' });
  expect(
    records()
      .active('subgroup')
      .map(({ name }) => name),
  ).not.toContain('Pop-up stall');
});

it('imports a chat, and shows it move when a colleague puts it into a subgroup', async () => {
  await openTab('Group Chats');
  await expect.poll(() => cards().count(), PATIENCE).toBe(owned.chats.length);
  // Covers the chats of all three workspaces, so the chat picked below is one that no workspace
  // has imported yet.
  const isManaged = (id: string) =>
    world.workspaces.some(({ chats }) => chats.some((chat) => chat.telegramChatId === id));
  const group = world.chats.find(
    ({ id, kind, creatorId }) => kind === 'supergroup' && creatorId === userId && !isManaged(id),
  )!;
  await button('Import Chats').click();
  await app.page.getByRole('dialog').getByRole('textbox').first().fill(group.title);
  await app.page.getByRole('dialog').getByText(group.title, { exact: true }).click();
  await button(/Import Selected Chats/).click();
  await card(group.title).waitFor();

  // The workspace's record of a chat has an id of its own, which the backend call below needs, so
  // it is found through the Telegram id.
  const record = records()
    .active('group_chat')
    .find(({ telegramChatId }) => telegramChatId === group.id);
  await colleagueDoes('addChatToSubgroup', { chatId: record?.id, subgroupId: owned.subgroups[0]!.id });
  await openTab('Subgroups');
  await card(owned.subgroups[0]!.name).click();
  await openTab('Group Chats');
  // The detaching happens inside the subgroup's panel, so the card disappears from the panel's
  // list.
  await choose(card(group.title), 'Detach from subgroup');
  await card(group.title).waitFor({ state: 'detached' });
  await closePanel();
});

it('keeps the chat in view where it is while another one moves to the top', async () => {
  await openTab('Group Chats');
  const readable = cards().filter({ has: button('Chat classification') });
  await readable.first().waitFor();
  const titles = await readable.getByRole('heading').allInnerTexts();
  const oldest = world.chats.find(({ title }) => title === titles.at(-1))!;
  // The small window makes the list scroll and puts the cards below one another. The poll waits
  // for that: side by side, the first two differ by 0 in height, and a card without a box gives
  // NaN, which isn't greater than 0 either.
  await app.page.setViewportSize({ width: 800, height: 400 });
  const grid = app.page.getByRole('region', { name: 'Group chats' });
  const placeOf = async (title: string) => (await card(title).boundingBox())?.y;
  await expect
    .poll(async () => (await placeOf(titles[1]!))! - (await placeOf(titles[0]!))!, PATIENCE)
    .toBeGreaterThan(0);
  await grid.evaluate((element) => element.scrollTo(0, 130));
  const before = await placeOf(titles[1]!);

  // The message lifts the last chat to the top, which inserts a card above the one being watched.
  // With the list scrolled by 130 pixels, the second title must stay at the same height on the
  // screen.
  outside.telegram.as(oldest.creatorId).send(oldest.id, 'Anybody still here?');
  await expect.poll(() => cards().first().getAttribute('aria-label'), PATIENCE).toBe(oldest.title);
  expect(await placeOf(titles[1]!)).toBe(before);
  // The window is shared, so the following tests need the roomy size back.
  await app.page.setViewportSize(ROOMY);
});

it('creates one chat for a subgroup, though its onboarding fails at first', async () => {
  const subgroup = owned.subgroups[0]!;
  const chatsOfSubgroup = () =>
    records()
      .active('group_chat')
      .filter(({ subgroupId }) => subgroupId === subgroup.id);
  const countBefore = chatsOfSubgroup().length;
  await openTab('Subgroups');
  await card(subgroup.name).click();
  await openTab('Group Chats');
  await button('Create Chat').click();
  await app.page.getByLabel('Name', { exact: true }).fill('Harvest fair');
  await button('Next').click();
  // With an infinite count the failure lasts until `mend` is called, however often the app retries
  // by itself.
  const mend = outside.backend.fail(
    'OnboardChats',
    { kind: 'graphql', message: 'Not now' },
    Number.POSITIVE_INFINITY,
  );
  await button('Create').click();
  await sees('“Harvest fair” was made in Telegram, but is not in the workspace yet.');
  mend();

  // The chat already exists in Telegram, so the second press may only finish the onboarding. One
  // more record and a single creation request together prove that no second chat was made.
  await button('Create').click();
  await card('Harvest fair').waitFor();
  expect(chatsOfSubgroup()).toHaveLength(countBefore + 1);
  expect(outside.telegram.requests('createNewSupergroupChat')).toHaveLength(1);
  await closePanel();
});

it('removes a member from the subgroup and its chats', async () => {
  const { id: subgroupId, name, members } = owned.subgroups[0]!;
  const { telegramUserId } = members.find((member) => member.telegramUserId !== userId)!;
  const isMember = () =>
    records()
      .active('membership')
      .some((row) => row.telegramUserId === telegramUserId && row.entityId === subgroupId);
  // Without this check the poll for `false` further down would also pass for somebody who had
  // never been in the subgroup.
  expect(isMember()).toBe(true);
  await openTab('Subgroups');
  await card(name).click();
  await choose(card(nameOf(telegramUserId)), 'Remove from subgroup and all chats');
  await button('Okay').click();
  await expect.poll(isMember, PATIENCE).toBe(false);
  await card(nameOf(telegramUserId)).waitFor({ state: 'detached' });
  await closePanel();
});

it('changes roles, takes a refused one back, and assigns a team lead', async () => {
  await openTab('Team');
  const { id, name } = await plainMember();
  const mark = (role: string) => card(name).getByRole('button', { name: role, exact: true });

  await colleagueDoes('updateOrgMemberRole', { targetUserTelegramId: id, newRole: 'admin' });
  await mark('Admin').waitFor();
  // The app must announce the refusal and show Admin again, the role the backend still holds.
  // `mend` lifts the failure before the next changes, which have to succeed.
  const mend = outside.backend.fail('UpdateOrgMemberRole', { kind: 'graphql', message: 'Not allowed' });
  await chooseRole(name, /^Member/);
  await sees('Could not change the role.');
  await mark('Admin').waitFor();
  mend();

  await chooseRole(name, /^Team Lead/);
  await app.page
    .getByRole('dialog')
    .getByRole('button', { name: owned.subgroups.at(-1)!.name })
    .click();
  await button('Assign Team Lead').click();
  await mark('Team Lead').waitFor();
  await chooseRole(name, /^Member/);
  // Looks at every membership of this person in the workspace, subgroups included, so a leftover
  // lead or admin row is caught. Comparing rows instead of a number shows in a failure which one
  // remained.
  await expect
    .poll(
      () =>
        records()
          .active('membership')
          .filter((row) => row.telegramUserId === id && row.role !== 'member'),
      PATIENCE,
    )
    .toEqual([]);
});

it('hands the workspace over, and blames the password only when it was wrong', async () => {
  await openTab('Team');
  const { name } = await plainMember();
  await chooseRole(name, /^Owner/);
  await button('Continue').click();
  await confirmWith('not the password');
  await sees('Incorrect password. Please try again.');
  // The password is right this time, but signing in fails for another reason, so the message must
  // not mention the password. The next attempt goes through without lifting the failure, so it
  // covers a single sign-in.
  outside.backend.signIn.fail('InitiateAuth', { code: 'InternalErrorException' });
  await confirmWith(outside.credentials.password);
  await sees('Could not transfer ownership. Please try again.');
  await confirmWith(outside.credentials.password);
  await card(name).getByRole('img', { name: 'Owner' }).waitFor();
  // From here on the user no longer owns the first workspace. Tests that need the owner's rights
  // there have to come before this one.
  await button('Invite Member').waitFor({ state: 'detached' });
  await expectMenu(card(nameOf(userId)), ['Leave workspace']);
});

it('offers an admin everything but ownership', async () => {
  await openWorkspace(administered);
  await button('Add quick link').waitFor();
  await openTab('Subgroups');
  await expectMenu(card(administered.subgroups[0]!.name), [
    'Add Chats',
    'Add Users',
    'Edit',
    'Info',
    'Delete',
  ]);
  await openTab('Team');
  await choose(card(nameOf(userId)), 'Manage roles');
  const options = app.page.getByRole('dialog').locator('[aria-pressed]');
  await options.first().waitFor();
  // An option's text has the role on its first line, and the rest is cut off. The exact list shows
  // that Owner isn't offered.
  expect((await options.allInnerTexts()).map((text) => text.split('\n')[0])).toEqual([
    'Admin',
    'Team Lead',
    'Member',
  ]);
  expect(await options.nth(1).isDisabled()).toBe(true);
  await button('Close').click();
});

it('offers a member only what their place in each subgroup allows', async () => {
  await openWorkspace(joined);
  await openTab('Subgroups');
  // The three subgroups stand for three places: leading one, belonging to one, and neither. The
  // entries shrink from four to two to one.
  await expectMenu(card(led.name), ['Add Chats', 'Add Users', 'Edit', 'Info']);
  await expectMenu(card(belongedTo.name), ['Add Chats', 'Info']);
  await expectMenu(card(joined.subgroups[2]!.name), ['Info']);
  expect(await button('Add Subgroup').count()).toBe(0);
  await openTab('Group Chats');
  // A `count` of 0 would also hold for a list that hasn't loaded, so a card has to be there first.
  await cards().first().waitFor();
  expect(await button('Chat classification').count()).toBe(0);
});
