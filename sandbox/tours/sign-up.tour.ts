/*
 * Signs a newcomer up through Telegram and a first password, then pictures the chats, two pages
 * and the feedback form. `walk` leaves the Telegram part to `passTelegram`, whose pictures an
 * empty `show` suppresses.
 */
import { passTelegram } from './sign-in.tour';
import type { Tour } from './tour';

const PASSWORD = 'Another-Pass-2';

export const tour: Tour = {
  signedOut: true,
  async walk(guide) {
    const { app, page, button, show } = guide;
    await passTelegram(
      { ...guide, show: async () => {} },
      app.world.credentialsOf(app.world.world.newcomerId),
    );
    // `exact` is needed, because "Confirm Zulvo password" contains this placeholder too.
    await page.getByPlaceholder('Zulvo password', { exact: true }).fill(PASSWORD);
    await page.getByPlaceholder('Confirm Zulvo password').fill(PASSWORD);
    await page.getByRole('link', { name: 'Terms of Service' }).waitFor();
    await show('account');
    // Held before the click, so that the linking screen stays until its picture is taken.
    const release = app.backend.signIn.hold('status');
    await button('Create account').click();
    await page.getByText('Linking Telegram to Zulvo').waitFor();
    await show('linking');
    release();

    await page.locator('[data-list-row][data-chat-id]').first().waitFor();
    await show('first-window');
    for (const route of ['apps', 'marketplace']) {
      await page.evaluate((path) => {
        location.hash = path;
      }, `/${route}`);
      await show(route);
    }
    await button('Send beta feedback').click();
    await show('feedback');
  },
};
