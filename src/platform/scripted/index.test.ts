/*
 * Drives the in-memory shell as page, user and system: requests and their errors, quitting,
 * closing by hand, and sealed texts. Each test gets a new shell, whose temporary folder goes with
 * `dispose`. Quitting runs to its end within the call, so the results are checked right after it
 * without waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createScriptedShell, type ScriptedShell } from '.';

let shell: ScriptedShell;
beforeEach(() => {
  shell = createScriptedShell();
});
afterEach(() => shell.dispose());

test('the page asks, is answered, and fails with the message alone', async () => {
  shell.messages.handle('double', (event, n) => {
    if (event.frame?.parent) throw Object.assign(new Error('NOT_YOURS'), { code: 'NOT_YOURS' });
    return { twice: (n as number) * 2 };
  });
  const { contents } = await shell.openPage();
  expect(await contents.invoke('double', 21)).toEqual({ twice: 42 });

  // Its parent is the page's own address, so the handler above sees a nested frame and refuses.
  const frame = { url: 'https://elsewhere.example/', parent: { url: contents.url(), parent: null } };
  const refused = await contents
    .from(frame)
    .invoke('double', 21)
    .catch((error: unknown) => error);
  expect(refused).toEqual(new Error('NOT_YOURS'));
  expect(refused).not.toHaveProperty('code');
  await expect(contents.invoke('unknown')).rejects.toThrow("No handler registered for 'unknown'");
});

test('quitting may be held back, then closes the windows and ends in order', async () => {
  const window = await shell.openPage();
  let ready = false;
  shell.app.on('before-quit', (request) => {
    if (!ready) request.preventDefault();
  });
  shell.app.quit();
  expect(window.isDestroyed()).toBe(false);

  ready = true;
  // Comes before the quit, since `ended` takes over the flag at the moment the process ends.
  shell.app.relaunch();
  shell.app.quit();
  expect(window.isDestroyed()).toBe(true);
  // The request that was held back accounts for the first `before-quit`. `window-all-closed` is
  // absent because the sequence is already under way when the windows close.
  expect(shell.app.heard).toEqual(['window-created', 'before-quit', 'before-quit', 'will-quit', 'quit']);
  expect(shell.app.ended).toEqual({ exitCode: 0, relaunched: true });
});

test('closing the last window by hand tells the program', async () => {
  (await shell.openPage()).close();
  expect(shell.app.heard).toEqual(['window-created', 'window-all-closed']);
});

test('sealed texts open with the same key only', async () => {
  const sealed = await shell.credentials.encrypt('secret');
  expect(Buffer.from(sealed).includes('secret')).toBe(false);
  expect(await shell.credentials.decrypt(sealed)).toBe('secret');
  // From here on decrypting fails before the key is even tried.
  shell.credentials.state = 'undecryptable';
  await expect(shell.credentials.decrypt(sealed)).rejects.toThrow();
});
