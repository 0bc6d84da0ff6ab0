/*
 * Clicks through the workspace screens as a user would: creating, renaming and deleting, accepting
 * an invitation, adding people to chats in bulk, and reading notifications. The world is completed
 * while the module loads, before the setup launches the app on it. The tests share one page and
 * run in order, so each has to leave its dialogs closed for the next. After every test the fault
 * watcher must have nothing to report.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import {
  addSubgroup,
  chooseSetting,
  confirmWith,
  fillSubgroup,
  NEW_SUBGROUP,
  openSwitcher,
  switchTo,
} from '../sandbox/tours/workspace-steps';
import { addOwnGroups, organizationId } from '../sandbox/workspace-session';
import { generateWorld } from '../sandbox/world';
import { MINUTE_MS } from '../src/shared/time-units';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// One window for the whole file. The user owns the first workspace and is invited to the last.

const world = generateWorld({ workspaceSizes: [70, 12, 12, 12] });
const [owned, invitedTo] = [world.workspaces[0]!, world.workspaces[3]!];
/**
 * Fifty people and two groups make the 100 assignments that the bulk test counts.
 */
const newcomers = addSubgroup(world, addOwnGroups(world, 'supergroup', 2), 50);
// The last of the fifty refuses to be added, which costs one assignment in each of the two groups:
// 98 succeed and 2 fail.
world.telegram.reluctantIds = newcomers.slice(-1);

let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

beforeAll(async () => {
  outside = await createOutside({ world });
  app = await launchApp({ world: outside });
  // Watching starts before the sign-in, so faults during it count against the first test.
  faults = watchFaults(app);
  await app.signIn();
  app.telegram.acquaintDevices(); // people whom Telegram has yet to describe are not offered
  await app.page.setViewportSize({ width: 1280, height: 900 });
});
afterEach(async () => expect(await faults()).toEqual([]));
afterAll(async () => {
  await app.kill();
  await outside.close();
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
/**
 * Takes the first match because the same text may stand in several places, and Playwright refuses
 * to wait on an ambiguous locator.
 */
const sees = (text: string | RegExp) => app.page.getByText(text).first().waitFor();
const switcherShows = (name: string) => button('Switch Organization').filter({ hasText: name });
const dialogCloses = () => app.page.getByRole('dialog').waitFor({ state: 'detached' });

it('creates a workspace with a picture, renames it, and deletes it with the password', async () => {
  const { page } = app;
  // A piece of the window itself serves as the picture, which gives real PNG bytes without a file
  // on disk.
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 } });
  await openSwitcher(page);
  await button('New workspace').click();
  // Spaces around the name and capitals must not get it past the check for duplicates; the message
  // quotes it without the spaces.
  await page.getByLabel('Name', { exact: true }).fill(` ${owned.name.toUpperCase()} `);
  await button('Create workspace').click();
  await sees(`An organization named "${owned.name.toUpperCase()}" already exists.`);

  await page.getByLabel('Name', { exact: true }).fill('Night market');
  await button('Upload').click();
  await page
    .locator('[role=dialog] input[type=file]')
    .setInputFiles({ name: 'stall.png', mimeType: 'image/png', buffer });
  await button('Create workspace').click();
  await switcherShows('Night market').locator('img').waitFor();

  await chooseSetting(page, 'Edit Workspace');
  await page.getByLabel('Name', { exact: true }).fill('Morning market');
  await button('Save').click();
  await switcherShows('Morning market').locator('img').waitFor();

  await chooseSetting(page, 'Delete Workspace');
  await confirmWith(page, 'not the password');
  await sees('Incorrect password. Please try again.');
  const { signIn } = outside.backend;
  // Counted after the first wrong password has been answered, so the loop's four tries are
  // numbered from there and bring the total to five.
  const earlier = signIn.requests('InitiateAuth').length;
  for (let tries = 1; tries < 5; tries++) {
    await confirmWith(page, 'not the password');
    // The error text is already on the page from the first try, so the arrival of each request is
    // what shows that a try was made.
    await signIn.arrived('InitiateAuth', earlier + tries);
  }
  // Even the right password is turned down during the pause.
  await confirmWith(page, outside.credentials.password);
  await sees(/^After 5 failed password attempts/);
  outside.backend.setClockAhead(16 * MINUTE_MS); // the pause is over
  await confirmWith(page, outside.credentials.password);
  await page.getByRole('dialog', { name: 'Confirm Workspace Deletion' }).waitFor({ state: 'detached' });
  await switcherShows(owned.name).waitFor();
  await openSwitcher(page);
  // Neither the first name nor the new one may be found any more; both contain this word.
  await page.getByPlaceholder('Search', { exact: true }).last().fill('market');
  await sees('No workspaces available');
  await page.getByPlaceholder('Search', { exact: true }).last().fill('');
  await page.keyboard.press('Escape');
  await dialogCloses();
});

