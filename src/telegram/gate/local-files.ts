import type { FileAccessGuard } from '../../core/files';
import { codedError } from '../../shared/coded-error';

/** Fails with LOCAL_FILE_NOT_ALLOWED when a request names a file of this machine that the page may not read. */
export async function assertLocalFilesAllowed(
  guard: Pick<FileAccessGuard, 'isPathAllowedForPage'>,
  request: unknown,
): Promise<void> {
  for (const path of localPathsIn(request)) {
    if (!(await guard.isPathAllowedForPage(path))) throw codedError('LOCAL_FILE_NOT_ALLOWED');
  }
}

export const namesLocalFiles = (request: unknown) => localPathsIn(request).length > 0;

/** Whatever the `path` field of an `inputFileLocal` holds, at any depth of the request. */
function localPathsIn(request: unknown): unknown[] {
  const paths: unknown[] = [];
  const seen = new Set<unknown>();
  const waiting = [request];
  while (waiting.length > 0) {
    const part = waiting.pop();
    if (typeof part !== 'object' || part === null || ArrayBuffer.isView(part) || seen.has(part)) continue;
    seen.add(part);
    const { _, '@type': type, path } = part as Record<string, unknown>;
    if (mayBeLocalFile(_) || mayBeLocalFile(type)) paths.push(path);
    for (const member of Object.values(part)) waiting.push(member);
  }
  return paths;
}

/**
 * Telegram's library also accepts its types as numbers; here only a request that hides its type would use
 * one.
 */
const mayBeLocalFile = (type: unknown) => type === 'inputFileLocal' || typeof type === 'number';
