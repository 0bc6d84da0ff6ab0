/*
 * Edits the automatic download settings of one kind of media. The switch, the size and the preload
 * choice start from the current settings and stay local until the user saves. Saving builds a
 * complete settings object, sends it, and hands it to the parent only once the request has
 * succeeded.
 */
import { useState } from 'react';
import type { AutoDownloadSettings } from '../../../../shared/preferences';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Dialog, SettingsCard, Slider, SwitchRow } from '../../../foundation/ui';
import styles from '../common/sections.module.css';
import {
  type AutoDownloadKind,
  DEFAULT_LIMIT_BYTES,
  formatByteSize,
  limitOf,
  nearestStepIndex,
  AUTO_DOWNLOAD_SIZE_STEPS as STEPS,
  saveAutoDownloadSettings,
  withLimit,
} from './autoDownload';

interface AutoDownloadMediaDialogProps {
  media: AutoDownloadKind;
  current: AutoDownloadSettings;
  onClose(): void;
  onSaved(settings: AutoDownloadSettings): void;
}

export function AutoDownloadMediaDialog({ media, current, onClose, onSaved }: AutoDownloadMediaDialogProps) {
  // Also off when automatic downloads are disabled as a whole, even if this kind has a stored
  // size.
  const [isOn, setIsOn] = useState(limitOf(current, media) > 0);
  // A stored 0 means off, so it is replaced as well: a kind that is switched on then starts at 10
  // MB, not at a limit that would keep it off.
  const [limit, setLimit] = useState(current[media.field] || DEFAULT_LIMIT_BYTES);
  const [preloads, setPreloads] = useState(current.preload_large_videos);
  const save = useAsyncAction(
    async () => {
      const settings = withLimit(current, media, isOn ? limit : 0);
      // Changes the new object made by withLimit, so `current` stays untouched. The other kinds
      // keep the preload flag as it was.
      if (media.kind === 'videos') settings.preload_large_videos = isOn && preloads;
      await logged('AutoDownloadMediaDialog: save failed', () => saveAutoDownloadSettings(settings));
      onSaved(settings);
    },
    {
      done: `${media.label}: saved`,
      failed: media.label,
      describeError: 'Failed to save.',
      onSuccess: onClose,
    },
  );
  const isLocked = save.busy || !isOn;
  // Describes the exact limit, while the slider stands on the nearest step. A stored 3 MB reads "3
  // MB" with the slider at 1 MB, and is saved as 3 MB unless the slider is moved.
  const size = formatByteSize(limit);

  return (
    <Dialog
      isOpen
      title={media.label}
      onClose={onClose}
      onSubmit={save.run}
      busyLabel="Saving..."
      cancelLabel={null}
      busy={save.busy}
      error={save.error}
    >
      <SettingsCard>
        <SwitchRow
          label={`Auto-Download ${media.label}`}
          checked={isOn}
          disabled={save.busy}
          onChange={setIsOn}
        />
      </SettingsCard>
      {media.kind !== 'photos' && (
        <SettingsCard title="Limit by size" action={<span className={styles.note}>{size}</span>} padded>
          <Slider
            aria-label="Limit by size"
            aria-valuetext={size}
            max={STEPS.length - 1}
            step={1}
            value={nearestStepIndex(limit, STEPS)}
            disabled={isLocked}
            onChange={(index) => setLimit(STEPS[index] ?? limit)}
          />
        </SettingsCard>
      )}
      {media.kind === 'videos' && (
        <SettingsCard
          footnote={`Preload first few seconds (1-2 MB) of videos larger than ${size} for instant playback.`}
        >
          <SwitchRow
            label="Preload Larger Videos"
            checked={preloads}
            disabled={isLocked}
            onChange={setPreloads}
          />
        </SettingsCard>
      )}
    </Dialog>
  );
}
