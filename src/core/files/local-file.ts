import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { SchemeRequest, SchemeResponse } from '../../platform/shell';
import type { FileAccessGuard } from './access-guard';
import { mimeTypeForPath } from './file-types';

/** The scheme under which the page loads files of this machine. */
export const localFileScheme = 'local-file';

/** The address of a file for the page; whether it may load it is decided when it does. */
export function localFileAddress(path: string): string {
  return `${localFileScheme}://file?path=${encodeURIComponent(path)}`;
}

/** Serves one file, or the part of it that is asked for, when the guard allows it. */
export async function handleLocalFileRequest(
  guard: FileAccessGuard,
  { url, method, headers }: SchemeRequest,
): Promise<SchemeResponse> {
  const path = requestedPath(url);
  if (!path || !isAbsolute(path)) {
    console.error('local-file invalid path', url, path);
    return refusal(400, 'Invalid file path');
  }
  if (guard.isForeignNetworkPath(path)) {
    console.error('local-file rejected disallowed path', path);
    return refusal(403, 'Forbidden');
  }
  try {
    const file = await stat(path);
    if (!file.isFile()) {
      console.error('local-file rejected non-file', path);
      return refusal(403, 'Not a file');
    }
    if (!(await guard.isPathAllowedForPage(path))) {
      console.error('local-file rejected disallowed path', path);
      return refusal(403, 'Forbidden');
    }
    return buildRangeResponse({ filePath: path, size: file.size, rangeHeader: headers.range, method });
  } catch {
    console.error('local-file missing', path);
    return refusal(404, 'File not found');
  }
}

/** The path that an address names; empty when it cannot be read. */
function requestedPath(address: string): string {
  try {
    const url = new URL(address);
    decodeURIComponent(url.search); // throws for a malformed escape, which `searchParams` would let stand
    const path = url.searchParams.get('path') ?? decodeURI(url.pathname);
    return /^\/[a-z]:/i.test(path) ? path.slice(1) : path; // a Windows path stands behind a slash in an address
  } catch {
    return '';
  }
}

function refusal(status: number, text: string): SchemeResponse {
  return { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body: text };
}

/** Offsets in bytes, both included. */
interface ByteRange {
  start: number;
  end: number;
}

/** Reads a Range header; null means the whole file, as for every form that is not one plain range. */
function parseRangeHeader(
  header: string | null | undefined,
  size: number,
): ByteRange | 'unsatisfiable' | null {
  const match = /^bytes=(\d*)-(\d*)$/i.exec(header?.trim() ?? '');
  if (!match || (!match[1] && !match[2])) return null;
  const [first, last] = [match[1], match[2]].map((digits) => (digits ? Number(digits) : null));
  if (size <= 0) return 'unsatisfiable';
  if (first == null) {
    const length = last ?? 0;
    if (!Number.isFinite(length) || length <= 0) return 'unsatisfiable';
    return { start: Math.max(0, size - length), end: size - 1 };
  }
  const end = Math.min(last ?? size - 1, size - 1);
  return first < size && first <= end ? { start: first, end } : 'unsatisfiable';
}

export function buildRangeResponse({
  filePath,
  size,
  rangeHeader,
  method = 'GET',
}: {
  filePath: string;
  size: number;
  rangeHeader?: string | null;
  method?: string;
}): SchemeResponse {
  const headers = {
    'Accept-Ranges': 'bytes',
    'Content-Type': mimeTypeForPath(filePath),
    'Cache-Control': 'no-store', // so that every request is checked again
  };
  const range = parseRangeHeader(rangeHeader, size);
  if (range === 'unsatisfiable') {
    return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` }, body: null };
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const length = end - start + 1;
  const hasBody = length > 0 && method.toUpperCase() !== 'HEAD';
  return {
    status: range ? 206 : 200,
    headers: {
      ...headers,
      ...(range ? { 'Content-Range': `bytes ${start}-${end}/${size}` } : {}),
      'Content-Length': String(length),
    },
    body: hasBody ? createReadStream(filePath, { start, end }) : null,
  };
}
