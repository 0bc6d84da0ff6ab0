/**
 * The program in the caller's own process, with a simulated desktop: it starts within
 * milliseconds, so that a test can interrupt it at every single point, and has as many windows as
 * the test opens. See `launch.ts` for a real window.
 *
 *     const stage = await createStage();                 // one in a process, since the build's values are shared
 *     const program = await stage.start(stage.newProfile());
 *     await program.establish();                         // the account is active
 *     await program.page.invoke('td:listChats', { listKey: 'main' });
 *     program.shell.app.quit();
 *     await program.ended;                               // { exitCode: 0, relaunched: false }
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  createScriptedShell,
  type ScriptedApp,
  type ScriptedShell,
  type ScriptedWindow,
} from '../src/platform/scripted';
import { startProgram } from '../src/program';
// The program loads this only once it starts, when a test's time would be running already.
import '../src/program/initialize';
import { buildValues } from '../src/shared/build-values';
import { createOutside, type Outside, type OutsideOptions } from './outside';

export interface Stage extends Pick<Outside, 'world' | 'telegram' | 'backend' | 'close'> {
  newProfile(): string;
  /** Starts the program, one at a time; the same profile again is a restart. Resolves with its window. */
  start(profile: string): Promise<StagedProgram>;
}

export interface StagedProgram {
  shell: ScriptedShell;
  page: ScriptedWindow['contents'];
  /** Signs the world's user in to Telegram and opens the account's session; returns its state. */
  establish(): Promise<unknown>;
  /** Resolves when the process would have ended. */
  ended: Promise<ScriptedApp['ended']>;
}

export async function createStage(options?: OutsideOptions): Promise<Stage> {
  const outside = await createOutside(options);
  const { backend, telegram, world } = outside;
  const root = mkdtempSync(join(tmpdir(), 'zulvo-stage-'));
  const credentialKey = Buffer.alloc(32, 1);
  Object.assign(buildValues.overrides, outside.buildValues.values.overrides);
  process.setMaxListeners(0); // each start listens for uncaught failures until its process would end

  return {
    world,
    telegram,
    backend,
    newProfile: () => mkdtempSync(join(root, 'profile-')),
    async start(profile) {
      const shell = createScriptedShell({ root: profile, credentialKey });
      const { app } = shell;
      const shown = new Promise<ScriptedWindow>((resolve) => {
        app.on('window-created', (window) => resolve(window as ScriptedWindow));
      });
      const ended = new Promise<ScriptedApp['ended']>((resolve) => {
        app.on('quit', () => setImmediate(() => resolve(app.ended)));
      });
      await startProgram({
        shell,
        telegramPort: telegram.port,
        programFolder: join(profile, 'program', 'main'),
      });
      const { contents: page } = await shown;
      return {
        shell,
        page,
        ended,
        async establish() {
          await telegram.signIn();
          return page.invoke('account:establish', { idToken: backend.identity.token(world.userId) });
        },
      };
    },
    async close() {
      await outside.close();
      rmSync(root, { recursive: true, force: true });
    },
  };
}
