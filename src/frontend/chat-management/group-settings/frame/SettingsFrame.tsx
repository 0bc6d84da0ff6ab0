import { Dialog, type DialogProps, SkeletonRows } from '../../../foundation/ui';
import { ReadFailure } from '../../panel';
import type { Reading } from './settingsView';

interface SettingsFrameProps extends Pick<DialogProps, 'title' | 'tall' | 'surface' | 'error' | 'children'> {
  /** Called by the close button, Escape and "Done". */
  onBack(): void;
  /** Called by the first button; `onBack` by default. */
  onCancel?: () => void;
  cancelLabel?: string;
  /** Turns the second button from "Done" into "Save". */
  onSave?: () => void;
  /** Null hides the second button. */
  saveLabel?: string | null;
  canSave?: boolean;
  isSaving?: boolean;
  /** Until the view's values have loaded, the content is hidden and cannot be saved. */
  reading?: Reading;
}

/** The frame of every settings view: title, cards and two buttons. */
export function SettingsFrame({
  onBack,
  onCancel = onBack,
  cancelLabel = 'Cancel',
  onSave,
  saveLabel = onSave ? 'Save' : 'Done',
  canSave = true,
  isSaving = false,
  reading,
  children,
  ...dialog
}: SettingsFrameProps) {
  const isRead = reading?.isRead ?? true;
  const unread = reading?.hasFailed ? <ReadFailure onRetry={reading.retry} /> : <SkeletonRows count={3} />;
  return (
    <Dialog
      {...dialog}
      isOpen
      onClose={onBack}
      busy={isSaving}
      holdWhileBusy
      disableOutsideClose={onSave !== undefined}
      onCancel={onCancel}
      cancelLabel={cancelLabel}
      onSubmit={onSave ?? onBack}
      submitLabel={saveLabel}
      submitDisabled={onSave && !(isRead && canSave)}
    >
      {isRead ? children : unread}
    </Dialog>
  );
}
