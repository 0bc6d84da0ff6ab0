/*
 * A local HTTPS server plays each kind of answer that a download can meet, and the tests check the
 * stored file or the error text. The first part of the path selects the answer and the second,
 * where given, is a counter. The server must be running before the first test, and the temporary
 * folder is removed after the last.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { downloadOverHttps } from './download';
import { startHttpsServer } from './testing';

const folder = mkdtempSync(join(tmpdir(), 'zulvo-download-'));
const path = join(folder, 'setup.exe');
let server: Awaited<ReturnType<typeof startHttpsServer>>;

beforeAll(async () => {
  server = await startHttpsServer((request, response) => {
    const [, road, count] = request.url!.split('/');
    const answers: Record<string, () => void> = {
      file: () => response.end('the installer'),
      // Each step points to the next lower number, relative to the current address: /redirects/3
      // leads to 2, then 1, then /file, which makes three redirects. So 20 is the longest chain
      // that succeeds and 21 is one too many.
      redirects: () =>
        response
          .writeHead(302, { location: Number(count) > 1 ? `${Number(count) - 1}` : '/file' })
          .end('moved'),
      plain: () => response.writeHead(307, { location: 'http://localhost/file' }).end(),
      nowhere: () => response.writeHead(301).end(),
      missing: () => response.writeHead(404).end('nothing here'),
      empty: () => response.writeHead(204).end(),
      broken: () => {
        // Four bytes of the promised 100 are sent before the connection is cut, so the client sees
        // an aborted body and not a short but complete file.
        response.writeHead(200, { 'content-length': 100 }).write('half');
        setTimeout(() => response.destroy(), 20);
      },
    };
    answers[road!]?.();
  });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

it('follows 20 redirects and stores the file', async () => {
  await downloadOverHttps(`${server.url}/redirects/20`, path);
  expect(readFileSync(path, 'utf8')).toBe('the installer');
});

it.each([
  ['redirects/21', 'DOWNLOAD_TOO_MANY_REDIRECTS'],
  ['plain', 'DOWNLOAD_REQUIRES_HTTPS'],
  ['nowhere', 'DOWNLOAD_REDIRECT_MISSING_LOCATION'],
  ['missing', 'DOWNLOAD_FAILED_HTTP_404'],
  ['empty', 'DOWNLOAD_FAILED_HTTP_204'],
  ['broken', 'aborted'],
])('fails for /%s with %s', async (road, message) => {
  await expect(downloadOverHttps(`${server.url}/${road}`, path)).rejects.toThrow(message);
});

it('asks no unencrypted address', async () => {
  const untouched = join(folder, 'untouched');
  await expect(downloadOverHttps('http://localhost/file', untouched)).rejects.toThrow(
    'DOWNLOAD_REQUIRES_HTTPS',
  );
  // The address is refused before the target file is opened, so not even an empty file appears.
  expect(existsSync(untouched)).toBe(false);
});
