import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TelegramClient, TelegramObject, TelegramPort } from '../../src/telegram/port';
import type { Td } from './td';

/** A client with all updates that it has received, and requests checked by the library's types. */
export interface TestClient {
  client: TelegramClient;
  updates: TelegramObject[];
  errors: unknown[];
  send<Method extends Td.$FunctionName>(
    method: Method,
    fields?: Omit<Td.$FunctionInputByName[Method], '_'>,
  ): Promise<Td.$FunctionResultByName[Method]>;
  /** The updates of a kind received so far. */
  heard<Kind extends Td.Update['_']>(kind: Kind): Extract<Td.Update, { _: Kind }>[];
  /** Resolves with the first update of that kind for which the condition is true, including earlier ones. */
  until<Kind extends Td.Update['_']>(
    kind: Kind,
    test?: (update: Extract<Td.Update, { _: Kind }>) => boolean,
  ): Promise<Extract<Td.Update, { _: Kind }>>;
}

/** A new folder for one device, and a function that removes it. */
export function deviceFolder(): { folder: string; remove(): void } {
  const folder = mkdtempSync(join(tmpdir(), 'sandbox-telegram-'));
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}

export function connect(port: TelegramPort, folder: string, databaseEncryptionKey = 'key'): TestClient {
  const client = port.createClient({
    apiId: 1,
    apiHash: '',
    databaseDirectory: join(folder, 'database'),
    filesDirectory: join(folder, 'files'),
    databaseEncryptionKey,
    systemLanguageCode: 'en',
    applicationVersion: '1',
    deviceModel: 'Test',
    systemVersion: '1',
  });
  const updates: TelegramObject[] = [];
  const errors: unknown[] = [];
  client.onUpdate((update) => updates.push(update));
  client.onError((error) => errors.push(error));
  return {
    client,
    updates,
    errors,
    send: (method, fields) => client.invoke({ ...fields, _: method }) as never,
    heard: (kind) => updates.filter((update) => update._ === kind) as never,
    until: (kind, test = () => true) =>
      new Promise((resolve) => {
        const matches = (update: TelegramObject) => update._ === kind && test(update as never);
        const earlier = updates.find(matches);
        if (earlier) return resolve(earlier as never);
        const stop = client.onUpdate((update) => {
          if (!matches(update)) return;
          stop();
          resolve(update as never);
        });
      }),
  };
}

/** Resolves when the device has reached that authorization state. */
export function reached(client: TestClient, state: Td.AuthorizationState['_']): Promise<unknown> {
  return client.until('updateAuthorizationState', (update) => update.authorization_state._ === state);
}
