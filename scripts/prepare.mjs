// What `npm start` and `npm test` need on a fresh machine: the packages, a browser, and a display.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Programs by which each missing thing is known, and the Debian package that brings it. */
const browsers = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

const has = (command) => spawnSync('sh', ['-c', `command -v "${command}"`]).status === 0;

export function prepare({ forTests = false } = {}) {
  installPackages();
  if (process.platform !== 'linux') return; // elsewhere the program itself says when no browser is there
  const missing = [];
  if (!process.env.ZULVO_BROWSER && !browsers.some(has)) missing.push('chromium', 'fonts-noto-core');
  const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if ((forTests || !hasDisplay) && !has('Xvfb')) missing.push('xvfb');
  if (forTests && !has('ffmpeg')) missing.push('ffmpeg');
  if (missing.length > 0) installFromSystem(missing);
}

/** Runs npm when the packages are missing or older than the lock file. */
function installPackages() {
  const installed = `${root}/node_modules/.package-lock.json`;
  const wanted = `${root}/package-lock.json`;
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  run('npm', ['install']);
}

function installFromSystem(packages) {
  if (process.getuid?.() !== 0 || !has('apt-get')) {
    console.error(`Zulvo needs ${packages.join(', ')}. On Debian: sudo apt install ${packages.join(' ')}`);
    process.exit(1);
  }
  run('apt-get', ['update', '-qq']);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], {
    DEBIAN_FRONTEND: 'noninteractive',
  });
}

/** Runs a command in the project's folder and ends with its failure. */
export function run(command, args, env = {}) {
  try {
    execFileSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}
