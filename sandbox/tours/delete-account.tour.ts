/*
 * Goes from the settings to the account section, saves a recovery email, and has pictures taken of
 * the section and of what 'Delete account' opens.
 */
import type { Tour } from './tour';

export const tour: Tour = {
  // Owners of a workspace can't reach these screens.
  world: { workspaceSizes: [] },
  async walk({ page, button, show }) {
    await page.getByRole('button', { name: /^Settings/ }).click();
    await page.getByRole('button', { name: /^Zulvo Account/ }).click();
    await page.getByRole('textbox', { name: 'Recovery email' }).fill('new@example.com');
    await button('Save').click();
    await button('Verify').waitFor();
    await show('section');
    await show('dialog', () => button('Delete account').click());
  },
};
