/*
 * Creates a first workspace, once with a failing request and once for real, then shows the tabs of
 * its dashboard.
 */
import type { Tour } from './tour';

export const tour: Tour = {
  world: { workspaceSizes: [] },
  async walk({ app, page, button, show }) {
    await button('Workspaces').click();
    await page.getByRole('heading', { name: "Let's Start Building" }).waitFor();
    await show('starter');

    await page.getByLabel('Workspace Name').fill('Night market');
    app.backend.fail('CreateOrganization', {
      kind: 'graphql',
      message: 'Workspaces cannot be created right now',
    });
    await button('Create Workspace').click();
    await page.getByRole('alert').waitFor();
    await show('starter-failed');

    // Nothing is typed again, so this relies on the form keeping the name and on the failure
    // applying to one request.
    await button('Create Workspace').click();
    await button(/^1 person/).waitFor();
    await show('overview');
    for (const [name, picture] of [
      ['Group Chats', 'chats'],
      ['Contacts', 'contacts'],
      ['Subgroups', 'subgroups'],
    ] as const) {
      await page.getByRole('tab', { name }).click();
      await show(picture);
    }
  },
};
