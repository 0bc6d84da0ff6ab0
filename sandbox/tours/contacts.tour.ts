import type { Guide, Tour } from './tour';

const topDialog = ({ page }: Guide) => page.getByRole('dialog').last();

async function drawer(guide: Guide): Promise<void> {
  const { app, page, button, show } = guide;
  const { name } = app.backend.contacts
    .of(app.world.world.workspaces[0]!.id)
    .visibleTo(app.world.world.userId)
    .find(({ ownerId }) => ownerId === app.world.world.userId)!;
  await page.getByLabel('Search contacts').fill(name);
  await show('row-menu', () => button(`Actions for ${name}`).first().click());
  await page.locator('tbody').getByText(name).first().click();
  await show('drawer');
  await button('Edit Zulvo Contact').click();
  await show('edit');
  await button('Edit Zulvo Contact').click();

  await button(/^Notes/).click();
  await page.getByPlaceholder('Add a note…').fill('Met at the spring fair; happy to help with the stalls.');
  await button('Post').click();
  await show('notes');
  await button('Back to contact').click();

  const questions = {
    access: 'Manage access…',
    transfer: 'Transfer ownership',
    delete: 'Delete from workspace',
  };
  for (const [picture, entry] of Object.entries(questions)) {
    await button('More actions').click();
    await page.getByRole('menuitem', { name: entry }).click();
    await show(picture);
    await page.keyboard.press('Escape');
  }
  await topDialog(guide).getByRole('button', { name: 'Close', exact: true }).click();
}

async function subgroup({ page, button, show }: Guide): Promise<void> {
  await page.getByRole('tab', { name: 'Subgroups' }).click();
  await page.getByRole('article').first().click();
  await page
    .getByRole('tab', { name: /^Contacts/ })
    .nth(1)
    .click();
  await show('subgroup');
  await button('Add Contacts').first().click();
  await show('subgroup-add');
}

export const tour: Tour = {
  world: { workspaceSizes: [40] },
  async walk(guide) {
    const { page, button, show } = guide;
    await button(/Organization dashboard/).click();
    await page.getByRole('tab', { name: 'Contacts' }).click();
    await page.locator('tbody tr').first().waitFor();
    await show('list');
    await button('Import Contacts').click();
    await topDialog(guide).getByRole('button', { name: /@/ }).first().click();
    await show('import');
    await page.keyboard.press('Escape');
    await drawer(guide);
    await subgroup(guide);
  },
};
