/**
 * The browser keeps what a page has removed from its web storage in a journal, for as long as it likes, and no command
 * makes it forget. So the files are deleted while it does not run, and what the storage still held is carried over.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord } from '../../shared/records';
import { writeFileAtomicSync } from '../files';

/** Also says, by being there, that the traces are still to be deleted. */
const CARRIED_FILE = 'carried-storage.json';
/** Web storage, the addresses that were shown (they name chats), and what was downloaded. */
const TRACES = [
  'Local Storage',
  'Session Storage',
  'Sessions',
  'History',
  'History-journal',
  'History-wal',
  'Favicons',
  'Favicons-journal',
  'Favicons-wal',
  'Cache',
];

export class BrowsingTraces {
  constructor(private readonly profileFolder: () => string) {}

  private get carriedPath(): string {
    return join(this.profileFolder(), CARRIED_FILE);
  }

  /** Takes the entries of the local storage, as JSON, that are to outlast its files. */
  carry(entries: string): void {
    writeFileAtomicSync(this.carriedPath, entries, { mode: 0o600 });
  }

  /** Only while the browser does not run. Does nothing unless entries are carried. */
  erase(): void {
    if (!existsSync(this.carriedPath)) return;
    try {
      for (const name of TRACES) {
        rmSync(join(this.profileFolder(), 'Default', name), { recursive: true, force: true });
      }
    } catch (error) {
      console.warn('The browser’s traces could not be erased:', error); // no reason to stay, or not to start
    }
  }

  /** A script that puts the carried entries back; null when there are none. */
  restoringScript(): string | null {
    if (!existsSync(this.carriedPath)) return null;
    const entries = Object.entries(parseRecord(readFileSync(this.carriedPath, 'utf8')) ?? {});
    return `if (location.protocol === 'file:') {
      for (const [key, value] of ${JSON.stringify(entries)}) localStorage.setItem(key, value);
    }`;
  }

  /** The page has its entries again. */
  restored(): void {
    rmSync(this.carriedPath, { force: true });
  }
}
