import { mkdirSync, rmSync, truncateSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { logFailure } from '../../shared/log-record';
import { sha256 } from '../sha256';
import type { Undo } from '../shell';

const TELL_TIMEOUT_MS = 2_000;
/** Systems refuse longer paths for a local socket. */
const SOCKET_PATH_LIMIT = 100;

/**
 * Claims a profile folder for this process and reports later starts on it. Returns null when another process
 * holds the folder; that process has then been notified.
 *
 * The lock is an open SQLite transaction, since Node.js has no file locks of its own: the system drops it with
 * the process, so that no crash leaves one behind.
 */
export async function claimProfile(folder: string, onSecondStart: () => void): Promise<Undo | null> {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, 'instance.lock');
  const lock = new Database(path, { timeout: 0 });
  try {
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    const { code } = error as { code?: string };
    if (code === 'SQLITE_NOTADB') {
      truncateSync(path); // a damaged file would lock the user out for ever; it never has content
      return claimProfile(folder, onSecondStart);
    }
    if (code !== 'SQLITE_BUSY') throw error;
    await tellHolder(folder);
    return null;
  }
  const server = await listen(folder, onSecondStart);
  return () => {
    server?.close();
    lock.close();
  };
}

/** Only the holder of the lock gets here, so a socket that is there already is a dead one. */
async function listen(folder: string, onSecondStart: () => void): Promise<Server | null> {
  const path = socketPath(folder);
  if (process.platform !== 'win32') rmSync(path, { force: true });
  const server = createServer((socket) => {
    socket.on('error', () => {}); // the other process has ended after its message
    socket.end();
    onSecondStart();
  });
  return new Promise((resolve) => {
    server.once('error', (error) => {
      // The profile is still locked; a second start then ends without bringing this window forward.
      console.error('Later starts of the program will not be heard', error);
      logFailure('app.second_start_unheard', error);
      resolve(null);
    });
    server.listen(path, () => {
      server.unref();
      resolve(server);
    });
  });
}

function tellHolder(folder: string): Promise<void> {
  return new Promise((resolve) => {
    const socket = connect(socketPath(folder));
    const done = () => {
      socket.destroy();
      resolve();
    };
    socket.setTimeout(TELL_TIMEOUT_MS, done);
    socket.once('error', done); // it is about to end or still starting, and cannot be notified
    socket.once('close', done);
    socket.resume();
  });
}

function socketPath(folder: string): string {
  const short = sha256(folder).slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\zulvo-${short}`;
  const inside = join(folder, 'instance.sock');
  return inside.length <= SOCKET_PATH_LIMIT ? inside : join(tmpdir(), `zulvo-${short}.sock`);
}
