/*
 * Exercises secure storage on real files: sealed tokens, the Telegram database key, failing writes
 * and the recovery dialog. `beforeEach` builds a fresh core for each test and puts its profile
 * folder and storage into the shared variables; `afterEach` disposes of the core. The tests steer
 * the shell through `credentials.state` and queued dialog buttons, then check files, modes and
 * error codes.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createTestCore, type TestCore } from '../testing';
import { createSecureStorage, registerSecureAuthIpc, type SecureStorage, SecureStorageError } from '.';

let core: TestCore;
let profile: string;
let storage: SecureStorage;
/**
 * Spells out the layout on disk instead of asking `secretFilePath`, so a change of folder or
 * extension fails here.
 */
const file = (name: string) => join(profile, 'secure', `${name}.bin`);
const tokenKey = 'CognitoIdentityServiceProvider.client.user.idToken';

beforeEach(async () => {
  core = await createTestCore();
  profile = core.shell.app.getPath('userData');
  storage = createSecureStorage(core.shell, profile);
});
afterEach(() => core.dispose());

describe('the identity provider’s tokens', () => {
  it('are sealed on disk, bound to their generation, and gone after clearing', async () => {
    const first = await storage.authTokenStore.generation();
    await storage.authTokenStore.set(tokenKey, 'the-token', first);
    expect(await storage.authTokenStore.get(tokenKey, first)).toBe('the-token');
    const sealed = file(`auth-tokens-${first}`);
    // As latin1 each byte becomes one character, so the sealed binary can be searched for the
    // plain text without decoding errors.
    expect(readFileSync(sealed, 'latin1')).not.toContain('the-token');
    // The mask drops the file type bits: 0o100600 & 0o777 is 0o600.
    expect(statSync(sealed).mode & 0o777).toBe(0o600);
    expect(statSync(join(profile, 'secure')).mode & 0o777).toBe(0o700);

    const second = await storage.authTokenStore.clear();
    expect(existsSync(sealed)).toBe(false);
    // A write that started before the clearing must not bring a token back, hence the old
    // generation is refused.
    await expect(storage.authTokenStore.set(tokenKey, 'late', first)).rejects.toThrow(
      'AUTH_STORAGE_STALE_GENERATION',
    );
    expect(await storage.authTokenStore.get(tokenKey, second)).toBeNull();
  });

  it('are reached by the page under the provider’s own keys only', async () => {
    const onError = vi.fn();
    registerSecureAuthIpc(core.registry, storage.files, storage.authTokenStore, onError);
    // Locked before the requests: the malformed ones are still refused for their own faults, and
    // only the well-formed one at the end meets the locked store.
    core.shell.credentials.state = 'unavailable';
    const { available, generation } = (await core.page.invoke('secure-auth:available')) as never;
    expect(available).toBe(false);
    const asked = (channel: string, request?: unknown) => core.page.invoke(`secure-auth:${channel}`, request);
    const refusals: Array<[string, unknown, string]> = [
      ['get', undefined, 'Unsupported secure auth storage key'],
      ['get', { key: 'zulvo.other', generation }, 'Unsupported secure auth storage key'],
      ['get', { key: tokenKey.padEnd(513, 'x'), generation }, 'Unsupported secure auth storage key'],
      ['get', { key: tokenKey, generation: 'A'.repeat(36) }, 'Invalid credential storage generation'],
      ['set', { key: tokenKey, generation, value: 7 }, 'Secure auth storage values must be strings'],
    ];
    for (const [channel, request, message] of refusals)
      await expect(asked(channel, request)).rejects.toThrow(message);
    // A refused request is not reported through `onError`; the storage failure that follows is,
    // once.
    expect(onError).not.toHaveBeenCalled();
    await expect(asked('set', { key: tokenKey, generation, value: 'x' })).rejects.toThrow(
      'Secure storage is unavail',
    );
    expect(onError).toHaveBeenCalledOnce();
  });
});

