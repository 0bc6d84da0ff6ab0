/**
 * The browser keeps what a page has removed from its web storage, what was typed and which chats were shown, for as
 * long as it likes and in ever new places; no command makes it forget. So its whole folder is emptied while it does not
 * run, and what the page's storage still held is carried over.
 */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord } from '../../shared/records';
import { writeFileAtomicSync } from '../files';

/** Also says, by being there, that the traces are still to be deleted. */
const CARRIED_FILE = 'carried-storage.json';

export class BrowsingTraces {
  constructor(private readonly profileFolder: () => string) {}

  private get carriedPath(): string {
    return join(this.profileFolder(), CARRIED_FILE);
  }

  /** Takes the entries of the local storage, as JSON, that are to outlast its files. */
  carry(entries: string): void {
    writeFileAtomicSync(this.carriedPath, entries, { mode: 0o600 });
  }

  /** Has the next start erase everything, unless this run still does. */
  requestErasure(): void {
    this.carry('{}');
  }

  /** Completes an erasure that was left to this start. */
  finishErasing(): void {
    if (existsSync(this.carriedPath)) this.erase();
  }

  /** To be called only while the browser is not running. */
  erase(): void {
    // The storage that could not be carried stays: it may hold drafts.
    const kept = existsSync(this.carriedPath) ? [CARRIED_FILE] : ['Default', 'Local Storage'];
    try {
      removeAllBut(this.profileFolder(), kept);
    } catch (error) {
      console.warn('The browser’s traces could not be erased:', error); // must block neither the quit nor the start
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

  /** To be called once the page has its entries back. */
  restored(): void {
    rmSync(this.carriedPath, { force: true });
  }
}

/** Empties a folder except for what is at one path in it. */
function removeAllBut(folder: string, [kept, ...inside]: string[]): void {
  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    if (name !== kept) rmSync(path, { recursive: true, force: true });
    else if (inside.length > 0) removeAllBut(path, inside);
  }
}
