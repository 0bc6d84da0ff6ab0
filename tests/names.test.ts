/*
 * Drives the running app through its search fields and checks that each of seven people is found
 * by a plain spelling of the name. While the module loads, the generated world is edited in place:
 * the names go to workspace colleagues, to friends outside the group and to workspace contacts,
 * and into chat titles. Only then does `beforeAll` start the app on that world, so the edits must
 * stay ahead of it. The tests share one signed-in page, hence the closing of dialogs between
 * steps. All searches end in `findsEach`, which polls the results after typing.
 */
import type { Locator } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { generateWorld } from '../sandbox/world';
import { describeContacts } from '../sandbox/world/contacts';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// Seven people, and what others type for their names, in every place where people are searched for.

const NAMES: [firstName: string, lastName: string, typed: string][] = [
  ['José', 'Quintero', 'jose'],
  ['Renée', 'Vandam', 'renee'],
  ['Артём', 'Соколов', 'артем'],
  ['Nguyễn', 'Hồng', 'nguyen'],
  ['Łukasz', 'Wrona', 'lukasz'],
  ['علی', 'رضایی', 'علي'],
  ['Öykü', 'Arslan', 'oyku'],
];

const world = generateWorld({ workspaceSizes: [20] });
const workspace = world.workspaces[0]!;
const group = world.chats.find(({ id }) => id === world.landmarks.largeGroup)!;

/** Gives the seven names to the first seven of these people, and returns their ids. */
function rename(ids: string[]): string[] {
  // Names are handed out by position. With fewer than seven ids the last names get no holder here,
  // and a search for them in that place runs into the timeout of `findsEach`.
  const renamed = ids.slice(0, NAMES.length);
  for (const [index, id] of renamed.entries()) {
    const [firstName, lastName] = NAMES[index]!;
    // The person object in `world` itself is changed. Without a username, a hit cannot come from
    // one that happens to resemble the typed text.
    Object.assign(world.people.find((person) => person.id === id)!, { firstName, lastName, username: null });
  }
  return renamed;
}

const colleagues = rename(
  workspace.members.flatMap(({ telegramUserId: id, invitation }) =>
    invitation === 'accepted' && id !== world.userId ? id : [],
  ),
);
// Some colleagues may be members already; the set keeps them from being listed twice.
group.memberIds = [...new Set([...group.memberIds, ...colleagues])];
/**
 * Must follow the change to `group.memberIds`: colleagues are now excluded, so nobody renamed
 * above is given a second, different name here.
 */
const friends = rename(
  world.people.map(({ id }) => id).filter((id) => !group.memberIds.includes(id) && id !== world.userId),
);
world.contactIds = [...new Set([...world.contactIds, ...friends])];
world.telegram.privateChatIds = [...new Set([...world.telegram.privateChatIds, ...friends])];
// Contacts are described after the friends have joined `contactIds`, and friends are left out
// because a second renaming could change which name they hold.
rename(
  describeContacts(world, workspace).contacts.flatMap(({ person, visibility, isAccountDeleted }) =>
    visibility === 'workspace' && !isAccountDeleted && !friends.includes(person.id) ? person.id : [],
  ),
);
const joined = world.chats.filter(
  ({ id, memberIds }) =>
    memberIds.includes(world.userId) && workspace.chats.some(({ telegramChatId }) => telegramChatId === id),
);
// The title contains the full name, as in “José Quintero and friends”, so `findsEach` recognises
// chats by the same text as people.
for (const [index, chat] of joined.slice(0, NAMES.length).entries())
  chat.title = `${NAMES[index]![0]} ${NAMES[index]![1]} and friends`;

let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

beforeAll(async () => {
  outside = await createOutside({ world });
  app = await launchApp({ world: outside });
  faults = watchFaults(app);
  await app.page.setViewportSize({ width: 1280, height: 900 });
  await app.signIn();
});
afterEach(async () => expect(await faults()).toEqual([]));
// The app goes first because it was launched on `outside`.
afterAll(async () => {
  await app.kill();
  await outside.close();
});

/**
 * With `exact`, “Search” does not also match “Search by member”. Playwright ignores it for a
 * regular expression.
 */
const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
const field = (placeholder: string) => app.page.getByPlaceholder(placeholder, { exact: true });
const dialog = () => app.page.getByRole('dialog').last();
const openTab = (name: string) => app.page.getByRole('tab', { name }).click();
/**
 * Only the fragment of the address changes, so the page is not reloaded. The id is passed as an
 * argument because the callback runs in the browser and cannot see this file's variables.
 */
const openChat = (id: string) => app.page.evaluate((chatId) => location.assign(`#/?chatId=${chatId}`), id);

