import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

export interface RunResult {
  code: number | null;
  output: string;
}

interface RunOptions extends Pick<SpawnOptions, 'env'> {
  input?: Uint8Array | string;
  onStarted?(child: ChildProcess): void;
}

/** Runs one of the system's tools; every text goes in as an argument or a variable, never through a shell. */
export function run(
  command: string,
  args: string[],
  { input, onStarted, ...options }: RunOptions = {},
): Promise<RunResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { ...options, stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
    if (child.pid !== undefined) onStarted?.(child); // without one it has failed, which `error` reports
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (chunk: string) => {
      output += chunk;
    });
    child.once('error', reject);
    child.once('close', (code) => resolve({ code, output }));
    child.stdin.on('error', () => {}); // a tool that does not read its input still has a result
    child.stdin.end(input);
  });
}

/** Runs a tool that shows a dialog. It ends with the program, since nothing could use its result later. */
export const runDialog = (command: string, args: string[], options: Pick<RunOptions, 'env'> = {}) =>
  run(command, args, { ...options, onStarted: endWithProgram });

/** Ends the child process when this process exits. */
export function endWithProgram(child: ChildProcess): void {
  const end = () => {
    child.kill('SIGKILL');
  };
  process.once('exit', end);
  child.once('exit', () => process.removeListener('exit', end));
}

/** Whether a command is installed. */
export function hasCommand(name: string): boolean {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .filter(isAbsolute)
    .some((folder) => {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return true;
      } catch {
        return false;
      }
    });
}
