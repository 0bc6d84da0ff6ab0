// What `npm start` and `npm test` need on a fresh machine: Node.js, a browser, a display, emoji, ffmpeg, and the packages.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Commands whose absence shows that something is missing, and the Debian package that provides it. */
const browsers = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

const has = (command) => spawnSync('sh', ['-c', `command -v "${command}"`]).status === 0;

const hasEmojiFont = () => spawnSync('fc-list', [':color=true:charset=1f600']).stdout?.length > 0;

export function prepare({ forTests = false } = {}) {
  requireNode();
  if (process.platform === 'linux') prepareSystem(forTests); // elsewhere the program reports a missing browser
  installPackages();
}

/** The build's own message on an old Node.js would be a syntax error. */
function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 20 || (major === 20 && minor >= 19)) return;
  console.error(`Zulvo needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

function prepareSystem(forTests) {
  const missing = [];
  if (!process.env.ZULVO_BROWSER && !browsers.some(has)) missing.push('chromium', 'fonts-noto-core');
  const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if ((forTests || !hasDisplay) && !has('Xvfb')) missing.push('xvfb');
  // Without these the program still starts, but shows boxes for emoji and has no audio or video to play.
  const wished = [];
  if (!has('ffmpeg')) (forTests ? missing : wished).push('ffmpeg');
  if (!hasEmojiFont()) wished.push('fonts-noto-color-emoji');
  const packages = [...missing, ...wished];
  if (packages.length === 0) return;
  if (process.getuid() === 0 && has('apt-get')) return installFromSystem(packages, missing.length > 0);
  const gain = missing.length > 0 ? 'Zulvo needs' : 'To show emoji and play sound and video, Zulvo needs';
  console.error(`${gain} ${packages.join(', ')}. On Debian, as root: apt install ${packages.join(' ')}`);
  if (missing.length > 0) process.exit(1);
}

/** Runs npm when the packages are missing or older than the lock file. */
function installPackages() {
  const installed = `${root}/node_modules/.package-lock.json`;
  const wanted = `${root}/package-lock.json`;
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  if (spawnSync('npm', ['install'], { cwd: root, stdio: 'inherit' }).status === 0) return;
  console.error(
    'npm could not install the packages; see above. Where the built form of better-sqlite3 cannot be downloaded, ' +
      'npm compiles it, which needs python3, make and g++.',
  );
  process.exit(1);
}

function installFromSystem(packages, isRequired) {
  const apt = (...args) =>
    spawnSync('apt-get', args, {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status;
  apt('update', '-qq'); // if it fails, the existing lists may suffice
  const status = apt('install', '-y', '-qq', '--no-install-recommends', ...packages);
  if (status !== 0 && isRequired) process.exit(status ?? 1);
}

/** Runs a command in the project's folder; if it fails, exits with its code. */
export function run(command, args, env = {}) {
  try {
    execFileSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}
