/*
 * Connects the page's `secure-auth` requests to the token store. Keys, generations and values
 * arrive as unknown data and are checked before the store is called. A storage failure takes two
 * paths: it rejects the page's request, and it is handed to `onError` without waiting for the
 * outcome.
 */
import { IDENTITY_KEY_PREFIX } from '../../shared/account-records';
import { undoAll } from '../../shared/undo';
import type { ChannelRegistry } from '../ipc';
import { type AuthTokenStore, isCredentialGeneration } from './auth-token-store';
import { SecureStorageError } from './errors';
import type { SecretFiles } from './secret-files';

const MAX_KEY_LENGTH = 512;

function assertSecureAuthKey(key: unknown): asserts key is string {
  // The length limit is inclusive: a key of 512 characters passes, one of 513 is refused.
  if (typeof key === 'string' && key.startsWith(IDENTITY_KEY_PREFIX) && key.length <= MAX_KEY_LENGTH) return;
  throw new Error('Unsupported secure auth storage key');
}

function assertCredentialGeneration(generation: unknown): asserts generation is string {
  if (!isCredentialGeneration(generation)) throw new Error('Invalid credential storage generation');
}

/** Serves the page's token storage; a failure of secure storage also goes to `onError`, which may show dialogs. */
export function registerSecureAuthIpc(
  registry: ChannelRegistry,
  files: SecretFiles,
  tokens: AuthTokenStore,
  onError: (error: SecureStorageError) => unknown,
): () => void {
  // Only a `SecureStorageError` reaches `onError`. Others, such as the store's refusal of a stale
  // generation, concern the caller alone.
  const reported = async <T>(work: Promise<T>): Promise<T> => {
    try {
      return await work;
    } catch (error) {
      // started, not awaited: the dialogs may end the program, and their own failure does not concern the
      // page
      if (error instanceof SecureStorageError)
        void Promise.resolve(error)
          .then(onError)
          .catch(() => {});
      throw error;
    }
  };
  const undo = [
    registry.registerIpcHandler('secure-auth:available', async () => {
      const available = await files.isSecureStorageAvailable();
      // The generation is fetched even when storage is unavailable, since reading it does not need
      // the credential store.
      return { available, generation: await reported(tokens.generation()) };
    }),
    registry.registerIpcHandler('secure-auth:get', (_event, request) => {
      const { key, generation } = checked(request);
      return reported(tokens.get(key, generation));
    }),
    registry.registerIpcHandler('secure-auth:set', (_event, request) => {
      const { key, generation } = checked(request);
      // Reading from `request` cannot fail here, because `checked` has already thrown if it was
      // undefined.
      const { value } = request;
      if (typeof value !== 'string') throw new Error('Secure auth storage values must be strings');
      return reported(tokens.set(key, value, generation));
    }),
    registry.registerIpcHandler('secure-auth:remove', (_event, request) => {
      const { key, generation } = checked(request);
      return reported(tokens.remove(key, generation));
    }),
    registry.registerIpcHandler('secure-auth:clear', () => reported(tokens.clear())),
  ];
  return undoAll(undo);
}

function checked(request: { key?: unknown; generation?: unknown } | undefined): {
  key: string;
  generation: string;
} {
  // A missing request becomes an empty one, so it fails the key check with that check's message
  // instead of a `TypeError` from destructuring.
  const { key, generation } = request ?? {};
  assertSecureAuthKey(key);
  assertCredentialGeneration(generation);
  return { key, generation };
}
