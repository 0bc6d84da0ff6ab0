/*
 * Runs the launched app through giving up an account, and reads the outcome from its replies, its
 * profile on disk and its browser storage. One outside world, with the backend and Telegram,
 * serves both tests, while each test begins with a profile of its own. `launch` keeps the running
 * app in `app`, so that `afterEach` can kill it when a test stops halfway; a test that has quit
 * its app sets `app` back to null.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { hasAccountData } from '../src/core/account';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

const patience = { interval: 20, timeout: 20_000 };
const folder = mkdtempSync(join(tmpdir(), 'zulvo-account-'));
let outside: Outside;
let app: SandboxApp | null = null;

beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40] } });
});
afterEach(async () => {
  await app?.kill();
  app = null;
});
afterAll(async () => {
  await outside.close();
  rmSync(folder, { recursive: true, force: true });
});

const newProfile = () => mkdtempSync(join(folder, 'profile-'));

async function launch(profile: string): Promise<SandboxApp> {
  app = await launchApp({ profile, world: outside });
  return app;
}

/** Whether the profile's database holds anything of an account. */
function holdsAccountData({ profile }: SandboxApp): boolean {
  // Opened read-only because the app may be running on the same file, and closed in `finally`
  // because a poll calls this repeatedly.
  const db = new Database(join(profile, 'zulvo.sqlite'), { readonly: true });
  try {
    return hasAccountData(db);
  } finally {
    db.close();
  }
}

it('another person’s token opens nothing, and only giving the profile up leads on', async () => {
  const { backend, telegram, world } = outside;
  const { invoke, quit } = await launch(newProfile());
  await telegram.signIn();
  const stranger = world.people.find(({ id }) => id !== world.userId)!;
  // The stranger goes first: once that token has led to the mismatch, even the token of
  // `world.userId` is refused and the state stays blocked.
  for (const personId of [stranger.id, world.userId]) {
    const idToken = backend.identity.token(personId);
    await expect(invoke('account:establish', { idToken })).rejects.toThrow('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
    expect(await invoke('account:getState')).toEqual({ state: 'blocked-mismatch' });
  }
  await expect(invoke('td:listChats', { listKey: 'main' })).rejects.toThrow('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
  expect(await invoke('account:reset', { intent: 'confirmed-sign-out' })).toMatchObject({ ok: true });
  expect(await invoke('account:completeReset')).toEqual({ ok: true, action: 'quit' });
  expect(await quit()).toEqual({ exitCode: 0 });
  app = null;
});

it('a power cut in the middle of a reset leaves the rest to the next start', async () => {
  const profile = newProfile();
  const first = await launch(profile);
  await first.signIn();
  await first.page.evaluate(() => {
    localStorage.setItem('zulvo.settings.appearance', '{"bubbleMode":true}');
    localStorage.setItem('zulvo.overview.quickLinkEvents', 'of the account');
  });
  const { telegram } = outside;
  const release = telegram.hold('logOut');
  // Counted beforehand, since both tests share one Telegram and the earlier one has reset an
  // account too; `before + 1` is then this test's own request.
  const before = telegram.requests('logOut').length;
  first.invoke('account:reset', { intent: 'confirmed-sign-out' }).catch(() => {}); // its window dies
  await telegram.arrived('logOut', before + 1);
  expect(existsSync(join(first.profile, 'tdlib-db', 'td.binlog'))).toBe(true);
  // Its presence has the next start erase what the browser still holds.
  const carried = join(first.profile, 'browser', 'carried-storage.json');
  await expect.poll(() => existsSync(carried) && readFileSync(carried, 'utf8')).toContain('bubbleMode');
  await first.kill();
  // Let go only after the kill, so that the first process can't receive the answer and finish the
  // reset itself.
  release();

  const second = await launch(profile);
  // Checked before signing in again. The same check turns true further down, which shows that it
  // can find an account at all.
  expect(holdsAccountData(second)).toBe(false);
  const storage = await second.page.evaluate(() => JSON.stringify(localStorage));
  expect(storage).toContain('bubbleMode');
  expect(storage).not.toContain('of the account');
  await expect
    .poll(() => second.invoke('tdlib-invoke', { method: 'getAuthorizationState' }), patience)
    .toEqual({ _: 'authorizationStateWaitPhoneNumber' });
  await second.signIn();
  expect(await second.invoke('account:getState')).toEqual({ state: 'active' });
  await expect.poll(() => holdsAccountData(second), patience).toBe(true);
  expect(await second.quit()).toEqual({ exitCode: 0 });
  app = null;
});
