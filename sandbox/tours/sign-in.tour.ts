/*
 * Signs in from the phone number through to the account's own password, with detours into a wrong
 * password, a lost answer, a password reset and new terms, then shows signing out and an ended
 * session. Each screen follows from the one before, so the steps can't be reordered freely.
 */
import type { Guide, Tour } from './tour';

async function submit({ page }: Guide, placeholder: string, text: string): Promise<void> {
  const field = page.getByPlaceholder(placeholder, { exact: true });
  await field.fill(text);
  await field.press('Enter');
}

/** Enters a person's number and code. */
export async function passTelegram(
  guide: Guide,
  { phone, code }: { phone: string; code: string },
): Promise<void> {
  const { page, button, show } = guide;
  await page.getByText('Sign in with Telegram').waitFor();
  await show('phone');
  // The country code is removed, as the field's placeholder shows a number without one.
  await submit(guide, '(917) 555-0123', phone.replace('+1', ''));
  // Only the first digit is clicked; the rest relies on the form moving the focus along while the
  // code is typed.
  await page.getByLabel('Code digit 1').click();
  await page.keyboard.type(code);
  await show('code');
  await button('Submit').click();
}

export const tour: Tour = {
  signedOut: true,
  async walk(guide) {
    const { app, page, button, show } = guide;
    const { credentials } = app.world;
    await passTelegram(guide, credentials);
    await submit(guide, 'Telegram password', 'Wrong-Cloud-0');
    await page.getByText('Incorrect Telegram two-step verification password.').waitFor();
    await show('telegram-password');

    // Without a limit on the number of failures, each attempt fails until `recover` is called, so
    // the retry button stays for the picture.
    const recover = app.backend.signIn.fail('*', 'answer-lost', Number.POSITIVE_INFINITY);
    await submit(guide, 'Telegram password', credentials.telegramPassword);
    await page.getByRole('button', { name: /retry|try again/i }).waitFor();
    await show('recovery');
    recover();
    await page.getByRole('button', { name: /retry|try again/i }).click();

    await button('Forgot password?').waitFor();
    await show('password');
    await button('Forgot password?').click();
    await show('forgot-password');
    await button('Send reset code').click();
    await page.getByPlaceholder('Reset code').waitFor();
    await show('reset-password');

    await button('Back to sign in').click();
    // Set before the password is submitted, so that this sign-in stops at the terms.
    app.backend.signIn.accounts.named(credentials.phone)!.mustAcceptLegal = true;
    await submit(guide, 'Zulvo password', credentials.password);
    await page.getByRole('link', { name: 'Privacy Policy' }).waitFor();
    await show('terms');
    await button('Accept and continue').click();

    await button('Sign Out').click();
    await show('sign-out');
    await page.keyboard.press('Escape');
    // Comes last, because nothing that needs the Telegram session can follow it.
    app.telegram.endSessions();
    await page.getByText('Your Telegram session has ended').waitFor();
    await show('session-ended');
  },
};
