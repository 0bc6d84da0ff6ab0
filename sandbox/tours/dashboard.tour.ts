/*
 * Walks through a workspace's dashboard as a user would and has a picture taken after each notable
 * step. The small helpers at the top find controls by their role and visible name, and the visits
 * below string them together, one visit per area of the dashboard. `walk` opens the dashboard once
 * and awaits the visits in turn on the same page, so each one starts from the state that the one
 * before it left behind. Most steps end with a close, a cancel or Escape, because an open dialog
 * would otherwise be what `topDialog` finds next.
 */
import type { Locator } from 'playwright-core';
import type { Guide, Tour } from './tour';

const openTab = ({ page }: Guide, name: string) => page.getByRole('tab', { name }).click();
/**
 * Dialogs can lie on top of each other; the last one in document order is taken as the topmost.
 */
const topDialog = ({ page }: Guide) => page.getByRole('dialog').last();
/**
 * Without `exact`, Playwright also accepts names that merely contain the word, in any case.
 */
const close = (guide: Guide) => topDialog(guide).getByRole('button', { name: 'Close', exact: true }).click();
const openMenu = (card: Locator) => card.getByRole('button', { name: 'More options' }).click();
const pickAll = (guide: Guide) => guide.page.getByRole('button', { name: /^Add All/ }).click();

async function choose({ page }: Guide, card: Locator, item: string): Promise<void> {
  // The menu has to be open first, because its items are looked up on the whole page and not
  // inside the card. The exact name matters too: 'Remove from workspace' is also the beginning of
  // 'Remove from workspace and all chats'.
  await openMenu(card);
  await page.getByRole('menuitem', { name: item, exact: true }).click();
}

async function overview(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  // The first digit must be 1 to 9, so "60 people" ends the wait but "0 people" does not.
  await button(/^[1-9]\d* people/).waitFor();
  await button('Add quick link').click();
  await page.getByLabel('Display text').fill('Volunteer rota');
  // The `.invalid` domain is reserved and never resolves, so the link can't lead to a real site.
  await page.getByLabel('Link', { exact: true }).fill('rota.invalid');
  await show('quick-link');
  await show('quick-link-emoji', () => button('Choose emoji').click());
  await button('Save').click();
  await button('Open Volunteer rota').waitFor();
  await show('overview');
  await button('Open Volunteer rota').click();
  await show('quick-link-open');
  await button('Cancel').click();
  await button('Edit quick link: Volunteer rota').click();
  await show('quick-link-edit');
  await button('Cancel').click();
}

async function team(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await openTab(guide, 'Team');
  // A locator is resolved anew at each use, so `lead` means whichever card is the first with this
  // button at that moment.
  const lead = page
    .getByRole('article')
    .filter({ has: button('Team Lead') })
    .first();
  await show('team', () => openMenu(lead));
  await choose(guide, lead, 'Manage roles');
  await show('roles');
  // Searched inside the dialog, because the card behind it has a button of the same name.
  await topDialog(guide)
    .getByRole('button', { name: /^Team Lead/ })
    .click();
  await show('team-lead');
  await page.keyboard.press('Escape');
  await choose(guide, lead, 'Manage roles');
  await topDialog(guide)
    .getByRole('button', { name: /^Owner/ })
    .click();
  await show('transfer');
  await button('Continue').click();
  await show('transfer-password');
  await page.keyboard.press('Escape');
  await lead.getByRole('heading').click();
  // `nth` counts from zero: this waits for a second button, so the picture isn't taken while the
  // dialog holds just one.
  await topDialog(guide).getByRole('button').nth(1).waitFor();
  await show('profile');
  await page.keyboard.press('Escape');
  await choose(guide, lead, 'Remove from workspace and all chats');
  await show('remove-from-all-chats');
  await button('Cancel').click();
  await button('Invite Member').click();
  await show('invite');
  await close(guide);
}

async function undiscovered(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await openTab(guide, 'Overview');
  await button(/Members who are not part of any subgroup/).click();
  await show('team-filtered');
  // Wheel events go to whatever is under the pointer, so the pointer must be over the list before
  // it can be scrolled.
  await page.getByRole('article').first().hover();
  const strangers = page.getByTestId('undiscovered-users-card');
  // It comes after the last member, once all of the workspace's groups have been searched.
  while (!(await strangers.isVisible())) await page.mouse.wheel(0, 10_000);
  await choose(guide, strangers, 'Remove from workspace');
  await show('remove-undiscovered');
  await button('Cancel').click();
}

async function chats(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await openTab(guide, 'Group Chats');
  await show('chats', () => button('Chat classification').first().click());
  await page.getByRole('checkbox').click();
  await show('chats-by-subgroup');
  await button('Import Chats').click();
  await show('import');
  await close(guide);
  await button('Create Chat').click();
  await page.getByLabel('Name', { exact: true }).fill('Harvest fair');
  await show('create-chat-name');
  await button('Next').click();
  await show('create-chat-members');
  // Anchored at both ends: "Create" and "Create (3)" match, "Create Chat" does not.
  await button(/^Create( \(\d+\))?$/).click();
  // The search field lies behind the dialog, so the dialog must be gone before the next step.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByPlaceholder('Search chats by name').fill('harvest fair');
  await page.getByRole('heading', { name: 'Harvest fair' }).click();
  await topDialog(guide).getByText('Harvest fair').last().waitFor();
  await show('chat-info');
  await page.keyboard.press('Escape');
  await page.getByPlaceholder('Search chats by name').fill('no such chat');
  await page.getByText('No chats matched your search.').waitFor();
  await show('chats-empty');
}

async function subgroups(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await openTab(guide, 'Subgroups');
  const card = page.getByRole('article').first();
  await show('subgroups', () => openMenu(card));
  await choose(guide, card, 'Edit');
  await button('Icon').click();
  await show('subgroup-edit');
  await close(guide);

  await choose(guide, card, 'Add Users');
  await pickAll(guide);
  await show('add-members');
  await button(/^Add Members/).click();
  await show('add-members-chats');
  await close(guide);

  await choose(guide, card, 'Add Chats');
  await pickAll(guide);
  await show('add-chats');
  await button(/^Next: Select Members/).click();
  await show('add-chats-move');
  await button('Yes').click();
  await show('add-chats-members');
  await close(guide);

  await choose(guide, card, 'Delete');
  // A wrong password on purpose: the deletion is refused, and the subgroup is still there for the
  // panel steps below.
  await page.getByLabel('Password', { exact: true }).fill('not the password');
  await button('Confirm').click();
  await page.getByText('Incorrect password. Please try again.').waitFor();
  await show('subgroup-delete');
  await page.keyboard.press('Escape');

  await card.click();
  const member = topDialog(guide)
    .getByRole('article')
    .filter({ has: button('More options') })
    .first();
  await show('panel-team', () => openMenu(member));
  await choose(guide, member, 'Remove from subgroup and all chats');
  await show('panel-remove-from-all-chats');
  await button('Cancel').click();
  await openTab(guide, 'Group Chats');
  await show('panel-chats', () => button('Subgroup options').click());
  await button('Expand subgroup panel').click();
  await show('panel-expanded');
}

export const tour: Tour = {
  world: { workspaceSizes: [60] },
  async walk(guide) {
    // `overview` is the one visit that opens no tab itself, so it has to come first, right after
    // the dashboard opens.
    await guide.button(/Organization dashboard/).click();
    for (const visit of [overview, team, undiscovered, chats, subgroups]) await visit(guide);
  },
};
