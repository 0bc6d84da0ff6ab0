import { createServer as createHttpServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createHttpsServer } from 'node:https';
import { type AddressInfo, createServer as createNetServer, type Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { generate } from 'selfsigned';

export interface Listener {
  port: number;
  /** The certificate for encrypted connections, in PEM, which clients must trust. */
  certificate: string;
  /** False breaks all connections, and every new one as soon as it is made. */
  setReachable(reachable: boolean): void;
  close(): Promise<void>;
}

export interface ListenerHandlers {
  request(request: IncomingMessage, response: ServerResponse): Promise<void>;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

/** The first byte of a TLS connection. */
const tlsHandshake = 0x16;

/**
 * Listens on one loopback port for both plain and encrypted connections, so that clients that require `https`
 * and `wss` reach the same backend as the others.
 */
export async function listen(handlers: ListenerHandlers, port: number): Promise<Listener> {
  const { cert, private: key } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    extensions: [
      { name: 'basicConstraints', cA: true },
      {
        name: 'subjectAltName',
        altNames: [
          { type: 2, value: 'localhost' },
          { type: 7, ip: '127.0.0.1' },
        ],
      },
    ],
  });
  const plain = createHttpServer();
  const encrypted = createHttpsServer({ cert, key });
  for (const server of [plain, encrypted]) {
    server.on('upgrade', handlers.upgrade);
    server.on('request', (request, response) => {
      handlers.request(request, response).catch((error: unknown) => {
        if (response.destroyed) return; // the program has quit meanwhile
        console.error('The sandbox backend failed:', error);
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
  }

  const sockets = new Set<Socket>();
  let reachable = true;
  const door = createNetServer((socket) => {
    socket.on('error', () => {}); // a client may disconnect at any time
    if (!reachable) return void socket.destroy();
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    socket.once('data', (first: Buffer) => {
      socket.pause();
      socket.unshift(first);
      if (first[0] === tlsHandshake) {
        encrypted.emit('connection', socket); // reads the buffered data by itself
        return;
      }
      plain.emit('connection', socket);
      socket.resume();
    });
  });
  await new Promise<void>((resolve, reject) => {
    door.once('error', reject);
    door.listen(port, '127.0.0.1', resolve);
  });
  const breakAll = () => {
    for (const socket of sockets) socket.destroy();
  };
  return {
    port: (door.address() as AddressInfo).port,
    certificate: cert,
    setReachable(next) {
      reachable = next;
      if (!next) breakAll();
    },
    async close() {
      const closed = new Promise<void>((resolve) => door.close(() => resolve()));
      breakAll();
      await closed;
    },
  };
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
}

export function sendJson(response: ServerResponse, status: number, value: unknown): void {
  response.writeHead(status, { 'content-type': 'application/json;charset=UTF-8' });
  response.end(JSON.stringify(value));
}
