// The program's entry: loads the main program from its own folder, and reports one that is damaged.
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { createChromiumShell } from './platform/chromium';
import { findDiskObstacle } from './platform/disk-obstacle';
import type { DesktopShell } from './platform/shell';
import { buildValues } from './shared/build-values';

async function launch(): Promise<void> {
  const shell = createChromiumShell({
    isPackaged: buildValues.packaged,
    installerPublisher: buildValues.installerPublisher,
  });
  try {
    // resolved at run time: it is a file of its own, which may be missing or broken
    const { main } = (await import('./main.js' as string)) as typeof import('./main');
    await main(shell);
  } catch (error) {
    await reportDamagedProgram(shell, error);
  }
}

async function reportDamagedProgram(shell: DesktopShell, error: unknown): Promise<void> {
  const { app, clipboard, dialogs } = shell;
  const { stack, message } = error instanceof Error ? error : { stack: undefined, message: String(error) };
  const { version, releaseChannel } = buildValues;
  const text = `Zulvo ${version} (${releaseChannel}, ${app.platform}/${app.arch}) failed to start:\n${stack ?? message}`;
  try {
    const folder = app.getPath('logs');
    mkdirSync(folder, { recursive: true });
    appendFileSync(join(folder, 'startup-failure.log'), `[${new Date().toISOString()}] ${text}\n\n`);
  } catch {
    // the text still goes to the console and the dialog
  }
  console.error(text);
  if (process.argv.some((argument) => argument.startsWith('--squirrel-'))) return app.exit(1);
  try {
    await app.whenReady();
    const answer = await dialogs.message({
      type: 'error',
      title: "Zulvo couldn't start",
      message:
        findDiskObstacle(app.getPath('userData')) ?? "Zulvo couldn't start because this version is damaged.",
      detail: 'Please contact Zulvo support and include the error details. Your data is safe.',
      buttons: ['Copy error details', 'Quit'],
      defaultId: 0,
      cancelId: 1,
    });
    if (answer === 0) await clipboard.writeText(text);
  } catch (failure) {
    console.error('The error details could not be handed over', failure);
  }
  app.quit();
}

void launch();
