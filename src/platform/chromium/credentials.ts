import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { ShellCredentials } from '../shell';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** The first byte of every sealed text, so that a later form can be told from this one. */
const FORM = 1;

/**
 * The system's store for the one key; returns nothing when there is no key yet, and fails without a store.
 */
export interface KeyStore {
  read(): Promise<string | null | undefined>;
  write(key: string): Promise<void>;
}

export function systemKeyStore(service: string): KeyStore {
  const openEntry = async () => {
    const { AsyncEntry } = await import('@napi-rs/keyring'); // not before it is needed: the window comes first
    // By default the library falls back to the kernel's key ring, which forgets the key at the next boot.
    return new AsyncEntry(service, 'storage key', { linux: { store: 'secret-service' } });
  };
  return {
    read: async () => (await openEntry()).getPassword(),
    write: async (key) => (await openEntry()).setPassword(key),
  };
}

/**
 * Seals texts of any length under one random key that the system's credential store keeps. Without a store
 * nothing is sealed: there is no key in a file instead.
 */
export function createCredentials(store: KeyStore): ShellCredentials {
  let known: Buffer | null = null;

  async function readKey(): Promise<Buffer | null> {
    if (known) return known;
    const text = await store.read();
    if (!text) return null;
    const key = Buffer.from(text, 'base64');
    if (key.length !== KEY_BYTES) throw new Error('The credential store holds a damaged key');
    known = key;
    return key;
  }

  async function createKey(): Promise<Buffer> {
    const key = randomBytes(KEY_BYTES);
    await store.write(key.toString('base64'));
    known = key;
    return key;
  }

  // One at a time, so that two first uses do not create two keys.
  let last: Promise<unknown> = Promise.resolve();
  function keyForSealing(): Promise<Buffer> {
    const next = last.then(async () => (await readKey()) ?? (await createKey()));
    last = next.catch(() => {}); // the caller handles the failure
    return next;
  }

  return {
    isAvailable: () =>
      keyForSealing().then(
        () => true,
        () => false,
      ),
    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', await keyForSealing(), nonce);
      const content = [cipher.update(text, 'utf8'), cipher.final()];
      return Buffer.concat([Buffer.of(FORM), nonce, cipher.getAuthTag(), ...content]);
    },
    async decrypt(sealed) {
      const key = await readKey();
      if (!key) throw new Error('The key of this text is not in the credential store');
      const contentStart = 1 + NONCE_BYTES + TAG_BYTES;
      if (sealed[0] !== FORM || sealed.length < contentStart) throw new Error('This is no sealed text');
      const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(1, 1 + NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(sealed.subarray(1 + NONCE_BYTES, contentStart));
      return Buffer.concat([decipher.update(sealed.subarray(contentStart)), decipher.final()]).toString(
        'utf8',
      );
    },
  };
}
