/*
 * Exercises sealing and opening mostly against a key store in memory, so that a test can count
 * writes and look at the key. Each `createCredentials` caches its key for itself, so a second one
 * over the same store behaves like a restarted program.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createCredentials, type KeyStore, systemKeyStore } from './credentials';

function memoryStore(initial: string | null = null): KeyStore & { key: string | null; writes: number } {
  const store = {
    key: initial,
    writes: 0,
    read: async () => store.key,
    write: async (key: string) => {
      store.key = key;
      store.writes++;
    },
  };
  return store;
}

const noStore: KeyStore = {
  read: () => Promise.reject(new Error('No such service')),
  write: () => Promise.reject(new Error('No such service')),
};

test('texts of any length are sealed under one key, and open again after a restart', async () => {
  const store = memoryStore();
  const text = `geheim ✓ ${'x'.repeat(100_000)}`;
  const first = createCredentials(store);
  const [sealed, again] = await Promise.all([first.encrypt(text), first.encrypt(text)]);
  // Both calls begin before a key exists. They queue for it, so the second finds the key that the
  // first has written.
  expect(store.writes).toBe(1);
  // A fresh nonce goes into each sealed text, so equal texts differ once sealed.
  expect(Buffer.from(sealed).equals(again)).toBe(false);
  expect(await createCredentials(store).decrypt(sealed)).toBe(text);
});

// The flipped bit fails the authentication tag; 10 bytes are fewer than the 29 before the content;
// the plain text begins with another form byte.
test.each<[string, (sealed: Uint8Array) => Uint8Array]>([
  ['one that was changed', (sealed) => sealed.with(sealed.length - 1, sealed.at(-1)! ^ 1)],
  ['one that was cut', (sealed) => sealed.subarray(0, 10)],
  ['a plain text', () => Buffer.from('a plain text that nobody has ever sealed')],
])('%s does not open', async (_name, spoil) => {
  const credentials = createCredentials(memoryStore());
  const sealed = new Uint8Array(await credentials.encrypt('secret'));
  await expect(credentials.decrypt(spoil(sealed))).rejects.toThrow();
});

test('a lost key is not replaced by opening a text', async () => {
  const sealed = await createCredentials(memoryStore()).encrypt('secret');
  const empty = memoryStore();
  await expect(createCredentials(empty).decrypt(sealed)).rejects.toThrow('not in the credential store');
  // Only sealing may create a key; a new one could not open the old text.
  expect(empty.key).toBeNull();
});

test('without a credential store nothing is sealed', async () => {
  const credentials = createCredentials(noStore);
  expect(await credentials.isAvailable()).toBe(false);
  await expect(credentials.encrypt('secret')).rejects.toThrow('No such service');
});

test.runIf(process.platform === 'linux')('without a Secret Service no other key ring stands in', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await createCredentials(systemKeyStore('Zulvo Test')).isAvailable()).toBe(false);
});
