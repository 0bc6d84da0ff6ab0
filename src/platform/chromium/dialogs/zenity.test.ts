/*
 * Runs saveFile against a fake zenity, a shell script put first on the PATH, to check the title it
 * receives and that the exit listener ends a dialog still open.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { zenityDialogs } from './zenity';

test.skipIf(process.platform === 'win32')('a dialog has its title, and ends with the program', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-dialog-'));
  const shown = join(folder, 'shown');
  const tool = join(folder, 'zenity');
  // The arguments are written under another name and then moved, so the wait below never reads a
  // half-written file. With exec, sleep takes over the shell's process, leaving no child behind
  // when that is ended.
  writeFileSync(
    tool,
    `#!/bin/sh\nprintf '%s\\n' "$@" > '${shown}.new'; mv '${shown}.new' '${shown}'; exec sleep 60\n`,
  );
  chmodSync(tool, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const before = process.listenerCount('exit');
  try {
    const answer = zenityDialogs.saveFile({ title: 'Save Diagnostics Zip' });
    expect(process.listenerCount('exit')).toBe(before + 1); // at once: the program may end in this very turn
    // The newest listener is called directly, which plays the program's end without ending the
    // test run.
    const endOfProgram = process.listeners('exit').at(-1) as () => void;
    await vi.waitFor(() => expect(existsSync(shown)).toBe(true));
    expect(readFileSync(shown, 'utf8')).toContain('--title=Save Diagnostics Zip\n');
    endOfProgram();
    expect(await answer).toBeNull();
    expect(process.listenerCount('exit')).toBe(before);
  } finally {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  }
});
