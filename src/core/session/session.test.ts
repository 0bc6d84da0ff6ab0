/*
 * Drives the opening, renewal and reset of an account through the page's channels, on a test core
 * with its own database and profile folder, while Telegram, the workspaces and the token refresher
 * are mocks. Backoffs, renewal checks and retries run on the core's clock, so they happen only
 * when a test advances it. The tests steer an attempt by changing what the mocks answer between
 * two advances. The reset tests also look at the tables, files and markers left behind, because
 * those decide what the next start and the page still have to do.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { readMeta } from '../account';
import { FileAccessGuard } from '../files';
import { createTestCore, type TestCore } from '../testing';
import {
  AccountFiles,
  type AccountIpc,
  type AccountStartupState,
  pendingResetRecovery,
  purgeLocalAccount,
  registerAccountIpc,
} from '.';

let core: TestCore;
let ipc: AccountIpc;
let files: AccountFiles;
let guard: FileAccessGuard;

/**
 * One object serves the whole run. Its methods read the fields at call time, so a test can change
 * `authorized` while an attempt is already waiting, and `beforeEach` has to put both fields back.
 */
const telegram = {
  authorized: true,
  userId: 1000 as number | null,
  isAuthorized: () => telegram.authorized,
  invokeDirect: vi.fn(async () => ({ _: 'user', id: telegram.userId })),
  startAccountProjection: vi.fn(),
  stopAccountProjection: vi.fn(),
  resetAccount: vi.fn(),
};
/**
 * Without an implementation these return undefined, which counts as success once awaited. A test
 * that needs a failing or silent backend overrides `setSession` itself.
 */
const workspaces = { setSession: vi.fn(), clearSession: vi.fn() };
const refreshToken = vi.fn();

