/*
 * Sends the user's answer to a workspace invitation and turns a failure into text for the menu.
 * The hook records which invitation is being answered, so that the right card can show progress.
 * Failures are logged with their cause before they are reworded.
 */
import { useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { acceptOrgInvitation, ignoreOrgInvitation } from '../../workspace-kit/client';

/**
 * The keys define InvitationAction and also serve as verbs in the messages, as in "Could not
 * accept this invitation".
 */
const requests = { accept: acceptOrgInvitation, ignore: ignoreOrgInvitation };
export type InvitationAction = keyof typeof requests;

function failureText(error: unknown, action: InvitationAction): string {
  const message = errorMessage(error);
  if (message.includes('INVITATION_UNAVAILABLE')) return 'This invitation is no longer available.';
  if (message.includes('could not be refreshed'))
    return 'Invitation status could not be refreshed. Reconnect and try again.';
  return `Could not ${action} this invitation. Its status has been refreshed; please try again.`;
}

/** Responds to one invitation at a time. The lists are updated once the backend has confirmed. */
export function useInvitationAnswers() {
  const [latest, setLatest] = useState<{ organizationId: string; action: InvitationAction } | null>(null);
  const { run, busy, error } = useAsyncAction(async (organizationId: string, action: InvitationAction) => {
    // Set before the request starts and not cleared afterwards; running hides it as soon as busy
    // ends.
    setLatest({ organizationId, action });
    try {
      await requests[action](organizationId);
    } catch (cause) {
      logFailure(`Failed to ${action} workspace invitation:`, cause);
      // Rethrown so that useAsyncAction still sees a failure, now with a readable message.
      throw new Error(failureText(cause, action), { cause });
    }
  });
  return { running: busy ? latest : null, error, respondToInvitation: run };
}
