/*
 * Puts a fake `Xvfb` first on the PATH to check that `ensureDisplay` tries again when its first
 * server ends at once.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { ensureDisplay } from './display';

it.runIf(process.platform === 'linux')('starts another server when the first ends at once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-display-'));
  const started = join(folder, 'started');
  const server = join(folder, 'Xvfb');
  // Each start appends its display argument to `started`. The first finds one line there and exits
  // with 1; the second finds two, reports on descriptor 3 and keeps running.
  writeFileSync(
    server,
    `#!/bin/sh\necho "$1" >> ${started}\n[ $(wc -l < ${started}) = 1 ] && exit 1\necho 7 >&3\nexec sleep 60`,
  );
  chmodSync(server, 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  // With either variable set, `ensureDisplay` would return before starting a server.
  vi.stubEnv('DISPLAY', undefined);
  vi.stubEnv('WAYLAND_DISPLAY', undefined);
  try {
    const { env, release } = await ensureDisplay();
    release();
    const [first, second] = readFileSync(started, 'utf8').trim().split('\n');
    expect(first).not.toBe(second);
    expect(env).toEqual({ DISPLAY: second });
  } finally {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  }
});
