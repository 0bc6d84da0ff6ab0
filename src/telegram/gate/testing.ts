import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { FileAccessGuard } from '../../core/files';
import { DataStorageSettingsService } from '../../core/settings';
import { systemClock } from '../../shared/concurrency';
import { registerTelegramIpc, type TelegramIpcOptions } from '../page-services';
import type { TelegramPort } from '../port';
import { createTestRuntime } from '../runtime/testing';

export interface TestPageOptions extends Pick<TelegramIpcOptions, 'membershipJobs'> {
  /** True by default. */
  signedIn?: boolean;
  /** Another Telegram than the scripted one, in real time; the caller signs in there. */
  port?: TelegramPort;
}

/** A page with all its Telegram channels. */
export async function createTestPage({ port, signedIn = !port, ...options }: TestPageOptions = {}) {
  const core = await createTestRuntime(port && { port, clock: systemClock });
  const { account, broadcasts, db, page, registry, runtime, shell, telegram } = core;
  const profileFolder = shell.app.getPath('userData');
  const guard = new FileAccessGuard(profileFolder);
  guard.initFileAccessRoots();
  const dataStorage = new DataStorageSettingsService(profileFolder);
  const disposeIpc = registerTelegramIpc({
    runtime,
    account,
    registry,
    broadcasts,
    shell,
    guard,
    dataStorage,
    getDb: () => db,
    clock: port ? systemClock : core.clock,
    ...options,
  });
  if (signedIn) {
    runtime.ensureClient();
    telegram.signIn();
    core.activate();
  }
  return {
    ...core,
    guard,
    dataStorage,
    disposeIpc,
    /** Asks as the page does. */
    ask: page.invoke as <Answer = unknown>(channel: string, payload?: unknown) => Promise<Answer>,
    /** Sends one of Telegram's requests through the gate. */
    invoke: (method: string, params?: Record<string, unknown>) =>
      page.invoke('tdlib-invoke', { method, params }),
    /** Makes a file below the shell's folder. */
    writeFile(path: string, content: string | Uint8Array = 'content'): string {
      const full = join(shell.root, path);
      mkdirSync(dirname(full), { recursive: true });
      writeFileSync(full, content);
      return full;
    },
  };
}

export type TestPage = Awaited<ReturnType<typeof createTestPage>>;
