import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { writeFileAtomicSync } from './files';

/** One record of settings in a JSON file, read once and then kept in memory. */
export class JsonSettingsFile<Settings extends object> {
  private settings: Settings | null = null;

  /** @param normalize makes a whole record out of anything, `undefined` included */
  constructor(
    private readonly path: string,
    private readonly normalize: (stored: unknown) => Settings,
  ) {}

  /** The current record; the defaults when the file is missing or broken. */
  read(): Settings {
    this.settings ??= this.normalize(this.readStored());
    return this.settings;
  }

  /**
   * Lays the changes over the current record and returns the normalised result. It holds for the rest of the run
   * even when writing the file fails, which is the caller's to report.
   */
  update(changes: Partial<Settings>): Settings {
    this.settings = this.normalize({ ...this.read(), ...changes });
    mkdirSync(dirname(this.path), { recursive: true });
    writeFileAtomicSync(this.path, JSON.stringify(this.settings, null, 2));
    return this.settings;
  }

  private readStored(): unknown {
    try {
      return JSON.parse(readFileSync(this.path, 'utf8'));
    } catch {
      // Broken settings must not keep the program from starting; the next change writes a valid file.
      return undefined;
    }
  }
}
