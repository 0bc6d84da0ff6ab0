import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';

/** The new version as the system's updater wants it described. */
export interface UpdateFeed {
  /** The address of the zip file. */
  url: string;
  name: string;
  notes: string;
}

export interface FeedServer {
  port: number;
  /** The only address under which the feed is served; nobody else can guess it. */
  address: string;
  close(): void;
}

/** Serves one feed on this machine only: the system's updater reads it, and takes no feed in another way. */
export async function startFeedServer(feed: UpdateFeed): Promise<FeedServer> {
  const path = `/feed-${randomUUID()}`;
  let host = '';
  const server = createServer((request, response) => {
    const refuse = (status: number, text: string) =>
      response.writeHead(status, { 'content-type': 'text/plain' }).end(text);
    // A web page whose host name was pointed at this machine must not read the feed.
    if (request.headers.host !== host) return refuse(403, 'Forbidden');
    if (request.method !== 'GET') return refuse(405, 'Method Not Allowed');
    if (request.url?.split('?', 1)[0] !== path) return refuse(404, 'Not Found');
    response
      .writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
      .end(JSON.stringify({ ...feed, pub_date: new Date().toISOString() }));
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  const bound = server.address();
  if (!bound || typeof bound === 'string') throw new Error('Failed to bind local feed server');
  host = `127.0.0.1:${bound.port}`;
  return {
    port: bound.port,
    address: `http://${host}${path}`,
    close: () => server.close(),
  };
}
