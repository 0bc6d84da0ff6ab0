import { useState } from 'react';
import { Checkbox } from '../../foundation/ui';
import { DeletionDialog, type DeletionProps } from './DeletionDialog';
import type { DeleteChatChoice } from './deletePrivateChat';

interface DeleteChatDialogProps extends DeletionProps {
  onConfirm: (choice: DeleteChatChoice) => void;
  isBot: boolean;
}

/** The state is reset at each opening, with nothing ticked. */
export function DeleteChatDialog(props: DeleteChatDialogProps) {
  return props.isOpen ? <DeleteChat {...props} /> : null;
}

function DeleteChat({ onConfirm, isBot, ...dialog }: DeleteChatDialogProps) {
  // Separate states: the partner may turn out to be a bot after a box was ticked.
  const [revoke, setRevoke] = useState(false);
  const [blockBot, setBlockBot] = useState(false);
  return (
    <DeletionDialog
      {...dialog}
      title="Delete chat"
      question="Are you sure you want to delete all message history with"
      onDelete={() => onConfirm({ revoke: !isBot && revoke, blockBot: isBot && blockBot })}
    >
      <Checkbox
        label={isBot ? 'Stop and block bot' : `Also delete for ${dialog.chatTitle}`}
        checked={isBot ? blockBot : revoke}
        disabled={dialog.isConfirming}
        onChange={isBot ? setBlockBot : setRevoke}
      />
    </DeletionDialog>
  );
}
