import { mkdir, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

/**
 * Writes a picture to its staging file and moves it to its place whole. Returns false, and leaves nothing,
 * when it is no longer wanted.
 */
export async function storeWhileWanted(
  { path, staged }: { path: string; staged: string },
  bytes: Uint8Array,
  writtenAtMs: number,
  isWanted: () => boolean,
): Promise<boolean> {
  await mkdir(dirname(staged), { recursive: true });
  try {
    await writeFile(staged, bytes, { flag: 'wx' });
    await utimes(staged, writtenAtMs / 1_000, writtenAtMs / 1_000);
    if (!isWanted()) return false;
    await rename(staged, path);
  } finally {
    await rm(staged, { force: true }).catch(() => {}); // the picture is stored all the same
  }
  if (isWanted()) return true;
  await rm(path, { force: true });
  return false;
}
