import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from './refusal';

/** The session that a device stores; null while nobody has signed in on it. */
export interface StoredSession {
  userId: number;
  sessionId: string;
}

const sessionFile = 'td.binlog';

/** Reads the folder's session; fails when it was written with another key. An empty file counts as none. */
export function openSession(folder: string, key: string): StoredSession | null {
  const path = join(folder, sessionFile);
  const bytes = existsSync(path) ? readFileSync(path) : null;
  if (!bytes?.length) {
    writeSession(folder, key, null);
    return null;
  }
  const decipher = createDecipheriv('aes-256-gcm', keyBytes(key), bytes.subarray(0, 12));
  decipher.setAuthTag(bytes.subarray(12, 28));
  try {
    return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString());
  } catch {
    throw new Refusal(401, 'Wrong database encryption key');
  }
}

export function writeSession(folder: string, key: string, session: StoredSession | null): void {
  mkdirSync(folder, { recursive: true });
  const start = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', keyBytes(key), start);
  const text = Buffer.concat([cipher.update(JSON.stringify(session)), cipher.final()]);
  writeFileSync(join(folder, sessionFile), Buffer.concat([start, cipher.getAuthTag(), text]));
}

export function eraseSession(folder: string): void {
  rmSync(join(folder, sessionFile), { force: true });
}

const keyBytes = (key: string) => createHash('sha256').update(key).digest();
