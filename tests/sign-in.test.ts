/*
 * Drives the running app through sign-in, account creation, password reset and a change of person
 * by typing and clicking in its page, while `outside` plays the backend and Telegram. Each test
 * starts with a fresh world and an empty profile folder; one that launches again passes
 * `app.profile`, so the second run meets what the first left behind. The helpers share `app`,
 * `outside` and `pageErrors`, and so act on whichever app was launched last. An uncaught page
 * error fails a test even when its own steps passed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, it } from 'vitest';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

const NEW_PASSWORD = 'Another-Pass-2';
/**
 * A JSON Web Token begins with `eyJ`, the base64url form of `{"`; the pattern wants two dotted
 * parts, so the bare prefix does not match.
 */
const TOKEN_SHAPE = /eyJ[\w-]+\.[\w-]+\./;

const folder = mkdtempSync(join(tmpdir(), 'zulvo-sign-in-'));
let outside: Outside;
let app: SandboxApp;
let pageErrors: string[];

beforeEach(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40] } });
  pageErrors = [];
  await launch(mkdtempSync(join(folder, 'profile-')));
});
// The app goes before the world it talks to, and the check comes last so that a failure cannot
// skip the cleanup.
afterEach(async () => {
  await app.kill();
  await outside.close();
  expect(pageErrors).toEqual([]);
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Replaces `app` without stopping the earlier one, so a test must quit or kill that first.
 */
async function launch(profile: string): Promise<void> {
  app = await launchApp({ profile, world: outside });
  app.page.on('pageerror', (error) => pageErrors.push(error.message));
}

const sees = (text: string | RegExp) => app.page.getByText(text).waitFor();
/**
 * Exact, because names differ by little: 'Sign Out' opens the question that 'Sign out' confirms.
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
/**
 * Exact, because 'Zulvo password' is also part of 'Confirm Zulvo password'.
 */
const field = (placeholder: string) => app.page.getByPlaceholder(placeholder, { exact: true });
const seesFrame = () => app.page.getByRole('navigation', { name: 'Main' }).waitFor();

async function submit(placeholder: string, text: string): Promise<void> {
  await field(placeholder).fill(text);
  await field(placeholder).press('Enter');
}

/** For a refused password, which the first letter replaces. */
async function typeAgain(password: string): Promise<void> {
  // Goes to whatever has the focus, so this also proves that the refused field kept it.
  await app.page.keyboard.type(password);
  await app.page.keyboard.press('Enter');
}

/** The world's numbers have the calling code that the phone screen starts with. */
const submitNumber = (phone: string) => submit('(917) 555-0123', phone.replace('+1', ''));

async function submitCode(code: string): Promise<void> {
  await app.page.getByLabel('Code digit 1').click();
  await app.page.keyboard.type(code);
  await button('Submit').click();
}

/**
 * The store wants the current generation along with the key, so that is asked for first.
 */
async function readRefreshToken(): Promise<string> {
  const key = outside.backend.signIn.refreshTokenKey(outside.world.accounts[0]!);
  const { generation } = await app.invoke('secure-auth:available');
  return (await app.invoke('secure-auth:get', { key, generation })) ?? '';
}

/**
 * Waiting first makes a missing button fail here, since the click's own errors are swallowed; the
 * exit code then proves that the click worked.
 */
async function endProgramWith(buttonName: string): Promise<void> {
  await button(buttonName).waitFor();
  await button(buttonName)
    .click()
    .catch(() => {}); // the window may close before the driver gets the click's result
  expect(await app.ended).toEqual({ exitCode: 0 });
}

/**
 * The secrets enter the pattern unescaped, so they must not contain characters special to a
 * regular expression. With 12345 as the secret, "12345" in quotes is found, but 9123456 and
 * 0.12345 are not.
 */
async function expectNoTraceOf(...secrets: string[]): Promise<void> {
  const storage = await app.page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  const written = storage + JSON.stringify(app.logs());
  // As a separate word: five digits also occur inside times and ids.
  for (const secret of secrets) expect(written).not.toMatch(new RegExp(`(?<![\\w.])${secret}(?!\\w)`));
  expect(written).not.toMatch(TOKEN_SHAPE);
  expect(storage).not.toContain('Cognito');
}

it('leads past wrong answers into the app, opens it again without a form, and signs out', async () => {
  const { phone, code, password, telegramPassword } = outside.credentials;
  await submitNumber('12');
  await sees('That phone number does not look valid.');
  await submitNumber(phone);
  await submitCode('99999');
  await sees('That Telegram code is incorrect.');
  await submitCode(code);
  await submit('Telegram password', 'Wrong-Cloud-0');
  await sees('Incorrect Telegram two-step verification password.');
  await typeAgain(telegramPassword);
  await submit('Zulvo password', 'Wrong-Pass-0');
  await sees('Incorrect Zulvo password.');
  await typeAgain(password);
  await seesFrame();
  // An existing account gets in without a message to the bot, unlike the newcomer in the next
  // test.
  expect(outside.telegram.requests('sendMessage')).toEqual([]);
  await expectNoTraceOf(code, password, telegramPassword, 'Wrong-Cloud-0', 'Wrong-Pass-0');
  await app.quit();

  // Holding the backend's answers shows that the banner appears before they arrive.
  const release = outside.backend.signIn.hold('*');
  await launch(app.profile);
  await app.page.getByRole('banner').waitFor();
  release();
  await seesFrame();
  const loaded = await app.page.evaluate(() => document.head.innerHTML);
  // Proves that the head does list loaded assets, without which the next check would pass on an
  // empty one.
  expect(loaded).toContain('.css');
  expect(loaded).not.toContain('SignInPage');

  // Read before signing out, so that the same token can be shown to work first and to be refused
  // afterwards.
  const refreshToken = await readRefreshToken();
  expect(outside.backend.signIn.honours(refreshToken)).toBe(true);
  await button('Sign Out').click();
  await endProgramWith('Sign out');
  expect(app.wantsRelaunch).toBe(false);
  expect(outside.backend.signIn.honours(refreshToken)).toBe(false);
  await app.kill();

  await launch(app.profile);
  await sees('Sign in with Telegram');
  expect(await app.page.evaluate(() => localStorage.getItem('selectedOrganization'))).toBeNull();
  await expectNoTraceOf(password);
});

it('creates an account, proves it to the bot once, and says so when Telegram ends the session', async () => {
  const { phone, code } = outside.credentialsOf(outside.world.newcomerId);
  await submitNumber(phone);
  await submitCode(code);
  await field('Zulvo password').fill(NEW_PASSWORD);
  await field('Confirm Zulvo password').fill(NEW_PASSWORD);
  await app.page.getByRole('link', { name: 'Terms of Service' }).waitFor();
  // The terms change while the form is open, so the first press is refused and the second goes
  // through with the passwords still filled in.
  outside.backend.signIn.reviseLegal();
  await button('Create account').click();
  await sees('Our terms were just updated.');

  // Keeps the linking screen up long enough to check that its way out is enabled.
  const release = outside.backend.signIn.hold('status');
  await button('Create account').click();
  await sees('Linking Telegram to Zulvo');
  expect(await button('Use a different number').isEnabled()).toBe(true);
  release();
  await seesFrame();
  expect(outside.backend.signIn.requests('start')).toHaveLength(1);
  // An array here must match in length and order: exactly two messages, first the proof, then the
  // contact, whose number lacks the leading plus.
  expect(outside.telegram.requests('sendMessage')).toMatchObject([
    { input_message_content: { text: { text: expect.stringMatching(/^auth2#./) } } },
    { input_message_content: { contact: { phone_number: phone.slice(1) } } },
  ]);
  await expectNoTraceOf(code, NEW_PASSWORD);

  outside.telegram.endSessions();
  await sees('Your Telegram session has ended');
  await endProgramWith('Reset and sign in again');
  expect(app.wantsRelaunch).toBe(true);
});

it('asks for the password when the session was revoked, and resets a forgotten one', async () => {
  await app.signIn();
  // Revoking alone would leave the app its current token and open sockets; expiring and dropping
  // those makes it turn to the revoked session.
  outside.backend.signIn.revokeSessions();
  outside.backend.expireTokens();
  outside.backend.dropSockets();
  await sees('Your session has expired. Please sign in again.');
  await expect.poll(() => app.invoke('account:getState')).toMatchObject({ state: 'locked' });
  await button('Forgot password?').click();
  await button('Send reset code').click();
  await field('Reset code').fill('x');
  await field('New Zulvo password').fill(NEW_PASSWORD);
  await submit('Confirm new Zulvo password', NEW_PASSWORD);
  await sees('That reset code is incorrect.');
  const { code } = outside.backend.signIn.mails.at(-1)!;
  // The spaces check that a code pasted with blanks around it is accepted; the new passwords are
  // still in their fields from the refused try.
  await submit('Reset code', ` ${code} `);
  await sees('Password reset. Sign in with your new Zulvo password.');
  await submit('Zulvo password', NEW_PASSWORD);
  await seesFrame();
  await expectNoTraceOf(code, NEW_PASSWORD);
});

it('shows another person nothing of the profile until its account is cleared', async () => {
  await app.signIn();
  outside.telegram.endSessions();
  await app.page.reload();
  await sees('Your Telegram session has ended');
  await button('Use a different number').waitFor();
  await app.quit();

  const other = outside.credentialsOf(outside.world.accounts[1]!.telegramUserId!);
  await launch(app.profile);
  await submitNumber(other.phone);
  await submitCode(other.code);
  await sees(/Telegram account mismatch/);
  // Even the right password of the second person does not open a profile that still belongs to the
  // first.
  await submit('Zulvo password', other.password);
  await sees('Account switch requires device logout');
  // Asks past the page, so the refusal must come from behind the screens and not just from what
  // they hide.
  await expect(app.invoke('td:listChats', { listKey: 'main' })).rejects.toThrow(
    'ACCOUNT_SWITCH_REQUIRES_LOGOUT',
  );

  await button('Clear previous account from this device').click();
  await endProgramWith('Clear previous account');
  expect(app.wantsRelaunch).toBe(true);
});
