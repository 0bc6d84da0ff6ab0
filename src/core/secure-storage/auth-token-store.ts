import { randomUUID } from 'node:crypto';
import { SerialLane } from '../../shared/concurrency';
import { parseRecord } from '../../shared/records';
import { SecureStorageError } from './errors';
import type { SecretFiles } from './secret-files';

const GENERATION_FILE = 'auth-generation';
const generationPattern = /^[0-9a-f-]{36}$/;

export function isCredentialGeneration(value: unknown): value is string {
  return typeof value === 'string' && generationPattern.test(value);
}

/**
 * The identity provider's tokens, which the page keeps here instead of in web storage. Every call names the
 * generation that it belongs to: after a `clear`, late writes of the old session are refused.
 */
export class AuthTokenStore {
  private readonly lane = new SerialLane();

  constructor(private readonly files: SecretFiles) {}

  /** The current generation, made on first use; readable while the credential store is locked. */
  generation(): Promise<string> {
    return this.lane.run(() => this.readOrCreateAuthGeneration());
  }

  get(key: string, generation: string): Promise<string | null> {
    return this.lane.run(async () => (await this.readAuthTokenMap(generation)).get(key) ?? null);
  }

  set(key: string, value: string, generation: string): Promise<void> {
    return this.lane.run(async () => {
      const tokens = await this.readAuthTokenMap(generation);
      await this.writeTokens(tokens.set(key, value), generation);
    });
  }

  remove(key: string, generation: string): Promise<void> {
    return this.lane.run(async () => {
      const tokens = await this.readAuthTokenMap(generation);
      if (tokens.delete(key)) await this.writeTokens(tokens, generation);
    });
  }

  /** Starts a new generation and returns it; the tokens of the earlier one are gone. */
  clear(): Promise<string> {
    return this.lane.run(async () => {
      const earlier = await this.files.readSecretFile(GENERATION_FILE).catch(() => null); // a new one mends it
      const generation = await this.writeNewGeneration();
      const earlierText = earlier && Buffer.from(earlier).toString('utf8');
      // The new generation is already in force: an old file that cannot be removed is never read, and no
      // reason to fail.
      if (isCredentialGeneration(earlierText))
        await this.files.removeSecret(tokenFile(earlierText)).catch(() => {});
      return generation;
    });
  }

  private async readOrCreateAuthGeneration(): Promise<string> {
    const stored = await this.files.readSecretFile(GENERATION_FILE);
    if (!stored) return this.writeNewGeneration();
    const text = Buffer.from(stored).toString('utf8');
    if (!isCredentialGeneration(text)) {
      throw new SecureStorageError('unreadable', 'Invalid credential storage generation.');
    }
    return text;
  }

  private async writeNewGeneration(): Promise<string> {
    const generation = randomUUID();
    await this.files.writeSecureFileAtomic(
      this.files.secretFilePath(GENERATION_FILE),
      Buffer.from(generation),
    );
    return generation;
  }

  private async readAuthTokenMap(generation: string): Promise<Map<string, string>> {
    if ((await this.readOrCreateAuthGeneration()) !== generation)
      throw new Error('AUTH_STORAGE_STALE_GENERATION');
    const secret = await this.files.readSecret(tokenFile(generation));
    return secret.status === 'missing' ? new Map() : parseTokens(secret.value);
  }

  private writeTokens(tokens: Map<string, string>, generation: string): Promise<void> {
    // fromEntries defines own properties, so that even a key like "__proto__" is kept as a key
    return this.files.writeSecret(tokenFile(generation), JSON.stringify(Object.fromEntries(tokens)));
  }
}

const tokenFile = (generation: string) => `auth-tokens-${generation}`;

function parseTokens(text: string): Map<string, string> {
  const tokens = parseRecord(text);
  if (!tokens || !Object.values(tokens).every((token) => typeof token === 'string')) {
    throw new SecureStorageError('unreadable', 'Saved credentials are invalid.');
  }
  return new Map(Object.entries(tokens as Record<string, string>));
}
