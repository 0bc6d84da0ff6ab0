import { accessSync, constants, existsSync, statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import { errorMessage } from '../shared/error-text';

/** With less, the database and the browser fail now and then, each in its own way. */
const MIN_FREE_BYTES = 10 * 1024 * 1024;

/** What keeps the program from writing to its folder, in a sentence for the user; null when nothing does. */
export function findDiskObstacle(folder: string): string | null {
  let present = folder;
  while (!existsSync(present) && dirname(present) !== present) present = dirname(present);
  try {
    accessSync(present, constants.W_OK);
    const { bavail, bsize } = statfsSync(present);
    return bavail * bsize < MIN_FREE_BYTES ? `The disk that holds ${folder} is full.` : null;
  } catch (error) {
    return `Zulvo cannot write to ${folder} (${errorMessage(error)}).`;
  }
}
