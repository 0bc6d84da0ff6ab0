// The page's copies of the settings in the main process. They belong to the installation, not the account.
import { useEffect } from 'react';
import { create } from 'zustand';
import {
  type DataStoragePreferences,
  type GeneralPreferences,
  normalizeDataStoragePreferences,
  normalizeGeneralPreferences,
} from '../../../shared/preferences';
import { logFailure } from '../../foundation/observability';

interface SettingsState<Prefs> {
  /** The defaults until the settings have been read, and if that fails. */
  prefs: Prefs;
  isLoaded: boolean;
  /** Reads the settings once for all callers, and again only after a failure. Never fails. */
  load(): Promise<void>;
  /** Shows the value at once and stores it; if that fails, shows the stored value again. Never fails. */
  setPreference<Key extends keyof Prefs>(key: Key, value: Prefs[Key]): Promise<void>;
}

interface SettingsRecord<Prefs> {
  /** The name of these settings in the log. */
  name: string;
  normalize(value: unknown): Prefs;
  read(): Promise<unknown>;
  /** Resolves to all stored settings. */
  write(change: Partial<Prefs>): Promise<unknown>;
}

function createSettingsStore<Prefs>({ name, normalize, read, write }: SettingsRecord<Prefs>) {
  return create<SettingsState<Prefs>>((set, get) => {
    let loading: Promise<void> | null = null;
    const show = (stored: unknown) => set({ prefs: normalize(stored), isLoaded: true });

    return {
      prefs: normalize({}),
      isLoaded: false,
      load() {
        loading ??= read().then(show, (error: unknown) => {
          logFailure(`${name}: failed to load prefs`, error);
          loading = null;
          show({});
        });
        return loading;
      },
      async setPreference(key, value) {
        const change: Partial<Prefs> = {};
        change[key] = value;
        set({ prefs: normalize({ ...get().prefs, ...change }) });
        try {
          show(await write(change));
        } catch (error) {
          logFailure(`${name}: failed to persist prefs`, error);
          loading = null;
          await get().load();
        }
      },
    };
  });
}

export const useGeneralPrefsStore = createSettingsStore<GeneralPreferences>({
  name: 'GeneralSettings',
  normalize: normalizeGeneralPreferences,
  read: () => window.zulvo.settings.getGeneral(),
  write: (change) => window.zulvo.settings.setGeneral(change),
});

export const useDataStoragePrefsStore = createSettingsStore<DataStoragePreferences>({
  name: 'DataStorageSettings',
  normalize: normalizeDataStoragePreferences,
  read: () => window.zulvo.settings.getDataStorage(),
  write: (change) => window.zulvo.settings.setDataStorage(change),
});

/** The general settings, loaded on first use. */
export function useGeneralPrefs(): GeneralPreferences {
  useEffect(() => void useGeneralPrefsStore.getState().load(), []);
  return useGeneralPrefsStore((state) => state.prefs);
}

/** The data and storage settings, loaded on first use. */
export function useDataStoragePrefs(): DataStoragePreferences {
  useEffect(() => {
    // Every picture and video uses this hook, so they must not all retry after a failed read.
    const { isLoaded, load } = useDataStoragePrefsStore.getState();
    if (!isLoaded) void load();
  }, []);
  return useDataStoragePrefsStore((state) => state.prefs);
}
