/*
 * Takes a workspace deletion from password prompt to result. A request records the workspace and
 * user; submitting opens a privileged session, and only then is the deletion sent with that
 * session's id. The visible stage is derived from the request, the last error and the stored stage
 * together.
 */
import { useState } from 'react';
import type { Organization } from '../../../shared/workspace-records';
import { useAsyncAction, useScopeGuard } from '../../foundation/kit';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { deleteOrganizationWithSession } from '../../workspace-kit/client';
import { openPrivilegedSession, privilegedFailureText } from '../../workspace-kit/privileged';

type Stage = 'asking' | 'deleting' | 'deleted';

interface WorkspaceDeletion {
  /** Null while nothing is being deleted. */
  stage: Stage | null;
  /** The workspace's name, kept after the workspace has been deleted. */
  name: string;
  busy: boolean;
  error: string | null;
  /** Opens the password prompt. */
  request(workspace: Organization): void;
  submit(password: string): void;
  /** Closes the prompt, which cancels the deletion unless it has been sent. */
  close(): void;
}

/** Deletes a workspace after a password prompt. Silently cancelled when another Telegram user signs in. */
export function useWorkspaceDeletion(): WorkspaceDeletion {
  const userId = useUserStore((state) => state.user_id);
  const [lastAsked, setAsked] = useState<{ userId: typeof userId; workspace: Organization } | null>(null);
  // Derived while rendering, so a change of user drops the request at once, without waiting for an
  // effect.
  const asked = lastAsked?.userId === userId ? lastAsked : null;
  const [stage, setStage] = useState<Stage>('asking');
  const guard = useScopeGuard(asked);

  async function deleteSelectedWorkspace(organizationId: string, password: string): Promise<void> {
    // Taken before the first await, so that it stands for the request this password was entered
    // for.
    const isCurrent = guard.begin();
    const sessionId = await openPrivilegedSession(
      password,
      { scope: 'ORG_DELETE', organizationId },
      {
        isWanted: isCurrent,
        // Reads the store when called, not the values of an earlier render, so a role or selection
        // changed meanwhile counts.
        isAllowed() {
          const { organization, myRole } = useSelectedWorkspaceStore.getState();
          return organization?.id === organizationId && myRole === 'owner';
        },
      },
    );
    // Set only after the session is open, so a rejected password never starts the animation.
    setStage('deleting');
    await deleteOrganizationWithSession(organizationId, sessionId);
  }

  const { run, busy, error } = useAsyncAction(deleteSelectedWorkspace, {
    scope: asked,
    failed: "Couldn't delete the workspace",
    describeError: (failure) => privilegedFailureText(failure, 'Something went wrong. Please try again.'),
    onSuccess: () => setStage('deleted'),
  });

  // An error overrides the stored stage: after a failed deletion it still holds 'deleting', but
  // the prompt returns with the message.
  return {
    stage: asked && (error ? 'asking' : stage),
    name: asked?.workspace.name || 'Workspace',
    busy,
    error,
    request(workspace) {
      setAsked({ userId, workspace });
      setStage('asking');
    },
    submit(password) {
      if (!asked) return;
      // Resets the 'deleting' left by a failed attempt, which would otherwise show again while the
      // new password is being checked.
      setStage('asking');
      run(asked.workspace.id, password);
    },
    close: () => setAsked(null),
  };
}
