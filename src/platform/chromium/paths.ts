import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folder in which programs keep their data, each in one of its own. */
export function appDataFolder(platform = process.platform, env = process.env): string {
  switch (platform) {
    case 'win32':
      return env.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support');
    default:
      return env.XDG_CONFIG_HOME || join(homedir(), '.config');
  }
}

/** The user's folder for downloads, under whatever name the desktop gave it. */
export function downloadsFolder(): string {
  if (process.platform === 'linux') {
    try {
      const dirs = readFileSync(join(appDataFolder(), 'user-dirs.dirs'), 'utf8');
      const [, path] = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(dirs) ?? [];
      if (path) return path.replace(/^\$HOME/, homedir());
    } catch {
      // no desktop has set one up
    }
  }
  return join(homedir(), 'Downloads');
}
