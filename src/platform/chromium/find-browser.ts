/*
 * Finds an installed Chromium-based browser by listing candidate paths in order of preference and
 * taking the first that can be run. The setting, if present, replaces the usual places entirely,
 * and a second function words the error for when nothing was found. Both take platform and
 * environment as a parameter that defaults to the running system.
 */
import { accessSync, constants, statSync } from 'node:fs';
import { posix, win32 } from 'node:path';

/** The setting that names the browser to use: a path, or a command on the PATH. */
const BROWSER_SETTING = 'ZULVO_BROWSER';

interface Surroundings {
  platform: NodeJS.Platform;
  env: Record<string, string | undefined>;
  isExecutable(path: string): boolean;
}

/**
 * Earlier names win, wherever on the PATH they are: each is looked up in all folders before the
 * next.
 */
const commandNames = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

const linuxPlaces = ['/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge', '/snap/bin/chromium'];

const macApplications = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

const windowsPrograms = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

const system: Surroundings = { platform: process.platform, env: process.env, isExecutable };

/** The browser that will show the windows; null when none is installed. */
export function findBrowser({ platform, env, isExecutable }: Surroundings = system): string | null {
  const chosen = env[BROWSER_SETTING];
  // An empty setting counts as none. Otherwise there is no falling back to the usual places, so a
  // wrong setting shows up instead of starting another browser.
  const candidates = chosen ? lookUp(chosen, platform, env) : usualPlaces(platform, env);
  return candidates.find(isExecutable) ?? null;
}

/** What to tell a user who has no browser that could show the windows. */
export function explainMissingBrowser({
  platform,
  env,
}: Pick<Surroundings, 'platform' | 'env'> = system): string {
  const chosen = env[BROWSER_SETTING];
  if (chosen) return `Zulvo cannot run the browser that ${BROWSER_SETTING} names: ${chosen}`;
  const install =
    platform === 'linux'
      ? 'install Chromium from your system’s packages (on Debian: apt install chromium)'
      : 'install Google Chrome, Microsoft Edge or Chromium';
  return (
    `Zulvo shows its windows with an installed Chromium, Google Chrome or Microsoft Edge, and found none. ` +
    `Please ${install}, or set ${BROWSER_SETTING} to the browser’s path.`
  );
}

function usualPlaces(platform: NodeJS.Platform, env: Surroundings['env']): string[] {
  switch (platform) {
    case 'darwin':
      // The empty root stands for the system-wide /Applications, the other for the user's own.
      // Without HOME both are the same, which merely repeats the candidates.
      return ['', env.HOME ?? ''].flatMap((root) =>
        macApplications.map((name) => `${root}/Applications/${name}.app/Contents/MacOS/${name}`),
      );
    case 'win32':
      // Variables that are not set are dropped, since joining a path to undefined would throw.
      return [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
        .filter((root) => root !== undefined)
        .flatMap((root) => windowsPrograms.map((program) => win32.join(root, program)));
    default:
      return [...commandNames.flatMap((name) => lookUp(name, platform, env)), ...linuxPlaces];
  }
}

/** A path as it stands; a bare command in every folder of the PATH. */
function lookUp(command: string, platform: NodeJS.Platform, env: Surroundings['env']): string[] {
  // The rules follow the given platform, not the one this runs on.
  const { isAbsolute, join } = platform === 'win32' ? win32 : posix;
  if (isAbsolute(command)) return [command];
  const folders = (env.PATH ?? '').split(platform === 'win32' ? ';' : ':');
  // Relative and empty entries are skipped, so the result never depends on the working folder.
  return folders.filter(isAbsolute).map((folder) => join(folder, command));
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // Folders can pass the X_OK check as well, so it must also be a file. A missing path throws
    // and counts as not executable.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
