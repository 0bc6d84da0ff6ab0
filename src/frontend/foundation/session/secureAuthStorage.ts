import type { ZulvoBridge } from '../../../core/bridge/bridge';
import { IDENTITY_KEY_PREFIX } from '../../../shared/account-records';
import { Epoch, SingleFlight } from '../../../shared/concurrency';
import { clearWorkspaceLocalStorage } from './webStorage';

export type SecureStore = ZulvoBridge['secureAuthStorage'];

/** The identity library's storage: its own keys are sealed by the main process; others go to web storage. */
export interface SecureAuthStorage {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  /** Invalidates every stored token by moving the secure store to a new generation. */
  clear(): Promise<void>;
}

/** The library keeps under this name who is signed in, and each part of the session under the user's. */
const SESSION_OWNER = 'LastAuthUser';
/** What the library reads of a session, one after another. */
const sessionParts = [
  'accessToken',
  'idToken',
  'refreshToken',
  'clockDrift',
  'signInDetails',
  'deviceKey',
  'deviceGroupKey',
  'randomPasswordKey',
];

let installedClear: (() => Promise<void>) | null = null;

/** Creates the page's token storage, and removes tokens that were left in web storage. */
export function createSecureAuthStorage(secure: SecureStore | undefined, web: Storage): SecureAuthStorage {
  const clears = new Epoch();
  let generation: Promise<string> | null = null;
  /** What the secure store holds, as far as this page has read or written it: the library reads every key often. */
  const known = new Map<string, string | null>();
  const reads = new SingleFlight<string, string | null>();

  const store = (): SecureStore => {
    if (!secure) throw new Error('Secure credential storage is unavailable. Please restart Zulvo.');
    return secure;
  };
  const adopt = (answer: Promise<string>): Promise<string> => {
    generation = answer;
    // Callers waiting for the result get its failure; the next operation asks again.
    answer.catch(() => {
      if (generation === answer) generation = null;
    });
    return answer;
  };
  const readGeneration = async () => (await store().status()).generation;
  const currentGeneration = () => generation ?? adopt(readGeneration());

  const read = async (key: string): Promise<string | null> => {
    const isCurrent = clears.begin();
    const value = await store().getItem(key, await currentGeneration());
    if (!isCurrent()) return null;
    if (!known.has(key)) known.set(key, value); // otherwise a newer one is being written
    // Every start waits for the whole session, so its parts are asked for at once.
    if (value && key.endsWith(SESSION_OWNER)) {
      const session = key.slice(0, -SESSION_OWNER.length) + value;
      for (const part of sessionParts) storage.getItem(`${session}.${part}`).catch(() => {}); // the library asks again
    }
    return value;
  };

  const storage: SecureAuthStorage = {
    async getItem(key) {
      if (!isIdentityKey(key)) return web.getItem(key);
      const held = known.get(key);
      return held === undefined ? reads.run(key, () => read(key)) : held;
    },
    async setItem(key, value) {
      if (!isIdentityKey(key)) return web.setItem(key, value);
      if (known.get(key) === value) return;
      const isCurrent = clears.begin();
      const writtenTo = await currentGeneration();
      if (!isCurrent()) throw new Error('AUTH_STORAGE_STALE_GENERATION');
      known.set(key, value); // whoever reads it need not wait for the disk
      try {
        await store().setItem(key, value, writtenTo);
      } catch (error) {
        known.delete(key);
        throw error;
      }
    },
    async removeItem(key) {
      if (isIdentityKey(key) && known.get(key) !== null) {
        known.delete(key);
        await store().removeItem(key, await currentGeneration());
      }
      web.removeItem(key);
    },
    async clear() {
      clears.raise();
      known.clear();
      reads.forget();
      await adopt(store().clear());
      clearCognitoLocalKeys(web);
    },
  };
  clearCognitoLocalKeys(web);
  installedClear = storage.clear;
  return storage;
}

/** Removes every key of the identity library from a web storage area. */
function clearCognitoLocalKeys(area: Storage): void {
  clearWorkspaceLocalStorage(area, new Set(), [IDENTITY_KEY_PREFIX]);
}

/** Deletes every stored token; resolves when the secure store has a new generation. */
export async function clearSecureAuthStorage(): Promise<void> {
  if (!installedClear) throw new Error('Secure credential storage is not initialized. Please restart Zulvo.');
  await installedClear();
}

const isIdentityKey = (key: string) => key.startsWith(IDENTITY_KEY_PREFIX);
