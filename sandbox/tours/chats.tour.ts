/*
 * Walks through the chat list, the folder editor and two message dialogs, taking a named picture
 * at each stop. The stages share one page, so each has to close what it opened before the next one
 * clicks. View settings changed in the list stage stay changed for the stages after it.
 */
import type { Guide, Tour } from './tour';

/**
 * Without `exact`, Playwright would match part of a name and ignore case, so a longer entry could
 * be hit too.
 */
const menuItem = ({ page }: Guide, name: string) => page.getByRole('menuitem', { name, exact: true });

/** The small pictures are of a window in which the folders collapse. */
async function expandFolders({ page }: Guide): Promise<void> {
  const toggle = page.getByRole('button', { name: 'Expand folders', disabled: false });
  // `count` doesn't wait: if the button is absent or disabled it gives 0 and nothing is clicked,
  // so this can be called at any time.
  if (await toggle.count()) await toggle.click();
}

async function showList(guide: Guide): Promise<void> {
  const { page, show } = guide;
  const row = page.locator('#main-chat-view [data-list-row][data-chat-id]').first();
  const viewPill = page.locator('#main-chat-view button[aria-haspopup="dialog"]').first();
  await row.waitFor();
  await show('list', () => expandFolders(guide));
  await show('row-menu', () => row.click({ button: 'right' }));
  await show('row-folders', async () => {
    await row.click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Add to folder' }).press('ArrowRight');
  });
  await page.getByTitle('Compact').click();
  await show('compact');
  await page.getByTitle('Comfortable').click();
  await show('new-menu', () => guide.button('Create new chat').click());
  await guide.button('Create new chat').click();
  await menuItem(guide, 'New Group').click();
  await show('new-group');
  await page.keyboard.press('Escape');
  await show('views', () => viewPill.click());
  await row.click({ button: 'right' });
  // Chosen by position, not by name: an entry added at the end of this menu would change what the
  // `remove` picture shows.
  await page.getByRole('menuitem').last().click();
  await show('remove');
  await page.keyboard.press('Escape');

  // Each key names a picture and each value is the text typed for it; `fill` replaces the earlier
  // text, so "qqqzz" isn't appended to "an".
  for (const [name, text] of Object.entries({ search: 'an', 'nothing-found': 'qqqzz' })) {
    await page.getByLabel('Search chats').fill(text);
    await show(name);
  }
  await page.keyboard.press('Escape');

  // Each call flips the checkbox, so a second call with the same name would undo the first.
  const toggleView = async (name: string) => {
    await viewPill.click();
    await page.getByRole('checkbox', { name }).click();
    await page.keyboard.press('Escape');
  };
  await toggleView('Group by Subgroup');
  await show('workspace');
  await toggleView('Workspace Only');
}

async function showFolderEditor(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  await expandFolders(guide);
  await page.locator('[data-folder-id]').first().click({ button: 'right' });
  await menuItem(guide, 'Delete Folder').click();
  await show('folder-delete');
  await page.keyboard.press('Escape');

  await expandFolders(guide);
  await button('Create folder').click();
  await page.getByLabel('Folder name').fill('Helpers');
  await show('folder');
  await button('Add chats').click();
  await show('folder-chats');
  await button('Save').click();
  await page.keyboard.press('Escape');
}

async function showMessageDialogs(guide: Guide): Promise<void> {
  const { app, page, show } = guide;
  // The function runs in the browser and can't see this scope, so the id is passed as an argument.
  // Only the hash changes, which doesn't reload the page.
  await page.evaluate((id) => location.assign(`#/?chatId=${id}`), app.world.world.landmarks.readOnlyChannel);
  for (const name of ['Forward', 'Report']) {
    await page.locator('#chat-area [data-message-id]').last().click({ button: 'right' });
    await menuItem(guide, name).click();
    await show(name.toLowerCase());
    await page.keyboard.press('Escape');
  }
}

export const tour: Tour = {
  async walk(guide) {
    await showList(guide);
    await showFolderEditor(guide);
    await showMessageDialogs(guide);
  },
};
