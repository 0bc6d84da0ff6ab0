/*
 * Starts an HTTPS server with a fresh self-signed certificate and makes the global agent accept
 * it, so code that uses the default agent can connect without special options. That trust is
 * shared by the whole process, so the caller must call close.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, globalAgent } from 'node:https';
import type { AddressInfo } from 'node:net';
import { generate } from 'selfsigned';

/** An encrypted server on this machine that the process trusts until it is closed. */
export async function startHttpsServer(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  // The certificate acts as its own authority and names localhost, so the returned address must
  // use that name although the server listens on 127.0.0.1.
  const { cert, private: key } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    extensions: [
      { name: 'basicConstraints', cA: true },
      { name: 'subjectAltName', altNames: [{ type: 2, value: 'localhost' }] },
    ],
  });
  const server = createServer({ cert, key }, answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Kept so that close can restore the previous setting.
  const trusted = globalAgent.options.ca;
  globalAgent.options.ca = cert;
  return {
    url: `https://localhost:${(server.address() as AddressInfo).port}`,
    close() {
      globalAgent.options.ca = trusted;
      // Connections still open would otherwise keep the server from finishing its close.
      server.closeAllConnections();
      server.close();
    },
  };
}
