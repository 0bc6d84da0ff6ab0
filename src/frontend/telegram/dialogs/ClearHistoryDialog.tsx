/*
 * Asks before a chat's history is cleared and reports whether it should go for everyone. The
 * question and its buttons come from DeletionDialog; this component adds the checkbox or a note,
 * and optionally a button that opens the auto-delete timer. It sends no request itself: the caller
 * acts on onConfirm and reports back through isConfirming and error.
 */
import { useState } from 'react';
import { AutoDelete } from '../../foundation/icons';
import { Checkbox } from '../../foundation/ui';
import { AutoDeleteTimerView } from './AutoDeleteTimerView';
import { DeletionDialog, type DeletionProps } from './DeletionDialog';
import styles from './dialogs.module.css';

interface ClearHistoryDialogProps extends DeletionProps {
  /**
   * Receives true only if the box is ticked and canBeDeletedForAllUsers still holds at that
   * moment, so a tick made before the permission went away has no effect.
   */
  onConfirm: (forEveryone: boolean) => void;
  canBeDeletedForAllUsers: boolean;
  /** The partner of a private chat. */
  otherUserName?: string;
  /** Seconds. */
  messageAutoDeleteTime?: number;
  /** Shows a link to the auto-delete timer. */
  onSetAutoDeleteTime?: (seconds: number) => void;
}

/** The state is reset at each opening, with nothing ticked. */
export function ClearHistoryDialog(props: ClearHistoryDialogProps) {
  // Closing unmounts the inner component, which is what discards its state.
  return props.isOpen ? <ClearHistory {...props} /> : null;
}

function ClearHistory({
  onConfirm,
  canBeDeletedForAllUsers,
  otherUserName,
  messageAutoDeleteTime = 0,
  onSetAutoDeleteTime,
  ...dialog
}: ClearHistoryDialogProps) {
  const [forEveryone, setForEveryone] = useState(false);
  const [showsTimer, setShowsTimer] = useState(false);
  // The timer closes at once, without waiting for an outcome, since the callback returns none.
  const saveTimer = (seconds: number) => {
    onSetAutoDeleteTime?.(seconds);
    setShowsTimer(false);
  };

  return (
    <DeletionDialog
      {...dialog}
      title="Clear history"
      question="Are you sure you want to delete all messages in"
      onDelete={() => onConfirm(canBeDeletedForAllUsers && forEveryone)}
    >
      {canBeDeletedForAllUsers ? (
        <Checkbox
          label={otherUserName ? `Delete for me and ${otherUserName}` : 'Delete for everyone'}
          checked={forEveryone}
          disabled={dialog.isConfirming}
          onChange={setForEveryone}
        />
      ) : (
        <p className={styles.note}>
          This will clear history just for you, not for other participants of the chat.
        </p>
      )}
      {onSetAutoDeleteTime && (
        <button
          type="button"
          className={styles.link}
          disabled={dialog.isConfirming}
          onClick={() => setShowsTimer(true)}
        >
          <AutoDelete size={20} />
          Enable Auto-Delete
        </button>
      )}
      {showsTimer && (
        <AutoDeleteTimerView
          currentTime={messageAutoDeleteTime}
          onBack={() => setShowsTimer(false)}
          onSave={saveTimer}
        />
      )}
    </DeletionDialog>
  );
}
