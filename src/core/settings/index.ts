/*
 * Keeps two groups of user settings, each in its own JSON file in the profile folder, and offers
 * them to the page over IPC. Both services run what they store through a normalizer and answer
 * with the full preferences, not just the patch. A change takes effect before the caller gets its
 * answer: one service switches the spell checker, the other calls its listeners.
 */
import { join } from 'node:path';
import { JsonSettingsFile } from '../../platform/settings-file';
import type { ShellSession, Undo } from '../../platform/shell';
import {
  type DataStoragePreferences,
  type GeneralPreferences,
  normalizeDataStoragePreferences,
  normalizeGeneralPreferences,
} from '../../shared/preferences';
import { undoAll } from '../../shared/undo';
import type { ChannelRegistry } from '../ipc';

/**
 * Spelling, copying and sending. The page applies them, except for the spell checker, which belongs to the
 * session.
 */
export class GeneralSettingsService {
  private readonly file: JsonSettingsFile<GeneralPreferences>;

  constructor(
    profileFolder: string,
    private readonly session: Pick<ShellSession, 'setSpellChecker'>,
  ) {
    this.file = new JsonSettingsFile(
      join(profileFolder, 'general-settings.json'),
      normalizeGeneralPreferences,
    );
  }

  getPreferences(): GeneralPreferences {
    return this.file.read();
  }

  /**
   * A call without a patch changes no setting but still returns the stored preferences and applies
   * the spell checker again.
   */
  setPreferences(patch: Partial<GeneralPreferences> = {}): GeneralPreferences {
    const preferences = this.file.update(patch);
    // Must follow the update, because it reads the setting back from the file object instead of
    // taking it from the patch.
    this.applySpellCheckerSetting();
    return preferences;
  }

  /** Switches the session's spell checker as the user wants it; also once at start-up. */
  applySpellCheckerSetting(): void {
    this.session.setSpellChecker(this.getPreferences().checkSpelling);
  }
}

/** Autoplay, automatic downloads and where downloads go. */
export class DataStorageSettingsService {
  private readonly file: JsonSettingsFile<DataStoragePreferences>;
  private readonly listeners = new Set<() => void>();

  constructor(profileFolder: string) {
    this.file = new JsonSettingsFile(
      join(profileFolder, 'data-storage-settings.json'),
      normalizeDataStoragePreferences,
    );
  }

  getPreferences(): DataStoragePreferences {
    return this.file.read();
  }

  setPreferences(patch: Partial<DataStoragePreferences> = {}): DataStoragePreferences {
    const preferences = this.file.update(patch);
    // Loops over a copy, so a listener that adds or removes listeners does not alter the round in
    // progress.
    for (const listener of [...this.listeners]) listener();
    return preferences;
  }

  /** Calls the listener after every change, before the change's caller gets its result. */
  onDataStorageSettingsChanged(listener: () => void): Undo {
    // The set holds a function once even if it is added twice, and either undo then removes it.
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }
}

export function registerSettingsIpc({
  registry,
  general,
  dataStorage,
}: {
  registry: ChannelRegistry;
  general: GeneralSettingsService;
  dataStorage: DataStorageSettingsService;
}): Undo {
  const undo = [
    registry.registerIpcHandler('settings:getGeneral', () => general.getPreferences()),
    registry.registerIpcHandler('settings:setGeneral', (_event, patch) => general.setPreferences(patch)),
    registry.registerIpcHandler('settings:getDataStorage', () => dataStorage.getPreferences()),
    registry.registerIpcHandler('settings:setDataStorage', (_event, patch) =>
      dataStorage.setPreferences(patch),
    ),
  ];
  // One call takes back all four handlers, after which the same channels can be registered again.
  return undoAll(undo);
}
