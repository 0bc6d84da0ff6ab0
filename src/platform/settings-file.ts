import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Clock, systemClock } from '../shared/concurrency';
import { MINUTE_MS } from '../shared/time-units';
import { writeFileAtomicSync } from './files';

/** One record of settings in a JSON file, read once and then kept in memory. */
export class JsonSettingsFile<Settings extends object> {
  private settings: Settings | null = null;
  private cancelRetry = () => {};

  /** @param normalize makes a whole record out of anything, `undefined` included */
  constructor(
    private readonly path: string,
    private readonly normalize: (stored: unknown) => Settings,
    private readonly clock: Clock = systemClock,
  ) {}

  /** The current record; the defaults when the file is missing or broken. */
  read(): Settings {
    this.settings ??= this.normalize(this.readStored());
    return this.settings;
  }

  /**
   * Lays the changes over the current record and returns the normalised result. It holds even when writing the file
   * fails, as on a full disk, which is the caller's to report; the file is then written as soon as it can be.
   */
  update(changes: Partial<Settings>): Settings {
    this.settings = this.normalize({ ...this.read(), ...changes });
    this.write();
    return this.settings;
  }

  private write(): void {
    this.cancelRetry();
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      writeFileAtomicSync(this.path, JSON.stringify(this.settings, null, 2));
    } catch (error) {
      this.cancelRetry = this.clock.after(MINUTE_MS, () => this.writeAgain());
      throw error;
    }
  }

  private writeAgain(): void {
    try {
      this.write();
    } catch {
      // reported when the change was made, and tried again in a while
    }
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
