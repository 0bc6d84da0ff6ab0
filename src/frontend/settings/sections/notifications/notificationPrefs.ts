import { create } from 'zustand';
import {
  mergeNotificationPreferences,
  type NotificationPreferences,
  normalizeNotificationPreferences,
} from '../../../../shared/preferences';
import { logFailure } from '../../../foundation/observability';

const DEFAULT_NOTIFICATION_PREFERENCES = normalizeNotificationPreferences({});

interface NotificationPrefsState {
  prefs: NotificationPreferences;
  isLoaded: boolean;
  /** Reads the preferences unless they have been read already. Never fails. */
  load(): Promise<void>;
  /** This and `reset` show the change at once; if saving fails, they show the stored values again. */
  setPreference<Key extends keyof NotificationPreferences>(
    key: Key,
    value: NotificationPreferences[Key],
  ): Promise<void>;
  reset(): Promise<void>;
}

/** The page's copy of the preferences. They belong to the installation and are kept after a sign-out. */
export const useNotificationPrefsStore = create<NotificationPrefsState>((set, get) => {
  let hasRead = false;
  const show = (stored: unknown) => set({ prefs: normalizeNotificationPreferences(stored), isLoaded: true });

  async function read(fallback: NotificationPreferences): Promise<void> {
    try {
      show(await window.zulvo.notifications.getPreferences());
      hasRead = true;
    } catch (error) {
      logFailure('NotificationsSettings: failed to load prefs', error);
      hasRead = false;
      show(fallback);
    }
  }

  async function write(change: Partial<NotificationPreferences>, failureText: string): Promise<void> {
    const before = get().prefs;
    set({ prefs: mergeNotificationPreferences(before, change) });
    try {
      show(await window.zulvo.notifications.setPreferences(change));
    } catch (error) {
      logFailure(failureText, error);
      await read(before);
    }
  }

  return {
    prefs: DEFAULT_NOTIFICATION_PREFERENCES,
    isLoaded: false,
    load: async () => (hasRead ? undefined : read(DEFAULT_NOTIFICATION_PREFERENCES)),
    setPreference: (key, value) => write({ [key]: value }, 'NotificationsSettings: failed to persist prefs'),
    reset: () => write(DEFAULT_NOTIFICATION_PREFERENCES, 'NotificationsSettings: failed to reset prefs'),
  };
});
