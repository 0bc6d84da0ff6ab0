/*
 * Lets the user pick one option in a small dialog and save it. The choice lives in a draft over
 * the stored value until it is submitted; a successful save closes the dialog, and a failed one
 * shows its error there.
 */
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Dialog, RadioGroup, type RadioOption } from '../../../foundation/ui';
import { SAVE_FAILED } from './reading';
import { useDraft } from './useDraft';

interface DurationPickerProps<Value> {
  isOpen: boolean;
  title: string;
  description: string;
  options: readonly RadioOption<Value>[];
  currentValue: Value;
  saveLabel?: string;
  onClose(): void;
  /** Called only if the user has chosen another value. If this fails, the dialog stays open. */
  onSave(value: Value): Promise<unknown>;
  /**
   * Called at each pick, before anything is saved.
   */
  onSelect?(value: Value): void;
}

/** A dialog to choose one value from a short list. */
export function DurationPicker<Value extends string | number>(props: DurationPickerProps<Value>) {
  // The inner component is mounted only while the dialog is open, so each opening starts with a
  // new draft instead of the choice left from the last one.
  return props.isOpen ? <OpenPicker {...props} /> : null;
}

function OpenPicker<Value extends string | number>(props: DurationPickerProps<Value>) {
  const { title, currentValue, onClose } = props;
  const { value: chosen, enter } = useDraft(currentValue);
  const save = useAsyncAction(
    async () => {
      // Submitting the stored value sends nothing but still counts as success, so the dialog
      // closes.
      if (chosen !== currentValue) await logged('DurationPicker: save failed', () => props.onSave(chosen));
    },
    { describeError: SAVE_FAILED, failed: title, done: `${title}: saved`, onSuccess: onClose },
  );
  return (
    <Dialog
      isOpen
      size="sm"
      title={title}
      description={props.description}
      onClose={onClose}
      onSubmit={save.run}
      submitLabel={props.saveLabel}
      busyLabel="Saving..."
      cancelLabel={null}
      busy={save.busy}
      error={save.error}
    >
      <RadioGroup
        aria-label={title}
        options={props.options}
        value={chosen}
        disabled={save.busy}
        onChange={(value) => {
          enter(value);
          props.onSelect?.(value);
        }}
      />
    </Dialog>
  );
}
