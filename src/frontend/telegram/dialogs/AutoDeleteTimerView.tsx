import { useState } from 'react';
import { DAY_SECONDS } from '../../../shared/time-units';
import { Button, Dialog, Slider } from '../../foundation/ui';
import styles from './AutoDeleteTimerView.module.css';

const AUTO_DELETE_PRESETS = [
  { label: 'Off', seconds: 0 },
  { label: '1 day', seconds: DAY_SECONDS },
  { label: '1 week', seconds: 7 * DAY_SECONDS },
  { label: '1 month', seconds: 30 * DAY_SECONDS },
  { label: '1 year', seconds: 365 * DAY_SECONDS },
] as const;

export interface AutoDeleteTimerViewProps {
  /** Seconds. One that is no preset is saved unchanged unless another is chosen. */
  currentTime: number;
  /** The close button, Escape or a press outside. */
  onBack: () => void;
  /** `onBack` unless given. */
  onCancel?: () => void;
  onSave?: (seconds: number) => void;
  /** False while `currentTime` is not known to be the chat's. */
  canSave?: boolean;
  /** The host's request is under way. */
  isSaving?: boolean;
  /** Why it failed. */
  error?: string | null;
}

/** The dialog that picks a chat's auto-delete time; open for as long as it is mounted. */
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
  const index = AUTO_DELETE_PRESETS.findIndex(({ seconds }) => seconds === choice.seconds);

  return (
    <Dialog
      isOpen
      size="sm"
      title="Auto-Delete Messages"
      onClose={onBack}
      error={error}
      actions={
        <>
          <Button type="button" variant="secondary" disabled={isSaving} onClick={() => onCancel()}>
            Cancel
          </Button>
          <Button type="button" busy={isSaving} disabled={!canSave} onClick={() => onSave?.(choice.seconds)}>
            Save
          </Button>
        </>
      }
    >
      <section className={styles.timer}>
        <h3 className={styles.heading}>Auto-Delete Timer</h3>
        <div className={styles.steps}>
          {AUTO_DELETE_PRESETS.map(({ label, seconds }) => (
            <button
              key={label}
              type="button"
              className={styles.step}
              aria-pressed={seconds === choice.seconds}
              onClick={() => choose(seconds)}
            >
              {label}
            </button>
          ))}
        </div>
        <div className={styles.track}>
          <Slider
            aria-label="Auto-Delete Timer"
            aria-valuetext={AUTO_DELETE_PRESETS[index]?.label}
            max={AUTO_DELETE_PRESETS.length - 1}
            value={Math.max(index, 0)}
            onChange={(position) => choose(AUTO_DELETE_PRESETS[position]!.seconds)}
          />
        </div>
      </section>
      <p className={styles.hint}>Automatically delete messages after the selected time period.</p>
    </Dialog>
  );
}
