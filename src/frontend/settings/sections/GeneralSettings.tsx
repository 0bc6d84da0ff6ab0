/*
 * Shows the general preferences for spelling, copying and the key that sends a message. The values
 * come from `useGeneralPrefs`, and each change goes straight to the store's `setPreference`, so
 * there is no save step and no local state. The send modes act as a radio group: clicking a row
 * stores its mode, and the row that matches the stored mode carries the tick.
 */
import { Check } from '../../foundation/icons';
import { SettingsCard, SettingsRow, SwitchRow } from '../../foundation/ui';
import { useGeneralPrefs, useGeneralPrefsStore } from '../../telegram/preferences';
import styles from './common/sections.module.css';

/**
 * `as const` keeps each `mode` a literal type and not a plain string, as the typed `sendMode`
 * preference needs.
 */
const SEND_MODES = [
  { mode: 'enter', label: 'Send with Enter' },
  { mode: 'cmd-enter', label: 'Send with ⌘ + Enter' },
] as const;

export function GeneralSettings() {
  const prefs = useGeneralPrefs();
  const setPreference = useGeneralPrefsStore((state) => state.setPreference);
  // Builds the value and handler of one switch. The key type admits only on/off preferences, which
  // keeps the textual `sendMode` out.
  const bind = (key: 'checkSpelling' | 'correctSpelling' | 'copyTextFormatting') => ({
    checked: prefs[key],
    onChange: (checked: boolean) => void setPreference(key, checked),
  });
  return (
    <>
      <SettingsCard
        title="Spelling and Grammar"
        footnote="Automatic correction uses your operating system's text replacement where the window's web engine supports it."
      >
        <SwitchRow label="Check Spelling While Typing" {...bind('checkSpelling')} />
        <SwitchRow label="Correct Spelling Automatically" {...bind('correctSpelling')} />
      </SettingsCard>
      <SettingsCard title="Advanced">
        <SwitchRow label="Copy Text Formatting" {...bind('copyTextFormatting')} />
      </SettingsCard>
      <SettingsCard title="Input Settings">
        {SEND_MODES.map(({ mode, label }) => (
          <SettingsRow
            key={mode}
            label={label}
            chevron={false}
            onClick={() => void setPreference('sendMode', mode)}
          >
            {prefs.sendMode === mode && (
              <span role="img" aria-label="Selected" className={styles.accent}>
                <Check size={18} />
              </span>
            )}
          </SettingsRow>
        ))}
      </SettingsCard>
    </>
  );
}
