import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type * as native from '@homebridge/dbus-native';
import type { Undo } from '../shell';

/** A signal of a service on the bus. */
export interface DbusSignal {
  path: string;
  interface: string;
  member: string;
  body: unknown[];
}

export interface DbusService {
  /** Calls a method of the service's main object; fails when there is no such service, or it refuses. */
  call(member: string, signature?: string, ...body: unknown[]): Promise<unknown>;
  onSignal(listener: (signal: DbusSignal) => void): Undo;
}

export interface DbusAddress {
  bus: 'session' | 'system';
  name: string;
  path: string;
  /** Named like the service, where it is not given. */
  interface?: string;
}

/** The library is loaded with the first connection: a program that starts shows its window first. */
function createClient(socket: string): native.MessageBus {
  const library = createRequire(import.meta.url)('@homebridge/dbus-native') as {
    createClient(options: { socket: string }): native.MessageBus;
  };
  return library.createClient({ socket });
}

interface Message {
  type?: number;
  path: string;
  interface: string;
  member: string;
  body?: unknown[];
}

const SIGNAL = 4;
const connections = new Map<string, native.MessageBus>();

/** A service of the Linux desktop; null where there is no bus to reach it by. */
export function connectDbus({ bus, name, path, ...rest }: DbusAddress): DbusService | null {
  const socket = busSocket(bus);
  if (!socket) return null;
  const connection = connections.get(socket) ?? createClient(socket);
  if (!connections.has(socket)) {
    connections.set(socket, connection);
    connection.connection.stream.unref();
    connection.connection.on('error', () => connections.delete(socket)); // the next call connects again
  }
  const invoke = (message: object) =>
    new Promise<unknown>((resolve, reject) => {
      const lost = () => reject(new Error(`${name} cannot be reached`));
      connection.connection.once('error', lost);
      connection.invoke(message, (error, value) => {
        connection.connection.removeListener('error', lost);
        if (error) reject(new Error(`${name}: ${String(error.message)}`));
        else resolve(value);
      });
    });
  return {
    call: (member, signature, ...body) =>
      invoke({
        destination: name,
        path,
        interface: rest.interface ?? name,
        member,
        ...(signature && { signature, body }),
      }),
    onSignal(listener) {
      const hear = ({ type, body = [], ...signal }: Message) => {
        if (type === SIGNAL) listener({ ...signal, body });
      };
      connection.connection.on('message', hear);
      invoke({
        destination: 'org.freedesktop.DBus',
        path: '/org/freedesktop/DBus',
        interface: 'org.freedesktop.DBus',
        member: 'AddMatch',
        signature: 's',
        body: [`type='signal',sender='${name}'`],
      }).catch(() => {}); // without the service there are no signals
      return () => connection.connection.removeListener('message', hear);
    },
  };
}

/** Where the bus listens. */
function busSocket(bus: DbusAddress['bus']): string | null {
  if (process.platform !== 'linux') return null;
  const { DBUS_SESSION_BUS_ADDRESS, DBUS_SYSTEM_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const [address, usualPath] =
    bus === 'session'
      ? [DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR && join(XDG_RUNTIME_DIR, 'bus')]
      : [DBUS_SYSTEM_BUS_ADDRESS, '/run/dbus/system_bus_socket'];
  const [, kind, place] = /unix:(path|abstract)=([^,;]+)/.exec(address ?? '') ?? [];
  if (kind === 'abstract') return `\0${place}`;
  const path = place ?? usualPath;
  return path && existsSync(path) ? path : null;
}
