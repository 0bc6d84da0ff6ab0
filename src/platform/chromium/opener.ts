/*
 * Hands addresses and paths to the system's own handler, through a command chosen by platform.
 * `openExternal` passes a failure of `open` on to its caller, while `openPath` turns it into a
 * message. `revealFile` asks the platform's file manager, and outside macOS and Windows falls back
 * to opening the folder.
 */
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ShellOpener } from '../shell';
import { connectDbus } from './dbus';
import { run } from './run';

/** Some openers stay until the opened program ends; after this long it is open. */
const OPENED_AFTER_MS = 5_000;

/** The command that opens an address or a path with the system's handler. */
function openCommand(target: string): [command: string, args: string[]] {
  switch (process.platform) {
    case 'darwin':
      // `--` ends the options, so a target that begins with a dash is not taken for one.
      return ['open', ['--', target]];
    case 'win32':
      return ['rundll32.exe', ['url.dll,FileProtocolHandler', target]];
    default:
      return ['xdg-open', [target]];
  }
}

async function open(target: string): Promise<void> {
  const [command, args] = openCommand(target);
  let timer: NodeJS.Timeout | undefined;
  const opened = new Promise<{ code: number | null }>((resolve) => {
    // Resolves with code 0, so an opener still running after five seconds counts as success.
    timer = setTimeout(resolve, OPENED_AFTER_MS, { code: 0 });
  });
  try {
    const { code } = await Promise.race([run(command, args), opened]);
    if (code !== 0) throw new Error(`The system could not open ${target}`);
  } finally {
    // A timer left pending would keep the process alive until it fires.
    clearTimeout(timer);
  }
}

export const opener: ShellOpener = {
  openExternal: open,
  async openPath(path) {
    try {
      await open(path);
      // An empty text means success.
      return '';
    } catch (error) {
      return (error as Error).message;
    }
  },
  async revealFile(path) {
    if (process.platform === 'darwin') return void (await run('open', ['-R', '--', path]));
    if (process.platform === 'win32') return void (await run('explorer.exe', [`/select,${path}`]));
    const fileManager = connectDbus({
      bus: 'session',
      name: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
    });
    try {
      if (!fileManager) throw new Error('There is no session bus');
      await fileManager.call('ShowItems', 'ass', [pathToFileURL(path).href], '');
    } catch {
      await open(dirname(path)); // without the file marked
    }
  },
};
