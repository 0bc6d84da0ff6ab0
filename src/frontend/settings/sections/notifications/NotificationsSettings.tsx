/*
 * Shows the notification preferences and sends changes to a store that this page shares with other
 * users of the hook. The switches write through `bind`, while the tone goes through a picker that
 * plays a sound on selection and stores the tone on saving. The store shows a change before it is
 * saved and puts the stored values back if saving fails, so this component needs no error state of
 * its own.
 */
import { useEffect, useState } from 'react';
import { type NotificationTone, notificationTones } from '../../../../shared/preferences';
import { logFailure } from '../../../foundation/observability';
import { SettingsCard, SettingsRow, SwitchRow } from '../../../foundation/ui';
import { playNotificationTone } from '../../tones';
import { DurationPicker } from '../common/DurationPicker';
import { useNotificationPrefsStore } from './notificationPrefs';

/**
 * Changes the first letter alone: 'chime' gives 'Chime'.
 */
const toneLabel = (tone: NotificationTone) => tone.charAt(0).toUpperCase() + tone.slice(1);
const TONE_OPTIONS = notificationTones.map((value) => ({ value, label: toneLabel(value) }));

/** The system lists a program in its notification settings only after it has shown a notification. */
async function allowInSystemSettings(): Promise<void> {
  // Both calls share one `try`: if the test notification fails, the system settings are not opened
  // and the failure is just logged.
  try {
    await window.zulvo.notifications.testDesktopNotification();
    await window.zulvo.notifications.openSystemSettings();
  } catch (error) {
    logFailure('NotificationsSettings: open system settings failed', error);
  }
}

export function NotificationsSettings() {
  const { prefs, load, setPreference, reset } = useNotificationPrefsStore();
  const [isChoosingTone, setIsChoosingTone] = useState(false);
  // `void` drops the promise, because React takes what an effect returns for its cleanup function.
  // The store skips the read once one has succeeded, so reopening the page reads again only after
  // a failure.
  useEffect(() => void load(), [load]);
  // Gives a switch its value and its handler in one spread. The keys are limited to these four
  // because a switch needs a boolean; the tone is handled separately.
  const bind = (key: 'enabled' | 'showPreview' | 'bounceDockIcon' | 'badgeEnabled') => ({
    checked: prefs[key],
    onChange: (checked: boolean) => void setPreference(key, checked),
  });

  return (
    <>
      <SettingsCard>
        <SettingsRow label="Allow in System Settings" onClick={() => void allowInSystemSettings()} />
      </SettingsCard>
      <SettingsCard title="Notifications">
        <SwitchRow label="Notifications" {...bind('enabled')} />
        <SwitchRow label="Message Preview" disabled={!prefs.enabled} {...bind('showPreview')} />
        <SwitchRow label="Bounce Dock Icon" disabled={!prefs.enabled} {...bind('bounceDockIcon')} />
        <SettingsRow
          label="Notification Tone"
          value={toneLabel(prefs.tone)}
          disabled={!prefs.enabled}
          onClick={() => setIsChoosingTone(true)}
        />
        <SettingsRow label="Reset Notification Settings" destructive onClick={() => void reset()} />
      </SettingsCard>
      <SettingsCard title="Badge Counter">
        <SwitchRow label="Enabled" {...bind('badgeEnabled')} />
      </SettingsCard>
      <DurationPicker
        isOpen={isChoosingTone}
        title="Notification Tone"
        description="Choose the sound played for new message notifications."
        options={TONE_OPTIONS}
        currentValue={prefs.tone}
        onSelect={playNotificationTone}
        onSave={(tone) => setPreference('tone', tone)}
        onClose={() => setIsChoosingTone(false)}
      />
    </>
  );
}
