/*
 * Leads the user through two steps that share one async action and its error. The first dialog
 * checks that the person can become owner and moves on only if nothing stands in the way. The
 * second takes the password and passes it to confirmOwnershipTransfer, which checks the person
 * once more before changing the role. Success closes the dialog, while a failure shows its message
 * beside the password prompt.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { Owner } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { getGridContext } from '../../foundation/stores';
import { Alert, Dialog, PasswordPromptDialog } from '../../foundation/ui';
import { confirmOwnershipTransfer, ownershipTransferBlocker } from './ownership';
import { PersonLine } from './PersonLine';

interface TransferOwnershipDialogProps {
  orgId: string;
  /** The member list that has the person's row. */
  contextKey: string;
  user: Td.user;
  onClose(): void;
}

/** Transfers the workspace to a member: the user confirms the person, then enters their own password. */
export function TransferOwnershipDialog({ orgId, contextKey, user, onClose }: TransferOwnershipDialogProps) {
  const userId = String(user.id);
  const name = fullName(user) || 'this member';
  const [asksPassword, setAsksPassword] = useState(false);
  // A function rather than a value, so that each check reads the list as it is at that moment. It
  // gives undefined when the list or the person's row is gone, which the blocker treats as
  // ineligible.
  const readStanding = () => getGridContext(contextKey)?.membershipsByUserId[userId];
  const transfer = useAsyncAction(
    (password: string) => confirmOwnershipTransfer({ orgId, userId, password, readStanding }),
    { done: 'Ownership transferred', onSuccess: onClose },
  );

  if (asksPassword) {
    return (
      <PasswordPromptDialog
        open
        title="Confirm Workspace Transfer"
        description={`${name} will become the owner. Enter your password to transfer workspace ownership. You will become a member after the transfer completes.`}
        errorMessage={transfer.error}
        busy={transfer.busy}
        holdWhileBusy
        onSubmit={transfer.run}
        onClose={onClose}
      />
    );
  }

  const goOn = () => {
    // A null blocker clears an earlier error and opens the password step; a text stays on this
    // first dialog as its error.
    const blocker = ownershipTransferBlocker(readStanding());
    transfer.setError(blocker);
    setAsksPassword(!blocker);
  };
  const username = user.usernames?.editable_username;
  return (
    <Dialog
      isOpen
      size="sm"
      title={
        <>
          <Owner size={20} />
          Transfer Ownership
        </>
      }
      error={transfer.error}
      submitLabel="Continue"
      onSubmit={goOn}
      onClose={onClose}
    >
      <PersonLine user={user} size={44} name={name} handle={username && `@${username}`} />
      <Alert severity="warning">
        This user will become the new workspace owner. Your role will change to member.
      </Alert>
    </Dialog>
  );
}
