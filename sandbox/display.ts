import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { Readable } from 'node:stream';

/** A place where windows can be shown. */
export interface Display {
  /** What a program needs in its environment to show its windows there. */
  env: Record<string, string>;
  release(): void;
}

const SCREEN = '1280x900x24';
const FIRST_DISPLAY = 100;
const LAST_DISPLAY = 30_000;

/** The display of this session, or a virtual one where there is none (Linux; other systems always have one). */
export async function ensureDisplay(): Promise<Display> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY) return { env: {}, release: () => {} };
  return startVirtualDisplay().catch(startVirtualDisplay); // on a busy machine, a server now and then ends at once
}

async function startVirtualDisplay(): Promise<Display> {
  // A server that picks its own number takes the lowest, which one that is ending may still use.
  const display = randomInt(FIRST_DISPLAY, LAST_DISPLAY);
  // It reports on descriptor 3 when it is ready for windows, and keeps running when the last one closes.
  const server = spawn(
    'Xvfb',
    [`:${display}`, '-displayfd', '3', '-screen', '0', SCREEN, '-nolisten', 'tcp', '-noreset'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  );
  const stop = () => {
    server.kill();
  };
  process.once('exit', stop);
  const failed = once(server, 'error').then(([error]) => {
    throw new Error('There is no display, and no virtual one: install the package xvfb', { cause: error });
  });
  const ended = once(server, 'exit').then(([code]) => {
    process.removeListener('exit', stop);
    throw new Error(`The virtual display ended at once (exit code ${code})`);
  });
  const told = server.stdio[3] as Readable;
  await Promise.race([once(told, 'data'), failed, ended]);
  told.resume(); // read to the end: the server dies if it can't write its last output
  server.unref();
  return {
    env: { DISPLAY: `:${display}` },
    release() {
      process.removeListener('exit', stop);
      stop();
    },
  };
}
