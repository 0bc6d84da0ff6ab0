import { createScriptedShell, type ScriptedShellOptions } from '../platform/scripted';
import { openTestDatabase } from '../services/sqlite/testing';
import { ManualClock } from '../shared/concurrency';
import { createAccountContext } from './account';
import { Broadcasts, ChannelRegistry } from './ipc';

/**
 * The pieces that nearly every service of the main process needs, for tests: all real except the desktop and
 * the time.
 */
export async function createTestCore(options: ScriptedShellOptions = {}) {
  const clock = new ManualClock(Date.UTC(2026, 0, 1));
  const shell = createScriptedShell(options);
  const account = createAccountContext(clock);
  const registry = new ChannelRegistry(shell.messages, account);
  const window = await shell.openPage();
  const ownPage = window.contents.url();
  registry.setTrustedRendererTest((url) => url === ownPage);
  const db = openTestDatabase();
  return {
    clock,
    shell,
    account,
    registry,
    broadcasts: new Broadcasts(shell.windows),
    db,
    window,
    page: window.contents,
    /** Opens the account's session. */
    activate(telegramUserId = '1000') {
      account.accountLifecycle.establish(db, `subject-${telegramUserId}`, telegramUserId);
    },
    dispose() {
      db.close();
      shell.dispose();
    },
  };
}

export type TestCore = Awaited<ReturnType<typeof createTestCore>>;
