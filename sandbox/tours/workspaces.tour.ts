/*
 * Leads the owner of a workspace through its switcher, reports, notifications and settings, and
 * ends with its deletion. The steps build on one another: adding people and a refused removal give
 * the reports their content, and each panel is closed before the next opens. Failures and holds
 * are scripted before the click that meets them.
 */
import type { Tour } from './tour';
import { chooseSetting, confirmWith, fillSubgroup, openSwitcher, switchTo } from './workspace-steps';

export const tour: Tour = {
  world: { workspaceSizes: [40, 12, 12, 12] },
  async walk({ app, page, button, show }) {
    const owned = app.world.world.workspaces[0]!;
    await switchTo(page, owned.name);
    await button(/Organization dashboard/).click();
    await openSwitcher(page);
    await show('switcher');
    // The user is only invited to the fourth workspace of this world, which gives the tab its
    // entry.
    await page.getByRole('tab', { name: 'Invitations' }).click();
    await show('invitations');
    await button('New workspace').click();
    await page.getByLabel('Name', { exact: true }).fill('Night market');
    await button('Icon').click();
    await show('create');
    await page.keyboard.press('Escape');

    app.telegram.fail('addChatMembers', { code: 400, message: 'CHAT_ADMIN_REQUIRED' });
    // A subgroup without chats would give Telegram nobody to add to a chat, and the scripted
    // failure would go unused.
    const withChats = owned.subgroups.find(({ id }) =>
      owned.chats.some(({ subgroupId }) => subgroupId === id),
    )!;
    await fillSubgroup(page, withChats.name);
    await button(/^Open operation reports/).click();
    await button('View details').click();
    await button('All results').click();
    await page.getByText('Attempt 1').first().waitFor();
    await show('reports');
    await button('Close reports').click();

    // The refusal leaves an operation that needs attention, which "Retry operation" below waits
    // for.
    app.backend.fail('RemoveUserFromOrg', { kind: 'graphql', message: 'The member cannot be removed now' });
    await page.getByRole('tab', { name: 'Team' }).click();
    // With 40 members the workspace has two administrators besides its owner, so `first` is needed
    // to click just one.
    const admin = page
      .getByRole('article')
      .filter({ has: button('Admin') })
      .first();
    await admin.getByRole('button', { name: 'More options' }).click();
    await page.getByRole('menuitem', { name: 'Remove from workspace and all chats' }).click();
    await button('Remove').click();
    await button(/^Open operation reports/).click();
    await button('Retry operation').waitFor();
    await show('reports-attention');
    await button('Close reports').click();

    await button('Open workspace notifications').click();
    await show('notifications');
    await button('Close notifications').click();

    await chooseSetting(page, 'Edit Workspace');
    await show('edit');
    await page.keyboard.press('Escape');
    await chooseSetting(page, 'Delete Workspace');
    await show('delete');
    // Keeps "Deleting..." on the screen for its picture. Deletion comes last because the earlier
    // steps need the workspace.
    const release = app.world.backend.hold('DeleteOrganization');
    await confirmWith(page, app.world.credentials.password);
    await page.getByText('Deleting...').waitFor();
    await show('deleting');
    release();
  },
};
