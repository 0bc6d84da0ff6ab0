/*
 * Shows the password dialog for a subgroup deletion, keeping no state itself: it is open exactly
 * while `deletion.pending` is set, and submitting or closing goes straight back to that object.
 */
import { PasswordPromptDialog } from '../../foundation/ui';
import type { SubgroupDeletion } from './useSubgroupDeletion';

const SUBGROUP_DELETE_PROMPT_TITLE = 'Confirm Subgroup Deletion';
const SUBGROUP_DELETE_PROMPT_TEXT = 'Please enter your password to confirm deletion.';

/** Asks for the password while a deletion is pending. */
export function SubgroupDeletionPrompt({ deletion }: { deletion: SubgroupDeletion }) {
  // An error from the last attempt takes precedence over the reason why deletion is not ready.
  return (
    <PasswordPromptDialog
      open={deletion.pending !== null}
      title={SUBGROUP_DELETE_PROMPT_TITLE}
      description={`“${deletion.pending?.name}” will be deleted. ${SUBGROUP_DELETE_PROMPT_TEXT}`}
      errorMessage={deletion.error || deletion.message}
      submitDisabled={!deletion.ready}
      busy={deletion.submitting}
      holdWhileBusy={deletion.isSent}
      onSubmit={deletion.submit}
      onClose={deletion.close}
    />
  );
}
