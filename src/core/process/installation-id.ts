import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../../platform/files';

/** The id by which this installation is known in logs and crash reports; made at the first start. */
export function loadInstallationId(profileFolder: string, generate: () => string = randomUUID): string {
  const path = join(profileFolder, 'install-id.json');
  const known = readInstallationId(path);
  if (known) return known;
  const installId = generate().trim();
  if (!installId) throw new Error('Installation identity generator returned an empty identifier');
  mkdirSync(profileFolder, { recursive: true });
  writeFileAtomicSync(path, JSON.stringify({ installId }, null, 2));
  return installId;
}

function readInstallationId(path: string): string {
  try {
    const { installId } = JSON.parse(readFileSync(path, 'utf8')) as { installId?: unknown };
    return typeof installId === 'string' ? installId.trim() : '';
  } catch {
    return ''; // missing or damaged: a new one is made
  }
}
