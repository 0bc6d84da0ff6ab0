import { useState } from 'react';
import { DAY_SECONDS } from '../../../shared/time-units';
import { Dialog, SegmentedControl, SettingsCard } from '../../foundation/ui';

const AUTO_DELETE_PRESETS = [
  { label: 'Off', value: 0 },
  { label: '1 day', value: DAY_SECONDS },
  { label: '1 week', value: 7 * DAY_SECONDS },
  { label: '1 month', value: 30 * DAY_SECONDS },
  { label: '1 year', value: 365 * DAY_SECONDS },
];

export interface AutoDeleteTimerViewProps {
  /** Seconds. A value that is not a preset is kept unless another one is chosen. */
  currentTime: number;
  /** Called by the close button, Escape or a click outside. */
  onBack: () => void;
  /** `onBack` unless given. */
  onCancel?: () => void;
  onSave?: (seconds: number) => void;
  /** False while `currentTime` is not known to be the chat's. */
  canSave?: boolean;
  /** The caller's request is running. */
  isSaving?: boolean;
  /** Why the request failed. */
  error?: string | null;
}

/** A dialog to choose a chat's auto-delete time; open as long as it is mounted. */
export function AutoDeleteTimerView({
  currentTime,
  onBack,
  onCancel = onBack,
  onSave,
  canSave = true,
  isSaving = false,
  error,
}: AutoDeleteTimerViewProps) {
  const [choice, setChoice] = useState({ currentTime, seconds: currentTime });
  const choose = (seconds: number) => setChoice({ currentTime, seconds });
  if (choice.currentTime !== currentTime) choose(currentTime);

  return (
    <Dialog
      isOpen
      size="sm"
      title="Auto-Delete Messages"
      onClose={onBack}
      error={error}
      onCancel={onCancel}
      busy={isSaving}
      submitDisabled={!canSave}
      onSubmit={() => onSave?.(choice.seconds)}
    >
      <SettingsCard
        title="Auto-Delete Timer"
        padded
        footnote="Automatically delete messages after the selected time period."
      >
        <SegmentedControl
          slider="Auto-Delete Timer"
          options={AUTO_DELETE_PRESETS}
          value={choice.seconds}
          onChange={choose}
        />
      </SettingsCard>
    </Dialog>
  );
}
