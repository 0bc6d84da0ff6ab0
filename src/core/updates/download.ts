/*
 * Streams a file from an HTTPS address to a path. The redirects are resolved first, one request at
 * a time, and the target is opened once a 2xx response has arrived. Failures reject with a code as
 * their message, while errors of the connection or the disk pass through unchanged.
 */
import { createWriteStream } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';
import { pipeline } from 'node:stream/promises';
import { isHttpsUrl } from './artifacts';

const httpRedirectStatuses = [301, 302, 303, 307, 308];
const maxDownloadRedirects = 20;
/** A connection on which nothing moves for so long is given up. */
const IDLE_TIMEOUT_MS = 60_000;

/** Downloads a file, following redirects as long as every address is encrypted. */
export async function downloadOverHttps(address: string, path: string): Promise<void> {
  const response = await openDownload(address);
  const file = createWriteStream(path);
  await pipeline(response, file);
  // A 2xx answer without a body, such as 204, gets this far and would otherwise pass as a finished
  // download. The empty file stays at the path, so removing it is up to the caller.
  if (file.bytesWritten === 0) throw new Error(`DOWNLOAD_FAILED_HTTP_${response.statusCode}`);
}

async function openDownload(address: string): Promise<IncomingMessage> {
  let current = address;
  for (let redirects = 0; ; redirects++) {
    // Checked on every round, so a redirect to plain HTTP fails before anything is sent there.
    if (!isHttpsUrl(current)) throw new Error('DOWNLOAD_REQUIRES_HTTPS');
    const response = await request(current);
    const { statusCode: status = 0, headers } = response;
    if (status >= 200 && status <= 299) return response;
    response.destroy(); // its body is not needed
    if (!httpRedirectStatuses.includes(status)) throw new Error(`DOWNLOAD_FAILED_HTTP_${status}`);
    // The counter holds the redirects already followed: with 20 behind it, a further redirect
    // answer fails.
    if (redirects === maxDownloadRedirects) throw new Error('DOWNLOAD_TOO_MANY_REDIRECTS');
    if (!headers.location) throw new Error('DOWNLOAD_REDIRECT_MISSING_LOCATION');
    // The location may be relative, so it is resolved against the address that sent it, not the
    // first one.
    current = new URL(headers.location, current).href;
  }
}

function request(address: string): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const sent = get(address, resolve);
    sent.setTimeout(IDLE_TIMEOUT_MS, () => sent.destroy(new Error('DOWNLOAD_TIMED_OUT')));
    sent.on('error', reject);
  });
}
