import { create } from 'zustand';
import { parseRecord } from '../../../shared/records';
import { deviceStorageKeys } from '../../../shared/web-storage';
import { logFailure } from '../../foundation/observability';

interface AppearancePreferences {
  /** Shows messages as bubbles instead of a list. */
  bubbleMode: boolean;
  /** Pixels. */
  textSize: number;
  autoNightMode: boolean;
}

interface AppearanceState extends AppearancePreferences {
  setPref<Key extends keyof AppearancePreferences>(key: Key, value: AppearancePreferences[Key]): void;
}

const DEFAULTS: AppearancePreferences = { bubbleMode: false, textSize: 15, autoNightMode: false };

export function readStoredAppearance(): AppearancePreferences {
  try {
    return { ...DEFAULTS, ...parseRecord(localStorage.getItem(deviceStorageKeys.appearance)) };
  } catch {
    return DEFAULTS; // without web storage the settings last until the page is closed
  }
}

/** The appearance of conversations. It belongs to the installation and is kept after a sign-out. */
export const useAppearanceStore = create<AppearanceState>((set, get) => ({
  ...readStoredAppearance(),
  setPref(key, value) {
    set({ [key]: value });
    const { bubbleMode, textSize, autoNightMode } = get();
    try {
      localStorage.setItem(
        deviceStorageKeys.appearance,
        JSON.stringify({ bubbleMode, textSize, autoNightMode }),
      );
    } catch (error) {
      logFailure('useAppearanceStore: persist failed', error);
    }
  },
}));
