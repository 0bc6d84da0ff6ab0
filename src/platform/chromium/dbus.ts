import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Undo } from '../shell';
import { hasCommand, run } from './run';

export type Bus = 'session' | 'system';

/** True where the desktop's services can be reached. */
export const hasDbus = () => process.platform === 'linux' && hasCommand('gdbus');

export interface DbusTarget {
  bus: Bus;
  destination: string;
  path: string;
}

/** Calls a method; answers what it printed, or null when there is no such service or it refused. */
export async function callDbus(target: DbusTarget, method: string, args: string[]): Promise<string | null> {
  const { bus, destination, path } = target;
  const { code, output } = await run('gdbus', [
    'call',
    `--${bus}`,
    ...['--dest', destination, '--object-path', path, '--method', method, '--', ...args],
  ]);
  return code === 0 ? output.trim() : null;
}

/** Hears a service's signals, one line each: `path: interface.Signal (arguments)`. */
export function watchDbus(bus: Bus, destination: string, onLine: (line: string) => void): Undo {
  const monitor: ChildProcess = spawn('gdbus', ['monitor', `--${bus}`, '--dest', destination], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  monitor.once('error', () => {}); // no such tool after all: then nothing is ever heard
  createInterface({ input: monitor.stdout! }).on('line', onLine);
  monitor.unref();
  (monitor.stdout as unknown as { unref?(): void }).unref?.();
  const stop = () => {
    monitor.kill();
  };
  process.once('exit', stop);
  return () => {
    process.removeListener('exit', stop);
    stop();
  };
}

/** A text as D-Bus tools read it. */
export const dbusText = (text: string) =>
  `'${text.replace(/[\\']/g, '\\$&').replace(/\n/g, '\\n').replace(/\0/g, '')}'`;