async function closeDialogs(): Promise<void> {
  // Dialogs are counted anew after each key press, so stacked ones are all closed. One that is
  // still disappearing counts too, and the additional Escape then reaches whatever lies beneath.
  while (await app.page.getByRole('dialog').count()) await app.page.keyboard.press('Escape');
}

/** Types for each person in turn, and expects that nobody else of the seven is listed. */
async function findsEach(type: (text: string) => Promise<unknown>, results: Locator): Promise<void> {
  for (const [firstName, lastName, typed] of NAMES) {
    await type(typed);
    const listed = async () => {
      const text = (await results.allInnerTexts()).join();
      // Other people in the results are ignored, and a name shown in several rows counts once. For
      // “jose”, a list with José Quintero and an unrelated person gives ['José'].
      return NAMES.filter(([first, last]) => text.includes(`${first} ${last}`)).map(([first]) => first);
    };
    // Results left from the previous name cannot pass, since each turn expects a different one;
    // polling goes on until they are replaced. An empty list fails as well.
    await expect
      .poll(listed, { timeout: 20_000, message: `${typed} for ${firstName} ${lastName}` })
      .toEqual([firstName]);
  }
}
/** Of two open dialogs, the upper one is asked. */
const fills = (placeholder: string) => (text: string) => field(placeholder).last().fill(text);

it('finds them in the list of chats, for a folder, and when a message is forwarded', async () => {
  const search = app.page.getByLabel('Search chats');
  await findsEach((text) => search.fill(text), app.page.locator('[data-list-row][data-chat-id]'));
  await search.press('Escape');

  await button('Create folder').click();
  await button('Add chats').click();
  await findsEach(fills('Search chats...'), dialog());
  await closeDialogs();

  // A private chat goes by the id of the other person, so the friend is both sender and chat. This
  // provides a message to forward.
  outside.telegram.as(friends[0]!).send(friends[0]!, 'Shall we meet');
  await openChat(friends[0]!);
  await app.page.getByRole('log', { name: 'Messages' }).getByText('Shall we meet').click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Forward', exact: true }).click();
  await findsEach(fills('Search chats...'), dialog().locator('[data-list-row]'));
  await closeDialogs();
});

it('finds them in a group: to mention them, to search their messages, among its members and to add them', async () => {
  await openChat(group.id);
  const editor = app.page.getByRole('region', { name: 'Conversation' }).locator('.ProseMirror');
  await editor.click();
  await findsEach(async (text) => {
    // Selecting everything makes the next mention replace the last one instead of being appended
    // to it.
    await editor.press('Control+a');
    await app.page.keyboard.type(`@${text}`);
  }, app.page.getByRole('option'));
  // Removes the last mention, which would otherwise stay in the editor as unsent text.
  await editor.press('Control+a');
  await editor.press('Backspace');

  await button('Search').click();
  await button('Search by member').click();
  await findsEach(fills('Search members...'), app.page.locator('search').last());
  await button('Cancel member search').click();
  await button('Close search').click();

  const openInfo = async () => {
    await openChat(group.id); // an Escape too many has closed it
    await app.page.locator('#chat-area').getByRole('button').filter({ hasText: group.title }).first().click();
  };
  await openInfo();
  await button('Add member').click();
  await findsEach(fills('Search members'), dialog());
  await closeDialogs();
  await openInfo();
  await button('Manage').click();
  await dialog()
    .getByRole('button', { name: /^Members/ })
    .click();
  await findsEach(fills('Search members...'), dialog());
  await closeDialogs();
});

it('finds them in the workspace, and chats that are named after them', async () => {
  await button(/Organization dashboard/).click();
  await openTab('Team');
  await findsEach(fills('Search members by name or username...'), app.page.getByRole('article'));
  await openTab('Group Chats');
  await findsEach(fills('Search chats by name'), app.page.getByRole('article'));
  await openTab('Contacts');
  await findsEach(fills('Search contacts by name or username...'), app.page.locator('tbody tr'));
  await button('Import Contacts').click();
  await findsEach(fills('Search contacts'), dialog());
  await closeDialogs();
});

it('finds them among the exceptions of a privacy setting', async () => {
  // Labels are matched by their beginning, whatever follows, and `first` avoids Playwright's error
  // when several buttons match.
  const press = (name: RegExp) => app.page.getByRole('button', { name }).first().click();
  await press(/^Settings/);
  await press(/^Privacy/);
  await press(/^Messages/);
  await app.page.getByText('Charge for Messages').click();
  await press(/^Always Allow/);
  await findsEach(fills('Search contacts'), dialog());
});