/** Its issuer's clock is hours behind the program's. */
function idToken(telegramId = '1000', expiresInMs = 3_600_000): string {
  // Against the program's clock the default token ended an hour ago: 7,200 s back plus 3,600 s of
  // life. The renewal tests therefore hold only if the lifetime is taken from `exp` minus `iat`,
  // not from `exp` alone.
  const iat = Math.floor(core.clock.now() / 1_000) - 7_200;
  const exp = iat + expiresInMs / 1_000;
  const claims = { sub: `subject-${telegramId}`, 'custom:telegram_id': telegramId, iat, exp };
  return `header.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
}

/**
 * The handlers get the core's clock, which is what lets `advance` trigger their timers. The purge
 * reads `core` and `files` when it runs, so it works on the current test's database and folder.
 */
function register(): void {
  ipc = registerAccountIpc({
    registry: core.registry,
    broadcasts: core.broadcasts,
    account: core.account,
    db: () => core.db,
    telegram,
    workspaces,
    refreshToken,
    clock: core.clock,
    reset: {
      purgeLocalAccount: () => purgeLocalAccount(core.db, files),
      quitTriggers: { mark: vi.fn() },
      app: core.shell.app,
    },
  });
}

beforeEach(async () => {
  // Has to come first, since a reset after the lines below would wipe the answers they install.
  vi.resetAllMocks();
  core = await createTestCore();
  telegram.authorized = true;
  telegram.userId = 1000;
  telegram.invokeDirect.mockImplementation(async () => ({ _: 'user', id: telegram.userId }));
  telegram.resetAccount.mockResolvedValue({ telegramReset: 'logged_out', nativeClosed: true });
  const profile = core.shell.app.getPath('userData');
  // The same guard goes into `AccountFiles`, so a grant made in a test is the one that the purge
  // forgets.
  guard = new FileAccessGuard(profile);
  files = new AccountFiles(profile, guard, async () => {});
  register();
});
afterEach(() => {
  ipc.dispose();
  core.dispose();
});

const startup = () => core.page.invoke('account:getStartup') as Promise<AccountStartupState>;
const state = () => core.account.accountLifecycle.getState();

describe('opening the account’s session', () => {
  it('waits for Telegram with growing pauses, and one token makes one attempt at a time', async () => {
    expect(await startup()).toMatchObject({ revision: 0, ready: false, profile: null });
    telegram.authorized = false;
    const token = idToken();
    // Neither call is awaited yet: they can settle only after the clock has moved. The second
    // carries the same token and joins the first one's flight, hence the single `setSession`
    // below.
    const asked = [core.page.invoke('account:establish', { idToken: token })];
    asked.push(core.page.invoke('account:establish', { idToken: token }));
    await core.clock.advance(700); // attempts at 0, 250 and 750 ms
    telegram.authorized = true;
    expect(workspaces.setSession).not.toHaveBeenCalled();
    // The pauses are 250 and then 500 ms, so the third attempt falls at 750 ms. This step ends at
    // 800 ms and is the first to include an attempt with Telegram ready.
    await core.clock.advance(100);
    expect(await Promise.all(asked)).toEqual([{ state: 'active' }, { state: 'active' }]);
    expect(workspaces.setSession).toHaveBeenCalledExactlyOnceWith({ idToken: token });
    expect(await startup()).toMatchObject({ ready: true, profile: { id: 1000 } });
    expect(core.page.received('account:startupChanged').at(-1)).toMatchObject({ revision: 1, ready: true });
  });

  it('refuses another person’s token, drains, and stays closed until a reset', async () => {
    // Telegram reports user 1000 while the token names 2000. This error is rethrown without a
    // backoff, so the clock need not move.
    await expect(core.page.invoke('account:establish', { idToken: idToken('2000') })).rejects.toThrow(
      'ACCOUNT_SWITCH_REQUIRES_LOGOUT',
    );
    expect(state()).toEqual({ state: 'blocked-mismatch' });
    expect(telegram.stopAccountProjection).toHaveBeenCalled();
    // This token does match user 1000, yet it is refused as well, because the mismatch has blocked
    // the lifecycle itself.
    const again = core.page.invoke('account:establish', { idToken: idToken() });
    await expect(again).rejects.toThrow('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
  });

  it('locks the account again when the workspaces cannot be opened', async () => {
    // Only a pending identity is retried. Any other error ends the flight at once, so this
    // rejection reaches the page without an advance.
    workspaces.setSession.mockRejectedValue(new Error('no workspaces'));
    await expect(core.page.invoke('account:establish', { idToken: idToken() })).rejects.toThrow(
      'no workspaces',
    );
    expect(state()).toEqual({ state: 'locked', reason: 'session-draining' });
    expect(workspaces.clearSession).toHaveBeenCalled();
  });

  it.each([
    [
      'Telegram is not ready',
      () => {
        telegram.authorized = false;
      },
    ],
    ['the backend does not answer', () => workspaces.setSession.mockReturnValue(new Promise(() => {}))],
  ])('is given up at once when the session is cleared while %s', async (_case, delay) => {
    delay();
    const asked = core.page.invoke('account:establish', { idToken: idToken() });
    // The expectation is attached before the session is cleared, so that the rejection already has
    // a handler when it comes.
    const refused = expect(asked).rejects.toThrow('SESSION_ESTABLISHMENT_CANCELLED');
    // Lets the first attempt start, yet stays far below the 250 ms backoff, so no second attempt
    // can be what ends the flight.
    await core.clock.advance(1);
    expect(await core.page.invoke('auth:clearSession')).toEqual({ ok: true });
    await refused;
    expect(state()).toEqual({ state: 'locked', reason: 'session-draining' });
  });
});

describe('renewing the identity token', () => {
  it('opens the session with the new token, and a failure changes nothing', async () => {
    // The lifetime is chosen around the 300 s renewal limit: the check at 60 s finds 340 s left
    // and does nothing, the one at 120 s finds 280 s and renews.
    await core.page.invoke('account:establish', { idToken: idToken('1000', 400_000) });
    const later = idToken('1000', 3_600_000);
    refreshToken.mockResolvedValue(later);
    // Set after the first `establish`, so that the single failure hits the renewal and not the
    // opening.
    workspaces.setSession.mockRejectedValueOnce(new Error('backend away'));
    await core.clock.advance(120_000); // expires in less than five minutes by now
    expect(workspaces.setSession).toHaveBeenCalledTimes(2);
    expect(state()).toEqual({ state: 'active' });
    expect(workspaces.clearSession).not.toHaveBeenCalled();
    // The failed renewal put the earlier session back with a new 60 s timer, so the next check
    // comes at 180 s and asks for a token again.
    await core.clock.advance(60_000); // the earlier session’s timer still runs
    expect(workspaces.setSession).toHaveBeenLastCalledWith({ idToken: later });
    expect(workspaces.setSession).toHaveBeenCalledTimes(3);
    // Two more checks pass, but the new token still has most of its hour left, so the refresher is
    // not asked a third time.
    await core.clock.advance(120_000);
    expect(refreshToken).toHaveBeenCalledTimes(2);
  });

  it('goes on when a renewal is overtaken by another that fails', async () => {
    const establish = (token: string) => core.page.invoke('account:establish', { idToken: token });
    // The three lifetimes also make three different tokens. An equal token would join the running
    // flight or get its result instead of overtaking it.
    await establish(idToken('1000', 400_000));
    telegram.authorized = false; // keeps the first renewal waiting
    const overtaken = expect(establish(idToken('1000', 500_000))).rejects.toThrow(
      'SESSION_ESTABLISHMENT_CANCELLED',
    );
    // Runs the overtaken renewal up to its backoff wait without letting any of that wait pass.
    await core.clock.advance(0);
    telegram.authorized = true;
    workspaces.setSession.mockRejectedValueOnce(new Error('backend away'));
    await expect(establish(idToken('1000', 600_000))).rejects.toThrow('backend away');
    await overtaken;

    const later = idToken();
    refreshToken.mockResolvedValue(later);
    // Shows that the very first session was put back: its 400 s leave 280 s after two checks,
    // which is below the limit. Tokens of 500 or 600 s would have 380 or 480 s left and not be
    // renewed yet.
    await core.clock.advance(120_000);
    expect(workspaces.setSession).toHaveBeenLastCalledWith({ idToken: later });
  });
});

describe('giving the profile up', () => {
  const reset = (intent: string) => core.page.invoke('account:reset', { intent });
  const consume = (acknowledge: boolean) =>
    core.page.invoke('auth:consumeCompletedAccountReset', { acknowledge }) as Promise<unknown>;

  it('needs a confirmed intent, and none while the program closes', async () => {
    await expect(reset('sign-out')).rejects.toThrow('EXPLICIT_LOGOUT_INTENT_REQUIRED');
    await expect(reset('confirmed-account-deletion')).rejects.toThrow('CONFIRMED_ACCOUNT_DELETION_REQUIRED');
    await expect(core.page.invoke('account:completeReset')).rejects.toThrow(
      'COMPLETED_ACCOUNT_RESET_REQUIRED',
    );
    core.account.accountLifecycle.beginShutdown();
    await expect(reset('confirmed-sign-out')).rejects.toThrow('ACCOUNT_RESET_UNAVAILABLE_DURING_SHUTDOWN');
    // `pendingResetRecovery` purges the account and removes Telegram's data whenever this marker
    // holds a value, so the refusal has to come before it is written.
    expect(readMeta(core.db, 'account_reset_pending')).toBeNull(); // the next start must not wipe the account
  });

  it.each([
    ['confirmed-sign-out', 'quit', false],
    ['confirmed-telegram-reset', 'relaunch', true],
  ])(
    'with %s empties the account, tells the page once, and ends in a %s',
    async (intent, action, relaunched) => {
      // Gives the profile an owner, so that the missing `account_owner_sub` below is the work of
      // the reset.
      await core.page.invoke('account:establish', { idToken: idToken() });
      core.db.prepare("INSERT INTO membership_workflows VALUES ('w', 'v', 'r', '{}')").run();
      const profile = core.shell.app.getPath('userData');
      const setAside = join(profile, 'zulvo.sqlite-wal.corrupt-1700000000000');
      const picked = join(profile, 'picked.txt');
      for (const path of [setAside, picked]) writeFileSync(path, 'private');
      guard.grantUserFile(picked);
      expect(await reset(intent)).toMatchObject({
        ok: true,
        telegramReset: 'logged_out',
        localPurgeCompleted: true,
      });
      expect(core.db.prepare('SELECT count(*) n FROM membership_workflows').get()).toEqual({ n: 0 });
      expect(readMeta(core.db, 'account_owner_sub')).toBeNull();
      expect(existsSync(setAside)).toBe(false);
      // A second guard on the same folder stands for the next start. It shows that the grant is
      // gone from what is kept on disk too, not just from the first guard's memory.
      const nextRun = new FileAccessGuard(profile);
      nextRun.initFileAccessRoots();
      for (const each of [guard, nextRun]) expect(await each.isPathAllowedForPage(picked)).toBe(false);
      // Asking without acknowledging leaves the marker in place. The first acknowledging call
      // still answers true, since the marker is read before it is deleted, and only the call after
      // that answers false.
      expect(await consume(false)).toEqual({ resetCompleted: true, deletionPending: false });
      expect(await consume(true)).toEqual({ resetCompleted: true, deletionPending: false });
      expect(await consume(true)).toEqual({ resetCompleted: false, deletionPending: false });
      expect(await core.page.invoke('account:completeReset')).toEqual({ ok: true, action });
      await core.clock.advance(25);
      expect(core.shell.app.ended).toEqual({ exitCode: 0, relaunched });
    },
  );

  it('is finished by the next start when Telegram did not close in time', async () => {
    const profile = core.shell.app.getPath('userData');
    // The other cache folders need not exist: removal is forced, and a missing avatar folder
    // counts as empty.
    mkdirSync(join(profile, 'tdlib-files'), { recursive: true });
    mkdirSync(join(profile, 'avatar-cache'), { recursive: true });
    writeFileSync(join(profile, 'avatar-cache', 'a.png'), '');
    telegram.resetAccount.mockRejectedValue(new Error('TDLIB_RESET_CLOSE_TIMEOUT'));
    // The local purge is reported apart from Telegram's part, so it can be complete although the
    // reset as a whole failed and may be retried.
    expect(await reset('confirmed-sign-out')).toMatchObject({
      ok: false,
      code: 'TDLIB_CLOSE_TIMEOUT',
      localPurgeCompleted: true,
      retryable: true,
    });
    // The failed reset left its marker, which is what makes recovery run. It clears that marker
    // last, so an interruption would make it start over, and the second call below finds nothing
    // to do.
    expect(await pendingResetRecovery(core.db, files)).toBe(true);
    expect(existsSync(join(profile, 'tdlib-files'))).toBe(false);
    expect(existsSync(join(profile, 'avatar-cache', 'a.png'))).toBe(false);
    expect(await consume(true)).toEqual({ resetCompleted: true, deletionPending: false });
    expect(await pendingResetRecovery(core.db, files)).toBe(false);
  });

  it('after a deleted account is tried every second, and ends when the page has cleaned up', async () => {
    // Fails once only; the second try falls back to the `logged_out` answer from `beforeEach`.
    telegram.resetAccount.mockRejectedValueOnce(new Error('busy'));
    ipc.reset.deletedAccount.begin();
    await vi.waitFor(() => expect(telegram.resetAccount).toHaveBeenCalledOnce());
    // The retry timer must exist before the clock moves, or the 999 ms would pass before it starts
    // counting. 999 and then 1 ms pin the retry to exactly one second.
    await vi.waitFor(() => expect(core.clock.pending).toBe(1));
    await core.clock.advance(999);
    expect(telegram.resetAccount).toHaveBeenCalledOnce();
    await expect(reset('confirmed-sign-out')).rejects.toThrow('ACCOUNT_DELETION_CLEANUP_PENDING');
    await core.clock.advance(1);
    await vi.waitFor(() => expect(telegram.resetAccount).toHaveBeenCalledTimes(2));
    expect(await core.page.invoke('auth:finalizeDeletedAccount')).toMatchObject({ ok: true });
    // Telegram's half is finished here, but the program may not end until the page has
    // acknowledged its own clean-up, which the next call does.
    await expect(core.page.invoke('account:completeReset')).rejects.toThrow('RENDERER_CLEANUP_PENDING');
    expect(await consume(true)).toEqual({ resetCompleted: true, deletionPending: true });
    expect(await core.page.invoke('account:completeReset')).toEqual({ ok: true, action: 'quit' });
  });
});