it('accepts an invitation, and offers a plain member no settings there', async () => {
  const { page } = app;
  await openSwitcher(page);
  await page.getByRole('tab', { name: 'Invitations' }).click();
  await button('Accept').click();
  await sees('No pending invitations');
  await page.getByRole('tab', { name: 'Workspaces' }).click();
  await page.getByRole('dialog').getByRole('button', { name: invitedTo.name }).click();
  await switcherShows(invitedTo.name).click();
  // count() does not wait, so the switcher must be open first; otherwise a count of 0 would prove
  // nothing.
  await button('New workspace').waitFor();
  expect(await button('Workspace settings').count()).toBe(0);
  await page.keyboard.press('Escape');
  await dialogCloses();
});

it('follows fifty people into a subgroup’s chats, pauses, resumes, and retries the refused', async () => {
  const { page, telegram } = app;
  await switchTo(page, owned.name);
  // Holding the request keeps the operation under way long enough to be paused.
  const release = telegram.hold('addChatMembers');
  telegram.fail('addChatMembers', { code: 400, message: 'CHAT_ADMIN_REQUIRED' });
  await fillSubgroup(page, NEW_SUBGROUP);
  await button(/^Open operation reports/).click();
  // Pausing before this could stop the work with no request in progress.
  await telegram.arrived('addChatMembers');
  await button('Pause').click();
  await sees(/Telegram chats · paused/);
  release();
  await button('Resume').click();
  await sees(/Telegram chats · completed/);
  // Counts the assignments dealt with, refused ones included: 50 people × 2 chats.
  await sees('100/100 assignments');

  await button('View details').click();
  // A locator is looked up anew at each use, so this one can wait for the refused chat's line to
  // appear and later for it to go.
  const wholeRefusal = page.getByText(/^0\/\d+ succeeded/);
  await wholeRefusal.waitFor();
  await button('Retry failed').click();
  // The retry wins back the chat refused as a whole; only the reluctant person's two assignments
  // stay failed.
  await sees('98 succeeded');
  await sees(/^2 failed$/);
  await wholeRefusal.waitFor({ state: 'detached' });
  const card = page.getByRole('article', { name: 'Add members to chats' });
  await card.getByRole('button', { name: 'Dismiss' }).click();
  await card.waitFor({ state: 'detached' });
  await button('Close reports').click();
});

it('tells of a colleague’s deed on the overview and at the bell, until it was seen', async () => {
  const { page } = app;
  await switchTo(page, owned.name);
  const colleague = owned.members.find(({ role }) => role === 'admin')!;
  // Done at the backend in the colleague's name, so the page can learn of it only from there.
  await outside.backend.act(colleague.telegramUserId, 'createSubgroup', {
    input: { organizationId, name: 'Lantern makers' },
  });
  await button(/Organization dashboard/).click();
  await page.getByRole('tab', { name: 'Overview' }).click();
  await page.getByRole('region', { name: 'Workspace Changes' }).getByText('created Lantern makers').waitFor();
  const badge = page.locator('[aria-label="Open workspace notifications"]').getByText(/\d/);
  await badge.click();

  // One round of reading: scroll to the end, pass the mouse over the unread rows, bring up older
  // ones, and return how many badges still show a digit.
  const pointAtUnread = async () => {
    await page
      .locator('[data-long-list]')
      .last()
      .evaluate((list) => list.scrollTo(0, list.scrollHeight));
    await page.locator('[data-unread-cursor]').evaluateAll((rows) => {
      // The events must bubble, because React listens at the root of the page and not on the rows.
      for (const row of rows) row.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
    });
    await page.getByRole('dialog').getByRole('listitem').last().scrollIntoViewIfNeeded(); // loads what is older
    return badge.count();
  };
  // Each round may load further unread rows, so rounds repeat until the badge has no number left.
  await expect.poll(pointAtUnread, { timeout: 30_000 }).toBe(0);
});
