import type { ReactNode } from 'react';
import { Dialog, type DialogProps, EmptyState, SkeletonRows, useHold } from '../../../foundation/ui';
import { ReadFailure } from '../../panel';
import type { Reading } from './settingsView';

interface SettingsFrameProps extends Pick<DialogProps, 'title' | 'tall' | 'surface' | 'error' | 'children'> {
  /** The close button, Escape and "Done". */
  onBack(): void;
  /** The first button; `onBack` by default. */
  onCancel?: () => void;
  cancelLabel?: string;
  /** Makes the second button "Save" in place of "Done". */
  onSave?: () => void;
  /** Null leaves the second button out. */
  saveLabel?: string | null;
  canSave?: boolean;
  isSaving?: boolean;
  /** Until the view's values are read it shows none, and cannot be saved. */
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
  const isHeld = useHold(isSaving);
  const isRead = reading?.isRead ?? true;
  const unread = reading?.hasFailed ? <ReadFailure onRetry={reading.retry} /> : <SkeletonRows count={3} />;
  return (
    <Dialog
      {...dialog}
      isOpen
      onClose={onBack}
      busy={isSaving}
      holdWhileBusy={isHeld}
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

/** A quiet line in place of a list. */
export function Notice({ children }: { children: ReactNode }) {
  return <EmptyState compact title={children} />;
}
