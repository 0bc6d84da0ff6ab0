import { execFileSync } from 'node:child_process';
import { chownSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ForksPoolWorker, type PoolOptions, type PoolRunnerInitializer } from 'vitest/node';
import { PICTURE_FOLDER } from './failure-report.ts';

const USER = 'nobody';
/**
 * The project may be in a folder that only root can read. The user can still only write to its own folders.
 */
const CAPABILITIES = '-all,+dac_read_search';

interface User {
  uid: number;
  gid: number;
  /** Starts the command that follows as this user. */
  command: [string, ...string[]];
}

/**
 * The user for the tests that open windows; null to keep the current one. Root cannot test what users get:
 * its browser runs without a sandbox.
 */
function findUser(): User | null {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return null;
  try {
    const run = (command: string, ...args: string[]) =>
      execFileSync(command, args, { encoding: 'utf8', stdio: 'pipe' }).trim();
    const uid = Number(run('id', '-u', USER));
    const gid = Number(run('id', '-g', USER));
    const ids = [`--reuid=${uid}`, `--regid=${gid}`, '--clear-groups'];
    const rights = [`--inh-caps=${CAPABILITIES}`, `--ambient-caps=${CAPABILITIES}`];
    const exists = '--securebits=+no_setuid_fixup'; // otherwise `existsSync` ignores the capability to read
    const command: User['command'] = ['setpriv', ...ids, ...rights, exists, '--'];
    // the browser's sandbox is made of these
    run(...command, 'unshare', '--user', '--pid', '--net', '--fork', 'true');
    return { uid, gid, command };
  } catch (error) {
    console.warn(
      `The window tests run as root, with the browser’s sandbox off. It cannot work here for an ordinary user:\n${(error as Error).message}`,
    );
    return null;
  }
}

class OrdinaryUserWorker extends ForksPoolWorker {
  private readonly home: string;

  constructor(
    options: PoolOptions,
    private readonly user: User,
  ) {
    const home = mkdtempSync(join(tmpdir(), 'zulvo-user-'));
    mkdirSync(PICTURE_FOLDER, { recursive: true });
    for (const folder of [home, PICTURE_FOLDER]) chownSync(folder, user.uid, user.gid);
    super({
      ...options,
      env: { ...options.env, HOME: home, TMPDIR: home },
      execArgv: [...user.command.slice(1), process.execPath, ...options.execArgv],
    });
    this.home = home;
  }

  override start(): Promise<void> {
    const { execPath } = process;
    process.execPath = this.user.command[0]; // what `fork` runs, before `start` first waits
    try {
      return super.start();
    } finally {
      process.execPath = execPath;
    }
  }

  override async stop(): Promise<void> {
    await super.stop();
    rmSync(this.home, { recursive: true, force: true });
  }
}

/** Runs each test file, and all programs that it starts, as an ordinary user with a home of its own. */
export function ordinaryUserPool(): PoolRunnerInitializer {
  let user: User | null | undefined;
  return {
    name: 'ordinary-user',
    createPoolWorker(options) {
      if (user === undefined) user = findUser();
      return user ? new OrdinaryUserWorker(options, user) : new ForksPoolWorker(options);
    },
  };
}
