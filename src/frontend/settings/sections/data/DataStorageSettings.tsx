/*
 * Shows storage and traffic totals, and changes the download folder, autoplay and automatic
 * downloads. Folder and autoplay are plain preferences. Automatic download settings are sent to
 * Telegram first and stored as a preference afterwards, so a refused change is never stored. The
 * stored copy takes precedence over Telegram's preset, which fills in while nothing is stored.
 */
import { useEffect, useState } from 'react';
import type { AutoDownloadSettings } from '../../../../shared/preferences';
import { formatFileSize } from '../../../foundation/format';
import { useAsyncAction } from '../../../foundation/kit';
import { logFailureAs, logged } from '../../../foundation/observability';
import { Alert, SettingsCard, SettingsRow, SwitchRow } from '../../../foundation/ui';
import { useDataStoragePrefsStore } from '../../../telegram/preferences';
import { SAVE_FAILED, showKnown, useReading } from '../common/reading';
import { AutoDownloadMediaDialog } from './AutoDownloadMediaDialog';
import {
  AUTO_DOWNLOAD_KINDS,
  type AutoDownloadKind,
  formatSizeLimit,
  limitOf,
  readDefaultSettings,
  saveAutoDownloadSettings,
} from './autoDownload';
import { readStorageBytes, readTrafficBytes } from './usage';

const LOAD_FAILED = 'DataStorageSettings: load failed';

export function DataStorageSettings() {
  const { prefs, load, setPreference } = useDataStoragePrefsStore();
  // `void` drops the promise, since an effect may return only a cleanup function or nothing.
  useEffect(() => void load(), [load]);
  // Three separate readings, so a failure of one does not hide the others.
  const storage = useReading(LOAD_FAILED, readStorageBytes);
  const traffic = useReading(LOAD_FAILED, readTrafficBytes);
  const downloads = useReading(LOAD_FAILED, () => window.zulvo.files.getDownloadsPath());
  // The user's own folder wins, then the path that was read; the generic path stands in while that
  // is unknown.
  const folder = prefs.defaultDownloadFolder ?? (downloads.value || '~/Downloads');

  // An empty result leaves the preference as it is.
  const chooseFolder = () =>
    void window.zulvo.files
      .openDirectory()
      .then(
        (chosen) => (chosen ? setPreference('defaultDownloadFolder', chosen) : undefined),
        logFailureAs('DataStorageSettings: choosing a folder failed'),
      );

  return (
    <>
      <SettingsCard>
        <SettingsRow label="Storage Usage" value={showKnown(storage.value, formatFileSize)} />
        <SettingsRow label="Data Usage" value={showKnown(traffic.value, formatFileSize)} />
      </SettingsCard>
      <AutoDownloadCard />
      <SettingsCard title="Downloads">
        <SettingsRow
          label="Save Downloaded Files To"
          description={<span title={folder}>{folder}</span>}
          onClick={chooseFolder}
        />
        {prefs.defaultDownloadFolder && (
          <SettingsRow
            label="Reset to Downloads"
            chevron={false}
            onClick={() => void setPreference('defaultDownloadFolder', null)}
          />
        )}
      </SettingsCard>
      <SettingsCard title="Autoplay Media">
        <SwitchRow
          label="GIFs"
          checked={prefs.autoplayGifs}
          onChange={(on) => void setPreference('autoplayGifs', on)}
        />
        <SwitchRow
          label="Videos"
          checked={prefs.autoplayVideos}
          onChange={(on) => void setPreference('autoplayVideos', on)}
        />
      </SettingsCard>
    </>
  );
}

function AutoDownloadCard() {
  const { prefs, isLoaded, setPreference } = useDataStoragePrefsStore();
  const preset = useReading(LOAD_FAILED, readDefaultSettings);
  // The settings being sent, set only while a request is under way.
  const [applying, setApplying] = useState<AutoDownloadSettings>();
  const [media, setMedia] = useState<AutoDownloadKind | null>(null);
  // The preset counts only once the preferences are loaded. Otherwise it could show briefly in
  // place of stored settings, and a change made at that moment would be built on the wrong base.
  const current = applying ?? prefs.cachedAutoDownloadSettings ?? (isLoaded ? preset.value : undefined);
  // Stores without sending. The dialog uses it too, as it has already sent the settings itself.
  const store = (settings: AutoDownloadSettings) => setPreference('cachedAutoDownloadSettings', settings);

  // Takes complete settings, or 'default' to read the preset again and apply that.
  const apply = useAsyncAction(
    async (wanted: AutoDownloadSettings | 'default') => {
      const settings =
        wanted === 'default'
          ? await logged('DataStorageSettings: reset failed', readDefaultSettings)
          : wanted;
      // Moves the switch at once instead of after the answer.
      setApplying(settings);
      try {
        await logged('DataStorageSettings: setAutoDownloadSettings failed', () =>
          saveAutoDownloadSettings(settings),
        );
        // Awaited before `applying` is cleared, so the card does not fall back to the old settings
        // in between.
        await store(settings);
      } finally {
        // Runs after a refusal too, which returns the card to the stored settings or the preset.
        setApplying(undefined);
      }
    },
    { failed: 'Automatic Media Download', describeError: SAVE_FAILED },
  );
  // Each change is built from the whole of `current`, so a second one must wait: started too
  // early, it could undo the first.
  const isLocked = !current || apply.busy;

  return (
    <>
      <SettingsCard title="Automatic Media Download">
        <SwitchRow
          label="Auto-Download Media"
          checked={current?.is_auto_download_enabled ?? false}
          disabled={isLocked}
          onChange={(on) => current && apply.run({ ...current, is_auto_download_enabled: on })}
        />
        {AUTO_DOWNLOAD_KINDS.map((kind) => (
          <SettingsRow
            key={kind.kind}
            label={kind.label}
            description={showKnown(current && limitOf(current, kind), formatSizeLimit)}
            disabled={!current}
            onClick={() => setMedia(kind)}
          />
        ))}
        <SettingsRow
          label="Reset Auto-Download Settings"
          destructive
          disabled={isLocked}
          onClick={() => apply.run('default')}
        />
      </SettingsCard>
      {apply.error && <Alert severity="error">{apply.error}</Alert>}
      {media && current && (
        <AutoDownloadMediaDialog
          media={media}
          current={current}
          onSaved={(settings) => void store(settings)}
          onClose={() => setMedia(null)}
        />
      )}
    </>
  );
}
