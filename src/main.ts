import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { DesktopShell } from './platform/shell';
import { startProgram } from './program';
import { createTdlibPort } from './telegram/tdlib';

/** Runs the program on this desktop, with the real Telegram. */
export async function main(shell: DesktopShell): Promise<void> {
  await startProgram({
    shell,
    telegramPort: createTdlibPort(),
    programFolder: dirname(fileURLToPath(import.meta.url)),
  });
}
