import { useState } from 'react';
import type { Subgroup } from '../../../shared/workspace-records';
import { useAsyncAction, useScopeGuard } from '../../foundation/kit';
import { getWorkspaceSnapshot, useUserStore, useWorkspaceSnapshot } from '../../foundation/stores';
import { deleteSubgroupWithSession } from '../client';
import { openPrivilegedSession, privilegedFailureText } from './reauthentication';

export interface SubgroupDeletion {
  /** Whether subgroups may be deleted now. */
  ready: boolean;
  /** Why not. */
  message: string;
  /** The subgroup whose deletion waits for the password. */
  pending: Subgroup | null;
  submitting: boolean;
  /** The request is on its way: closing the prompt no longer cancels it. */
  isSent: boolean;
  /** Empty if there is none. */
  error: string;
  /** Opens the prompt. */
  request(subgroup: Subgroup): void;
  submit(password: string): void;
  /** Closes the prompt, which cancels the deletion unless it has been sent. */
  close(): void;
}

const NOT_READY = { ready: false, message: 'Workspace data is being prepared.' };

/**
 * Deletes a subgroup after asking for the password. A new user, workspace or `scopeId` cancels it silently.
 */
export function useSubgroupDeletion(
  organizationId: string | null | undefined,
  scopeId: string | null | undefined,
  onDeleted?: (subgroup: Subgroup) => void,
): SubgroupDeletion {
  const scope = [useUserStore((state) => state.user_id), organizationId, scopeId].join(':');
  const { ready, message } = useWorkspaceSnapshot(organizationId)?.deletion ?? NOT_READY;
  const [asked, setAsked] = useState<{ scope: string; subgroup: Subgroup } | null>(null);
  if (asked && asked.scope !== scope) setAsked(null);
  const pending = asked?.subgroup ?? null;
  const guard = useScopeGuard(asked);
  const [isSent, setSent] = useState(false);

  const deletion = useAsyncAction(
    async (subgroup: Subgroup, password: string) => {
      const { id, organizationId: orgId } = subgroup;
      const isCurrent = guard.begin();
      const generation = getWorkspaceSnapshot(orgId)?.accountGeneration;
      const isAllowed = () => {
        const snapshot = getWorkspaceSnapshot(orgId);
        if (!snapshot || snapshot.accountGeneration !== generation) return false;
        const isListed = snapshot.subgroups.some((other) => other.id === id && other.status === 'active');
        return isListed && snapshot.deletion.ready && snapshot.subgroupCapabilities[id]?.canDelete === true;
      };
      const sessionId = await openPrivilegedSession(
        password,
        { scope: 'SUBGROUP_DELETE', organizationId: orgId },
        { isWanted: isCurrent, isAllowed },
      );
      setSent(true);
      try {
        await deleteSubgroupWithSession(orgId, id, sessionId);
      } finally {
        setSent(false);
      }
      return subgroup;
    },
    {
      scope: asked,
      failed: "Couldn't delete the subgroup",
      describeError: (error) => privilegedFailureText(error, 'Unable to delete subgroup. Please try again.'),
      onSuccess(subgroup) {
        setAsked(null);
        onDeleted?.(subgroup);
      },
    },
  );

  return {
    ready,
    message,
    pending,
    submitting: deletion.busy,
    isSent,
    error: deletion.error ?? '',
    request(subgroup) {
      if (ready && !pending && subgroup.organizationId === organizationId) setAsked({ scope, subgroup });
    },
    submit(password) {
      if (ready && pending) deletion.run(pending, password);
    },
    close: () => setAsked(null),
  };
}
