/*
 * Visits the organization dashboard's contacts and subgroups, and takes pictures of their menus,
 * drawers and confirmation dialogs. Most confirmations are cancelled, so the contacts stay
 * available to later steps; a posted note and the subgroup move do go through. The stages run one
 * after another on the same page and rely on the list and dialogs that the previous one leaves.
 */
import type { Guide, Tour } from './tour';

/**
 * Dialogs can be stacked, for example a confirmation above a contact's drawer; the last one in the
 * document is taken as the topmost, so `press` doesn't hit a Cancel or Close beneath it.
 */
const topDialog = ({ page }: Guide) => page.getByRole('dialog').last();
const press = (guide: Guide, name: string) =>
  topDialog(guide).getByRole('button', { name, exact: true }).click();
const choose = ({ page }: Guide, name: string | RegExp) => page.getByRole('menuitem', { name }).click();
const openCompanies = ({ button }: Guide) => button('Company').click();
const search = ({ page }: Guide, text: string) =>
  page.getByPlaceholder('Search contacts by name or username...').fill(text);

async function importing(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await button('Import Contacts').click();
  await topDialog(guide).getByPlaceholder('Search contacts').fill('an');
  await button('Add All').click();
  // The label holds a number only once contacts are selected, so this waits until "Add All" has
  // taken effect.
  await button(/^Import \d+ Contacts?$/).waitFor();
  await show('import');
  await page.keyboard.press('Escape');
}

async function drawer(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  // A person with a last message has a chat, and therefore media.
  const row = page
    .locator('tbody tr')
    .filter({ has: page.locator('td:nth-child(7) small') })
    .first();
  await show('list', () => row.getByRole('button', { name: /^Actions for/ }).click());
  await row.getByRole('button', { name: /^Actions for/ }).click();
  await choose(guide, /subgroup$/);
  await show('subgroup-choice');
  await press(guide, 'Cancel');

  await row.getByRole('button').first().click();
  await button(/^Photos/).waitFor();
  await show('drawer');
  await button(/^Photos/).click();
  await show('media');
  await page.keyboard.press('Escape');

  await button(/^Notes/).click();
  await page.getByPlaceholder('Add a note…').fill('Brings the tents on Friday.');
  await button('Post').click();
  // Waits for the posted note to appear in the list, or the picture could be taken before it is
  // there.
  await page.getByRole('article').getByText('Brings the tents').waitFor();
  await show('notes');
  await button('Delete').first().click();
  await show('delete-note');
  await press(guide, 'Cancel');
  await button('Back to contact').click();

  await button('More actions').click();
  await choose(guide, 'Manage access…');
  await page.getByRole('combobox', { name: 'Visibility' }).click();
  await page.getByRole('option', { name: /^Limited/ }).click();
  await show('access');
  await press(guide, 'Cancel');
  await button('More actions').click();
  await choose(guide, 'Transfer ownership');
  await show('transfer');
  await press(guide, 'Cancel');
  await button('More actions').click();
  await choose(guide, 'Delete from workspace');
  await show('delete');
  await press(guide, 'Cancel');

  await button('Edit Zulvo Contact').click();
  // This edit is never saved; it is what makes closing the form lead to the `unsaved` picture
  // further down.
  await page.getByLabel('Last name').fill('Quill');
  await show('edit', () => openCompanies(guide));
  await openCompanies(guide);
  await button(/^Rename /)
    .first()
    .click();
  await page.getByRole('textbox', { name: /^Rename / }).fill('Harbour Office');
  // Enter doesn't finish the rename: a confirmation with "Rename option" follows, and it is
  // cancelled after the picture.
  await page.keyboard.press('Enter');
  await button('Rename option').waitFor();
  await show('label-rename');
  await press(guide, 'Cancel');
  await openCompanies(guide);
  await button(/^Delete /)
    .first()
    .click();
  await button('Delete option').waitFor();
  await show('label-delete');
  await press(guide, 'Cancel');
  await press(guide, 'Close');
  await show('unsaved');
  await button('Yes').click();

  await search(guide, 'nobody at all');
  await page.getByText(/^No contacts match/).waitFor();
  await show('no-match');
}

/** Only a contact that the user has imported but doesn't own can be given up. */
async function givingUp(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  // `all` doesn't wait and lists only the rows present now, so the table must already be filled.
  for (const row of await page.locator('tbody tr').all()) {
    await row.getByRole('button').first().click();
    await button('More actions').click();
    // `isVisible` answers at once, so without this wait a menu that is still opening would look as
    // if it lacked the entry.
    await page.getByRole('menuitem').first().waitFor();
    const isOffered = await page.getByRole('menuitem', { name: 'Remove my access' }).isVisible();
    if (isOffered) {
      await choose(guide, 'Remove my access');
      await show('remove-access');
      await press(guide, 'Cancel');
    } else await page.keyboard.press('Escape');
    // The contact is closed before returning too, so that the next stage starts from the bare
    // list.
    await press(guide, 'Close');
    if (isOffered) return;
  }
  // Fails loudly, since otherwise the `remove-access` picture would just be absent.
  throw new Error('No listed contact can be given up');
}

async function subgroup(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await page.getByRole('tab', { name: 'Subgroups' }).click();
  await page.getByRole('article').first().click();
  // The dashboard has a "Contacts" tab as well, hence the search within the top dialog.
  await topDialog(guide).getByRole('tab', { name: 'Contacts' }).click();
  await show('subgroup-rows');
  await button('Add Contacts').click();
  await button('Add All').click();
  await show('subgroup-add');
  // Matches "Add 5 Contacts" but not the "Add Contacts" button pressed before.
  await button(/^Add \d+ Contacts$/).click();
  await show('subgroup-move');
  await button('Move contacts').click();
  await button('Expand subgroup panel').click();
  await show('subgroup-cards');
}

export const tour: Tour = {
  world: { workspaceSizes: [12] },
  async walk(guide) {
    await guide.button(/Organization dashboard/).click();
    await guide.page.getByRole('tab', { name: 'Contacts' }).click();
    // `givingUp` has to come before `drawer`, which ends with a search that matches nobody and so
    // leaves no rows to try.
    for (const visit of [importing, givingUp, drawer, subgroup]) await visit(guide);
  },
};