describe('the key of Telegram’s database', () => {
  const databaseFolder = () => join(profile, 'tdlib-db');
  const prepare = (reset: () => unknown = () => {}) =>
    storage.telegramKey.initTelegramDatabaseKey(databaseFolder(), reset);

  it('is made once, with an empty Telegram database, and kept', async () => {
    // The folder exists beforehand so that its removal can be observed when the key is made.
    mkdirSync(databaseFolder());
    const reset = vi.fn();
    await prepare(reset);
    const key = storage.telegramKey.getTelegramDatabaseKey();
    // 32 bytes are 44 characters of base64, 43 and one `=`, which is the form `readKey` demands.
    expect(Buffer.from(key, 'base64')).toHaveLength(32);
    expect(existsSync(databaseFolder())).toBe(false);
    expect(readFileSync(file('session-format'), 'utf8')).toBe('{"version":1,"state":"ready"}');

    // With the format now `ready`, the second preparation reads the stored key. The folder made
    // again here survives and `reset` is not called a second time.
    mkdirSync(databaseFolder());
    await prepare(reset);
    expect(storage.telegramKey.getTelegramDatabaseKey()).toBe(key);
    expect(existsSync(databaseFolder())).toBe(true);
    expect(reset).toHaveBeenCalledOnce();
  });

  it('is made anew after a preparation that was interrupted', async () => {
    // The cache reset fails after `initializing` was written and before a key is stored, so the
    // next preparation makes a key from the top.
    await expect(prepare(() => Promise.reject(new Error('disk full')))).rejects.toMatchObject({ code: 'io' });
    expect(() => storage.telegramKey.getTelegramDatabaseKey()).toThrow(
      'Telegram encryption is not initialized.',
    );
    const reset = vi.fn();
    await prepare(reset);
    expect(reset).toHaveBeenCalledOnce();
  });

  it.each([
    ['session-format', '{"version":2,"state":"ready"}', 'The saved session format is invalid'],
    ['tdlib-db-key', 'not sealed by this store', 'Saved credentials could not be decrypted'],
  ])('is refused when %s cannot be read', async (name, content, message) => {
    // Both files are made in good order first; then one is overwritten. Version 2 is not the
    // expected 1, and the plain text in the key file cannot be unsealed.
    await prepare();
    writeFileSync(file(name), content);
    await expect(prepare()).rejects.toMatchObject({
      code: 'unreadable',
      message: expect.stringContaining(message),
    });
  });

  it('is missed when its file is gone', async () => {
    await prepare();
    // The format file still says `ready`, so the lack of a key is an error and not a cue to make
    // another, which would drop the existing session.
    await storage.files.removeSecret('tdlib-db-key');
    await expect(prepare()).rejects.toThrow('The Telegram session key is missing.');
  });
});

it('a write that fails leaves the earlier file and no other', async () => {
  await storage.files.writeSecret('some-secret', 'first');
  core.shell.credentials.state = 'unavailable';
  await expect(storage.files.writeSecret('some-secret', 'second')).rejects.toMatchObject({
    code: 'unavailable',
  });
  core.shell.credentials.state = 'available';
  expect(await storage.files.readSecret('some-secret')).toEqual({ status: 'found', value: 'first' });
  // Root may write despite the permission bits, so a read-only folder would provoke no failure
  // there.
  if (process.getuid?.() !== 0) {
    chmodSync(join(profile, 'secure'), 0o500);
    await expect(storage.files.writeSecret('some-secret', 'third')).rejects.toMatchObject({ code: 'io' });
    // Write permission is given back, since entries of a read-only folder cannot be removed.
    chmodSync(join(profile, 'secure'), 0o700);
  }
  // An exact list, so a temporary file left by the failed write would show up.
  expect(readdirSync(join(profile, 'secure'))).toEqual(['some-secret.bin']);
  expect(() => storage.files.secretFilePath('../escape')).toThrow('Invalid secret name');
});

describe('the way out of an unreadable session', () => {
  const unreadable = new SecureStorageError('unreadable', 'The Telegram session key is invalid.');

  it('asks twice before it resets, closes Telegram first, and relaunches', async () => {
    await storage.telegramKey.initTelegramDatabaseKey(join(profile, 'tdlib-db'), () => {});
    const shutDown = vi.fn();
    // One button for each dialog: 2 asks for the reset and 0 declines the second question; then 2
    // and 1 go through with it.
    for (const button of [2, 0, 2, 1]) core.shell.dialogs.next({ button });
    const first = storage.recovery.showSecureSessionRecoveryDialog(unreadable, shutDown);
    // A call made while the first is under way joins it: four dialogs are shown in total, none for
    // the other error.
    const joined = storage.recovery.showSecureSessionRecoveryDialog(new Error('another'), shutDown);
    await Promise.all([first, joined]);
    expect(core.shell.dialogs.shown).toHaveLength(4);
    // `initializing` makes the next start create a new key and database.
    expect(await storage.telegramKey.readSessionFormat()).toBe('initializing');
    expect(shutDown).toHaveBeenCalledTimes(2);
    expect(core.shell.app.ended).toEqual({ exitCode: 0, relaunched: true });
  });

  it('offers no reset for a locked store, and keeps asking while Telegram does not close', async () => {
    // The first 0 picks Retry. The shutdown then rejects, so more dialogs follow until 1 ends the
    // program without a relaunch.
    for (const button of [0, 0, 1]) core.shell.dialogs.next({ button });
    const locked = new SecureStorageError('unavailable', 'Unlock it');
    await storage.recovery.showSecureSessionRecoveryDialog(locked, () => Promise.reject(new Error('busy')));
    expect(core.shell.dialogs.shown[0]).toMatchObject({ buttons: ['Retry', 'Quit'] });
    expect(core.shell.dialogs.shown[1]).toMatchObject({
      message: expect.stringMatching(/^Telegram has not closed yet/),
    });
    expect(core.shell.app.ended).toEqual({ exitCode: 0, relaunched: false });
  });
});
